// Curves as tables of their heights, which a shader reads faster than it could follow a curve.

import { clamp } from "../../shared/numbers"
import type { CurvePoints } from "./curves"

/** Heights at evenly spaced places from 0 to 1. */
export type LookupTable = readonly number[]

export const LUT_SIZE = 256

/** Steps between two points of a curve below this count as none. */
const TINY = 1e-6

/** A smooth curve through the points that never swings past them, and goes on level beyond the outermost. */
export function curveLut(points: CurvePoints, n: number): LookupTable {
  const all = points.toSorted(([a], [b]) => a - b)
  const [first, ...rest] = all.filter(([x], i) => i === 0 || x - all[i - 1]![0] > TINY)
  if (!first) return Array.from({ length: n }, (_, j) => j / (n - 1))
  if (rest.length === 0) return Array.from({ length: n }, () => first[1])
  const kept = [first, ...rest]
  const tangents = tangentsOf(kept)
  const last = kept.at(-1)!
  let i = 0
  return Array.from({ length: n }, (_, j) => {
    const x = j / (n - 1)
    if (x <= first[0]) return first[1]
    if (x >= last[0]) return last[1]
    while (x > kept[i + 1]![0]) i++
    const [[x0, y0], [x1, y1]] = [kept[i]!, kept[i + 1]!]
    const width = x1 - x0
    const t = (x - x0) / width
    const [t2, t3] = [t * t, t * t * t]
    return (
      (2 * t3 - 3 * t2 + 1) * y0 +
      (t3 - 2 * t2 + t) * width * tangents[i]! +
      (3 * t2 - 2 * t3) * y1 +
      (t3 - t2) * width * tangents[i + 1]!
    )
  })
}

/** The slope at each point, held so low that the curve stays between its points. */
function tangentsOf(points: CurvePoints): number[] {
  const slopes = points.slice(1).map(([x, y], i) => (y - points[i]![1]) / Math.max(TINY, x - points[i]![0]))
  const tangents = points.map((_, i) => {
    const [before, after] = [slopes[i - 1] ?? slopes[i]!, slopes[i] ?? slopes[i - 1]!]
    return before * after <= 0 ? 0 : (before + after) / 2
  })
  for (const [i, slope] of slopes.entries()) {
    if (Math.abs(slope) < 1e-9) {
      tangents[i] = 0
      tangents[i + 1] = 0
      continue
    }
    const [a, b] = [tangents[i]! / slope, tangents[i + 1]! / slope]
    const steepness = Math.hypot(a, b)
    if (steepness <= 3) continue
    tangents[i] = (3 / steepness) * a * slope
    tangents[i + 1] = (3 / steepness) * b * slope
  }
  return tangents
}

/** A curve that changes nothing at 0.5. A periodic one meets itself where it begins. */
export function sideLut(points: CurvePoints, n: number, periodic: boolean): LookupTable {
  if (!periodic) return curveLut(points, n)
  const turns = [-1, 0, 1].flatMap((turn) => points.map(([x, y]) => [(x + turn + 1) / 3, y] as const))
  return curveLut(turns, 3 * n - 2).slice(n - 1, 2 * n - 1)
}

export function sample(table: LookupTable, x: number): number {
  const place = clamp(x, 0, 1) * (table.length - 1)
  const i = Math.floor(place)
  const [from, to] = [table[i]!, table[Math.min(i + 1, table.length - 1)]!]
  return from + (to - from) * (place - i)
}

type Kind = "tone" | "periodic" | "plain"

const kept = new Map<string, LookupTable>()
const MOST = 256

/** The table of a grade's curve, made once: curves stay the same from frame to frame. */
export function tableOf(kind: Kind, points: CurvePoints): LookupTable {
  const key = `${kind} ${points.join()}`
  const known = kept.get(key)
  if (known) return known
  if (kept.size > MOST) kept.clear()
  const table = kind === "tone" ? curveLut(points, LUT_SIZE) : sideLut(points, LUT_SIZE, kind === "periodic")
  kept.set(key, table)
  return table
}
