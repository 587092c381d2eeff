// The geometry of the pictures through which agents look at media. One process samples by it and another draws by it.

import { clamp } from "./numbers"

/** The largest contact sheet, in pixels. */
const SHEET_W = 2576
const SHEET_H = 1456
/** Around all cells. */
export const MARGIN = 4
/** Between two cells. */
export const GUTTER = 8
/** The most cells of one sheet. */
const PER_SHEET = 12

/** Cells stand from left to right, then from top to bottom. */
export interface SheetPlan {
  columns: number
  rows: number
  cellWidth: number
  cellHeight: number
  /** Of the sheet. */
  width: number
  height: number
}

/** How many of the frames go on each sheet: about as many on the last as on the first. */
export function splitSheets(count: number, perSheet = PER_SHEET): number[] {
  const sheets = Math.max(1, Math.ceil(count / clamp(Math.round(perSheet), 1, PER_SHEET)))
  return Array.from({ length: sheets }, (_, i) => Math.floor(count / sheets) + (i < count % sheets ? 1 : 0))
}

/** The sheet on which that many cells come out largest, without enlarging the frame. */
export function sheetPlan(count: number, frame: { width: number; height: number }): SheetPlan {
  const cells = clamp(count, 1, PER_SHEET)
  const area = ({ cellWidth, cellHeight }: SheetPlan) => cellWidth * cellHeight
  const empty = ({ columns, rows }: SheetPlan) => columns * rows - cells
  return Array.from({ length: cells }, (_, i) => planWith(i + 1, cells, frame)).reduce((best, next) => {
    const gain = area(next) - area(best) || empty(best) - empty(next)
    return gain >= 0 ? next : best
  })
}

function planWith(columns: number, cells: number, frame: { width: number; height: number }): SheetPlan {
  const rows = Math.ceil(cells / columns)
  const gaps = (many: number) => 2 * MARGIN + (many - 1) * GUTTER
  const scale = Math.min(
    (SHEET_W - gaps(columns)) / columns / frame.width,
    (SHEET_H - gaps(rows)) / rows / frame.height,
    1,
  )
  const cellWidth = Math.max(1, Math.floor(frame.width * scale))
  const cellHeight = Math.max(1, Math.floor(frame.height * scale))
  const width = columns * cellWidth + gaps(columns)
  return { columns, rows, cellWidth, cellHeight, width, height: rows * cellHeight + gaps(rows) }
}

/** Filmstrips and waveforms are measured in units of this many pixels. */
export const UNIT = 28
const MAX_COLS = 64
const MAX_ROWS = 52
/** The height of the ruler above the cells of each row. */
export const RULER_UNITS = 1
/** The width of one peak of sound, in pixels. */
export const BAR = 2

/** The zoom that an agent may ask for. */
const SCALE_MIN = 0.25
const SCALE_MAX = 4

export function clampScale(scale = 1): number {
  return clamp(scale, SCALE_MIN, SCALE_MAX)
}

/** What both kinds of grid have. Sizes are in pixels. */
interface Grid {
  rows: number
  cols: number
  cells: number
  rowH: number
  width: number
  height: number
}

export interface FilmstripLayout extends Grid {
  thumbW: number
  thumbH: number
}

export function filmstripLayout(scale: number, aspect: number): FilmstripLayout {
  const high = unitsOf(7 * scale, MAX_ROWS - RULER_UNITS)
  const wide = clamp(Math.floor(high * aspect), 1, MAX_COLS)
  return { ...gridOf(wide, high), thumbW: wide * UNIT, thumbH: high * UNIT }
}

export interface WaveformLayout extends Grid {
  colW: number
  /** The height of the sound under its ruler. */
  bandH: number
  secPerCell: number
  peaksPerSecond: number
}

/** `duration` is that of the window to show, in seconds. */
export function waveformLayout(scale: number, duration: number): WaveformLayout {
  const high = unitsOf(6 * scale, MAX_ROWS - RULER_UNITS)
  const wide = unitsOf(6 * scale, MAX_COLS)
  const grid = gridOf(wide, high)
  const colW = wide * UNIT
  const secPerCell = duration / grid.cells
  const peaksPerSecond = Math.max(1, Math.round(colW / secPerCell / BAR))
  return { ...grid, colW, bandH: high * UNIT, secPerCell, peaksPerSecond }
}

const unitsOf = (units: number, most: number) => clamp(Math.round(units), 1, most)

/** As many cells of that size, in units, as there is room for. */
function gridOf(wide: number, high: number): Grid {
  const rows = Math.floor(MAX_ROWS / (high + RULER_UNITS))
  const cols = Math.floor(MAX_COLS / wide)
  const rowH = (high + RULER_UNITS) * UNIT
  return { rows, cols, cells: rows * cols, rowH, width: cols * wide * UNIT, height: rows * rowH }
}

/** Peaks go up to 255, as the square root of the sample: this one stands for some -53 dBFS. */
const SILENT_PEAK = 12
/** The shortest silence worth a mention, in seconds. */
export const MIN_SILENCE = 0.4

/** Where the sound is silent for at least that many peaks, each run from its first peak to behind its last. */
export function silentRuns(
  peaks: ArrayLike<number>,
  shortest: number,
  threshold = SILENT_PEAK,
): [start: number, end: number][] {
  const runs: [number, number][] = []
  let start = 0
  for (let i = 0; i <= peaks.length; i++) {
    if (i < peaks.length && peaks[i]! <= threshold) continue
    if (i > start && i - start >= shortest) runs.push([start, i])
    start = i + 1
  }
  return runs
}
