// Curves of a grade as people draw them: which points there are, which of them can go, and the line through them.

import { type CurvePoints, type GradeCurve, HUE_CURVES } from "../../../../../runtime/grade/curves"
import { curveLut, type LookupTable, sideLut } from "../../../../../runtime/grade/tables"
import { clamp, round } from "../../../../../shared/numbers"

export type CurvePoint = CurvePoints[number]

/** It changes nothing at 0.5, where a tone curve leads from black to white. */
export const isSideCurve = (curve: GradeCurve): boolean => HUE_CURVES.some((side) => side === curve)

/** Its line is the circle of hues, which ends where it begins. */
export const isPeriodic = (curve: GradeCurve): boolean => curve.startsWith("hueVs")

const IDENTITY: CurvePoints = [[0, 0], [1, 1]] // biome-ignore format: short

/** The points to pull on. A tone curve always has its two ends. */
export const shownPoints = (curve: GradeCurve, points: CurvePoints): CurvePoints =>
  points.length > 0 || isSideCurve(curve) ? points : IDENTITY

/** So many heights of the line, evenly spaced from its left to its right end. */
export function curveLine(curve: GradeCurve, points: CurvePoints, n = 128): LookupTable {
  if (!isSideCurve(curve)) return curveLut(shownPoints(curve, points), n)
  return points.length > 0 ? sideLut(points, n, isPeriodic(curve)) : Array.from({ length: n }, () => 0.5)
}

/** Pixels from the pointer at which a point or the line is still hit. */
const REACH = 9

/** The place in the list of the point that a press hits. */
export function nearestPoint(points: CurvePoints, x: number, y: number): number | undefined {
  const distances = points.map(([px, py]) => Math.hypot(px - x, py - y))
  const least = Math.min(...distances)
  return least < REACH ? distances.indexOf(least) : undefined
}

/** The points without one of them; nothing where that one must stay, as the ends of a tone curve do. */
export function withoutPoint(curve: GradeCurve, points: CurvePoints, index: number): CurvePoints | undefined {
  const xs = points.map(([x]) => x)
  const isEnd = xs[index] === Math.min(...xs) || xs[index] === Math.max(...xs)
  return isEnd && !isSideCurve(curve) ? undefined : points.filter((_, i) => i !== index)
}

/** As the source has it: within the graph, and to two decimals. */
export const roundPoint = (x: number, y: number): CurvePoint => [round(clamp(x, 0, 1), 2), round(clamp(y, 0, 1), 2)]

const sorted = (points: CurvePoints): CurvePoints => points.toSorted(([a], [b]) => a - b)

/** What is written of a curve. One that changes nothing is not. */
export function writtenCurve(curve: GradeCurve, points: CurvePoints): CurvePoints | undefined {
  const isIdle = isSideCurve(curve) ? points.length === 0 : points.every(([x, y]) => Math.abs(x - y) < 1e-4)
  return isIdle ? undefined : sorted(points)
}
