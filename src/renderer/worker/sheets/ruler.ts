// The time ruler on top of each row of a filmstrip or waveform.

import { RULER_UNITS, UNIT } from "../../../shared/sheet"
import { frameBase, smpte } from "../../../shared/time"

export const RULER_HEIGHT = RULER_UNITS * UNIT

const TEXT = Math.round(0.8 * RULER_HEIGHT)
const BOLD_TEXT = Math.round(0.9 * RULER_HEIGHT)
const TICK = Math.round(0.4 * RULER_HEIGHT)
/** From a tick to its label. */
const INSET = 5
/** Digits have nothing below their baseline, so they look too high in the middle. */
const DOWN = 2
/** Between two labels. */
const GAP = 10

export interface Ruler {
  cells: number
  columns: number
  columnWidth: number
  rowHeight: number
  secPerCell: number
  /** The footage's rate. */
  fps: number
  /** The time of the first cell. */
  start: number
}

/** Marks where each cell starts, and says when, as far as there is room. */
export function drawRuler(
  picture: CanvasRenderingContext2D,
  { cells, columns, columnWidth, rowHeight, secPerCell, fps, start }: Ruler,
) {
  picture.fillStyle = picture.strokeStyle = "#FFF"
  picture.lineWidth = 2
  picture.textAlign = "left"
  picture.textBaseline = "middle"
  let labelEnd = Number.NEGATIVE_INFINITY
  for (let i = 0; i < cells; i++) {
    const column = i % columns
    const x = column * columnWidth
    const y = Math.floor(i / columns) * rowHeight
    if (column === 0) labelEnd = Number.NEGATIVE_INFINITY
    if (x + 0.5 >= labelEnd) {
      picture.beginPath()
      picture.moveTo(x + 0.5, y + RULER_HEIGHT - TICK)
      picture.lineTo(x + 0.5, y + RULER_HEIGHT)
      picture.stroke()
    }
    picture.font = column === 0 ? `bold ${BOLD_TEXT}px sans-serif` : `${TEXT}px sans-serif`
    // At 29.97 a second counts 30 frames here, and is as long as any other.
    const label = smpte(start + i * secPerCell, frameBase(fps))
    const left = x + INSET
    const right = left + picture.measureText(label).width
    if (left < labelEnd + GAP || right > columns * columnWidth) continue
    picture.fillText(label, left, y + RULER_HEIGHT / 2 + DOWN)
    labelEnd = right
  }
}
