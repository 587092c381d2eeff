// A film ends at its frame, and a picture that fills the frame ends there as well. Its blur looks further, and would carry
// in the darkness around it.

import type { Box } from "../box"
import { scoped } from "../canvas"
import type { Drawing } from "../drawing"
import { shifted } from "./layers"

/** Boxes that come so near to the frame's border, in device pixels, were meant to reach it. */
const NEAR = 0.5

/** On the layer that a node was drawn on: repeats its last pixels beyond each side of the frame that its box reaches. */
export function fillBeyondFrame({ ctx, margin, toDevice, frameWidth, frameHeight }: Drawing, box: Box): void {
  const inBox = ctx.getTransform()
  if (inBox.b !== 0 || inBox.c !== 0 || box.width === 0 || box.height === 0) return
  const { width, height } = ctx.canvas
  const own = sidesOf(inBox, box.width, box.height)
  const frame = sidesOf(shifted(toDevice, margin), frameWidth, frameHeight)
  const [left, top] = [Math.ceil(frame.left), Math.ceil(frame.top)]
  const [right, bottom] = [Math.floor(frame.right), Math.floor(frame.bottom)]
  scoped(ctx, () => {
    ctx.resetTransform()
    // What is there already goes on as it is.
    ctx.globalCompositeOperation = "destination-over"
    const { canvas } = ctx
    if (left > 0 && own.left < frame.left + NEAR) ctx.drawImage(canvas, left, 0, 1, height, 0, 0, left, height)
    if (right < width && own.right > frame.right - NEAR) {
      ctx.drawImage(canvas, right - 1, 0, 1, height, right, 0, width - right, height)
    }
    if (top > 0 && own.top < frame.top + NEAR) ctx.drawImage(canvas, 0, top, width, 1, 0, 0, width, top)
    if (bottom < height && own.bottom > frame.bottom - NEAR) {
      ctx.drawImage(canvas, 0, bottom - 1, width, 1, 0, bottom, width, height - bottom)
    }
  })
}

function sidesOf({ a, d, e, f }: DOMMatrix, width: number, height: number) {
  const [left, right] = [e, e + a * width].sort((one, other) => one - other) as [number, number]
  const [top, bottom] = [f, f + d * height].sort((one, other) => one - other) as [number, number]
  return { left, right, top, bottom }
}
