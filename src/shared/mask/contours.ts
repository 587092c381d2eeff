// Finds where a grid of logits crosses zero, as closed loops.
//
// The grid is doubled and ringed by samples that are certainly outside, so that every loop closes. Squares of four
// samples are then looked at one by one: a contour enters a square over one of its sides and leaves it over another,
// which is where it enters the next. A side is known by its first sample: twice the sample's place when it runs to the
// right, one more when it runs down.

import { clamp } from "../numbers"
import { FULL } from "./field"

export interface Vertex {
  x: number
  y: number
  /** Lies on the frame of the grid, and must stay there. */
  pinned: boolean
}

/** The loops, with a cell of the grid as the unit. */
export function contoursOf(grid: Float32Array, width: number, height: number): Vertex[][] {
  const samples = ringedDouble(grid, width, height)
  const columns = 2 * width + 2
  const exits = linkSides(samples, columns)
  const loops: Vertex[][] = []
  for (let first = 0; first < exits.length; first++) {
    const loop: Vertex[] = []
    for (let side = first; exits[side]; ) {
      loop.push(crossing(samples, columns, side, width, height))
      const exit = exits[side]!
      exits[side] = 0
      side = exit
    }
    if (loop.length >= 3) loops.push(loop)
  }
  return loops
}

/** Twice as many samples each way, with one more all around. */
function ringedDouble(grid: Float32Array, width: number, height: number): Float32Array {
  const columns = 2 * width + 2
  const samples = new Float32Array(columns * (2 * height + 2)).fill(-FULL)
  const across = neighbours(width)
  const down = neighbours(height)
  for (let y = 0; y < 2 * height; y++) {
    const row = (y >> 1) * width
    const nextRow = down[y]! * width
    for (let x = 0; x < 2 * width; x++) {
      const column = x >> 1
      const next = across[x]!
      samples[(y + 1) * columns + x + 1] =
        0.75 * (0.75 * grid[row + column]! + 0.25 * grid[row + next]!) +
        0.25 * (0.75 * grid[nextRow + column]! + 0.25 * grid[nextRow + next]!)
    }
  }
  return samples
}

/** For each sample of the doubled grid, the cell that it lies toward from within its own. */
function neighbours(size: number): Uint32Array {
  const cells = new Uint32Array(2 * size)
  for (let i = 0; i < 2 * size; i++) cells[i] = clamp((i >> 1) + (i % 2 === 0 ? -1 : 1), 0, size - 1)
  return cells
}

/** For each side over which a contour enters a square, the side over which it leaves; 0 for all others. */
function linkSides(samples: Float32Array, columns: number): Uint32Array {
  const exits = new Uint32Array(2 * samples.length)
  // Squares that wrap from one row to the next lie on the ring alone.
  for (let k = 0; k + columns + 1 < samples.length; k++) {
    // Clockwise from the top left corner, like the sides, each of which begins at the corner of its number.
    const a = samples[k]!
    const b = samples[k + 1]!
    const c = samples[k + columns + 1]!
    const d = samples[k + columns]!
    if (a > 0 === b > 0 && b > 0 === c > 0 && c > 0 === d > 0) continue
    const inside = [a > 0, b > 0, c > 0, d > 0]
    const sides = [2 * k, 2 * (k + 1) + 1, 2 * (k + columns), 2 * k + 1]
    const isSaddle = inside[0] === inside[2] && inside[1] === inside[3]
    const joins = isSaddle && a + b + c + d > 0
    for (let entry = 0; entry < 4; entry++) {
      if (inside[entry] || !inside[(entry + 1) % 4]) continue
      // The inside stays on the left. Where two corners across are one region, the path turns the other way.
      let exit = entry
      do exit = (exit + (joins ? 3 : 1)) % 4
      while (!inside[exit] || inside[(exit + 1) % 4])
      exits[sides[entry]!] = sides[exit]!
    }
  }
  return exits
}

/** Where on a side the samples cross zero. */
function crossing(samples: Float32Array, columns: number, side: number, width: number, height: number): Vertex {
  const k = side >> 1
  const [column, row] = [k % columns, Math.floor(k / columns)]
  const isDown = side % 2 === 1
  const from = samples[k]!
  const share = from / (from - samples[k + (isDown ? columns : 1)]!)
  const x = isDown ? (column - 0.5) / 2 : alongAxis(column, share, width)
  const y = isDown ? alongAxis(row, share, height) : (row - 0.5) / 2
  return { x, y, pinned: x === 0 || x === width || y === 0 || y === height }
}

/** A side that begins or ends on the ring is crossed exactly on the frame. */
function alongAxis(place: number, share: number, size: number): number {
  if (place === 0) return 0
  return place === 2 * size ? size : (place - 0.5 + share) / 2
}
