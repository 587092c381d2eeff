// One bar of a meter: what fills it, and in which colours.

import { clamp } from "../../../../shared/numbers"

/** A bar is empty this far below full scale. */
export const RANGE_DB = 60

const GREEN_FROM = [87, 159, 81] as const
const GREEN_TO = [112, 220, 93] as const
const YELLOW = "#f0f04f"
const RED = "#e34850"
const PEAK_RED = "#f85149"

const BANDS = 40
/** Of the colours of the bands below -12 dB. */
const GREENS = 32

/** The colour of each band, from the foot up. */
const PALETTE = Array.from({ length: BANDS }, (_, i) => {
  const top = ((i + 1) / BANDS - 1) * RANGE_DB
  if (top > -3) return RED
  if (top > -12) return YELLOW
  const channels = GREEN_FROM.map((from, c) => Math.round(from + ((GREEN_TO[c]! - from) * (i + 1)) / GREENS))
  return `rgb(${channels.join(" ")})`
})

/** How much of a bar a level fills. */
export const barShare = (db: number) => clamp(db / RANGE_DB + 1, 0, 1)

/** How wide each of some bars is that share a width, and how far it is from one to the next. */
export function barPitch(width: number, bars: number): { bar: number; pitch: number } {
  const gap = hasWideGaps(width, bars) ? WIDE_GAP : 1
  const bar = Math.max(1, (width - gap * (bars - 1)) / bars)
  return { bar, pitch: bar + gap }
}

const WIDE_GAP = 4
const LEAST_WIDE_BAR = 6

/** Whether there is room for bars that stand well apart. */
export const hasWideGaps = (width: number, bars: number) => width >= LEAST_WIDE_BAR * bars + WIDE_GAP * (bars - 1)

export interface Bar {
  x: number
  y: number
  width: number
  height: number
}

export function drawBar(ctx: CanvasRenderingContext2D, bar: Bar, db: number, peakDb: number): void {
  const { x, width, height } = bar
  const foot = bar.y + height
  const filled = height * barShare(db)
  // Edges on whole pixels leave no line between two bands.
  for (let i = 0, low = 0; i < BANDS && low < filled; i++) {
    const high = Math.round(Math.min(((i + 1) / BANDS) * height, filled))
    ctx.fillStyle = PALETTE[i]!
    ctx.fillRect(x, foot - high, width, high - low)
    low = Math.round(((i + 1) / BANDS) * height)
  }
  const held = barShare(peakDb)
  if (held === 0) return
  ctx.fillStyle = peakDb > -0.5 ? PEAK_RED : YELLOW
  ctx.fillRect(x, Math.round(Math.min(foot - height * held, foot - 1)), width, 1)
}
