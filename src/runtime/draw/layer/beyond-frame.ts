// A film ends at its frame, and a blur looks further. What it would carry in from there is the darkness around the boxes
// that fill the frame, so it finds their mirror image instead. Round things and words end as they are.

import { isRounded, type Rect, type Shape } from "../box"
import { scoped } from "../canvas"
import type { Drawing } from "../drawing"
import { composite, type Layer, releaseLayer, shifted, takeLayer } from "./layers"

/** Adds the boxes that are drawn to these, in device pixels. */
export function notingBoxes(drawing: Drawing, boxes: Path2D, draw: () => void): void {
  const { boxes: around } = drawing
  drawing.boxes = boxes
  try {
    draw()
  } finally {
    drawing.boxes = around
  }
  around?.addPath(boxes)
}

/** Notes where the box is that is being drawn. `seen` is what its crops leave. */
export function noteBox({ ctx, margin, boxes }: Drawing, box: Shape, seen?: Rect): void {
  if (!boxes || isRounded(box)) return
  const { x, y, width, height } = seen ?? { x: 0, y: 0, width: box.width, height: box.height }
  const toDevice = shifted(ctx.getTransform(), -margin)
  const path = new Path2D()
  // All go round the same way: two that don't would leave a hole where they overlap.
  const isFlipped = toDevice.a * toDevice.d < toDevice.b * toDevice.c
  path.rect(isFlipped ? x + width : x, y, isFlipped ? -width : width, height)
  boxes.addPath(path, toDevice)
}

/** What layers know of what lies around the canvas that they go to. */
export interface Beyond {
  /** How far they reach beyond it, in device pixels. */
  margin: number
  boxes: Path2D
}

/** Mirrors the boxes on a layer at the frame's border. */
export function mirrorBeyondFrame(layer: Layer, drawing: Drawing, beyond: Beyond): void {
  if (beyond.margin === 0) return
  const margin = drawing.margin + beyond.margin
  const { a, d, e, f } = shifted(drawing.toDevice, margin)
  const { width, height } = layer.canvas
  const columns = partsOf(Math.ceil(e), Math.floor(e + a * drawing.frameWidth), width)
  const rows = partsOf(Math.ceil(f), Math.floor(f + d * drawing.frameHeight), height)
  // To draw a canvas on itself copies it each time.
  const picture = takeLayer(layer, width, height)
  composite(picture, layer)
  for (const column of columns) {
    for (const row of rows) {
      const isWithin = column.scale === 1 && row.scale === 1
      if (isWithin || column.to <= column.from || row.to <= row.from) continue
      scoped(layer, () => {
        layer.resetTransform()
        layer.beginPath()
        layer.rect(column.from, row.from, column.to - column.from, row.to - row.from)
        layer.clip()
        layer.setTransform(column.scale, 0, 0, row.scale, column.shift, row.shift)
        layer.translate(margin, margin)
        layer.clip(beyond.boxes)
        layer.translate(-margin, -margin)
        layer.globalCompositeOperation = "copy"
        layer.drawImage(picture.canvas, 0, 0)
      })
    }
  }
  releaseLayer(picture)
}

/** What lies before the frame, within and behind it, and how it shows what is within. */
const partsOf = (start: number, end: number, length: number) => [
  { from: 0, to: start, scale: -1, shift: 2 * start },
  { from: start, to: end, scale: 1, shift: 0 },
  { from: end, to: length, scale: -1, shift: 2 * end },
]
