// A field says for each cell of a grid how surely it is inside the object, in one signed byte: inside when above 0.

import { clamp } from "../numbers"

/** Certainly outside, and certainly inside. */
export const OUTSIDE = -127
export const INSIDE = 127

/** What a model's logit comes to in a cell. Whether it is inside survives any rounding. */
export function quantize(logit: number): number {
  const cell = Math.round(127 * Math.tanh(logit / 2))
  return logit > 0 ? Math.max(1, cell) : Math.min(cell, 0) || 0
}

export function quantizeField(logits: Float32Array): Int8Array {
  return Int8Array.from(logits, quantize)
}

/** The logit that a cell stands for. */
export function dequantize(cell: number): number {
  return LOGITS[cell + 127]!
}

const LOGITS = Float32Array.from({ length: 255 }, (_, i) => {
  const share = clamp((i - 127) / 127, -0.9999, 0.9999)
  return share === 0 ? -0.004 : Math.log((1 + share) / (1 - share))
})

/** The logit of what is certainly inside. */
export const FULL = dequantize(INSIDE)
