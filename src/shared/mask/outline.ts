// From the coarse grid of a mask to smooth outlines, which stay clean at any size.

import { clamp } from "../numbers"
import { contoursOf, type Vertex } from "./contours"
import { dequantize, OUTSIDE } from "./field"

/** Where an outline is drawn: a `Path2D` is one. */
export interface PathSink {
  moveTo(x: number, y: number): void
  lineTo(x: number, y: number): void
  quadraticCurveTo(controlX: number, controlY: number, x: number, y: number): void
  closePath(): void
}

export const DEFAULT_SMOOTHING = 0.25

/**
 * Draws the field's outlines, one closed path each, with a cell as the unit. The inside is always to the left of the
 * path: holes wind the other way. `smoothing` goes from 0 to 1.
 */
export function maskOutline(
  field: Int8Array,
  width: number,
  height: number,
  sink: PathSink,
  smoothing = DEFAULT_SMOOTHING,
): void {
  if (width === 0 || height === 0) return
  const strength = smoothing > 0 ? Math.min(1, smoothing) : 0
  const logits = new Float32Array(width * height)
  for (let i = 0; i < logits.length; i++) logits[i] = dequantize(Math.max(OUTSIDE, field[i]!))
  for (const contour of contoursOf(blurred(logits, width, height, strength), width, height)) {
    draw(relaxed(contour, strength * 8), width, sink)
  }
}

/** `sigma` is in cells. */
function blurred(grid: Float32Array, width: number, height: number, sigma: number): Float32Array {
  if (sigma === 0) return grid
  const reach = Math.ceil(3 * sigma)
  const bell = Array.from({ length: 2 * reach + 1 }, (_, k) => Math.exp(-((k - reach) ** 2) / (2 * sigma ** 2)))
  const sum = bell.reduce((total, weight) => total + weight)
  const kernel = bell.map((weight) => weight / sum)
  return blurAlong(blurAlong(grid, kernel, width, 1, height, width), kernel, height, width, width, 1)
}

/** Blurs each line of the grid. Cells of a line lie `step` apart, and the lines `lineStep`. */
function blurAlong(
  grid: Float32Array,
  kernel: number[],
  length: number,
  step: number,
  lines: number,
  lineStep: number,
): Float32Array {
  const result = new Float32Array(grid.length)
  const reach = (kernel.length - 1) / 2
  for (let line = 0; line < lines; line++) {
    for (let i = 0; i < length; i++) {
      const at = (k: number) => grid[line * lineStep + clamp(i + k - reach, 0, length - 1) * step]!
      const first = at(0)
      let isFlat = true
      let sum = 0
      for (let k = 0; k < kernel.length; k++) {
        const value = at(k)
        isFlat &&= value === first
        sum += value * kernel[k]!
      }
      // Level ground stays exactly as high as it is.
      result[line * lineStep + i * step] = isFlat ? first : sum
    }
  }
  return result
}

/** Draws each vertex toward the middle of its neighbours, that many times over. What lies on the frame stays there. */
function relaxed(contour: Vertex[], passes: number): Vertex[] {
  let vertices = contour
  for (let left = passes; left > 0; left--) {
    const pull = 0.5 * Math.min(1, left)
    vertices = vertices.map((vertex, i, all) => {
      if (vertex.pinned) return vertex
      const before = all.at(i - 1)!
      const after = all[(i + 1) % all.length]!
      return {
        x: vertex.x + pull * ((before.x + after.x) / 2 - vertex.x),
        y: vertex.y + pull * ((before.y + after.y) / 2 - vertex.y),
        pinned: false,
      }
    })
  }
  return vertices
}

/** Rounds every vertex off between the middles of its two sides. Along the frame the path runs straight. */
function draw(vertices: Vertex[], width: number, sink: PathSink): void {
  const start = between(vertices.at(-1)!, vertices[0]!, width)
  sink.moveTo(start.x, start.y)
  for (const [i, vertex] of vertices.entries()) {
    const end = between(vertex, vertices[(i + 1) % vertices.length]!, width)
    if (vertex.pinned) {
      sink.lineTo(vertex.x, vertex.y)
      sink.lineTo(end.x, end.y)
    } else sink.quadraticCurveTo(vertex.x, vertex.y, end.x, end.y)
  }
  sink.closePath()
}

/** The middle of two neighbours, or the corner of the frame that lies between them. */
function between(a: Vertex, b: Vertex, width: number): { x: number; y: number } {
  const isOnSide = ({ x }: Vertex) => x === 0 || x === width
  if (a.pinned && b.pinned && isOnSide(a) !== isOnSide(b)) {
    return isOnSide(a) ? { x: a.x, y: b.y } : { x: b.x, y: a.y }
  }
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 }
}
