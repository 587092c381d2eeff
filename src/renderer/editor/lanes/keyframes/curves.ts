// How values run between keyframes: the kinds that people choose from, the handles of a curve, and what graphs draw.

import type { SceneNode } from "../../../../runtime/scene/node"
import { clamp, round } from "../../../../shared/numbers"
import { type Bezier, bezierOf } from "../../ui/easing/easing-text"
import { keyTime } from "./key-edits"

/** A handle at a third from each end: slow at both, and easy to pull on. */
const BEZIER_DEFAULT = "cubicBezier(0.333,0,0.667,1)"

export const INTERPOLATIONS = [
  { id: "linear", title: "Linear", easing: undefined },
  { id: "bezier", title: "Bezier", easing: BEZIER_DEFAULT },
  { id: "hold", title: "Hold", easing: "steps(1)" },
  { id: "easeIn", title: "Ease In", easing: "easeIn" },
  { id: "easeOut", title: "Ease Out", easing: "easeOut" },
  { id: "easeInOut", title: "Ease In & Out", easing: "easeInOut" },
] as const

export type InterpolationId = (typeof INTERPOLATIONS)[number]["id"]

/** The kind that a key's easing is of. Any curve pulled by hand is a Bezier; springs and steps are none. */
export function interpolationOf(easing: unknown): InterpolationId | undefined {
  if (easing === undefined || easing === null || easing === "" || easing === "linear") return "linear"
  return INTERPOLATIONS.find((kind) => kind.easing === easing)?.id ?? (bezierOf(easing) ? "bezier" : undefined)
}

/** A time on the clock of the keys, and a value. */
export interface Point {
  time: number
  value: number
}

export const keyPoint = (key: SceneNode): Point => ({ time: keyTime(key), value: Number(key.props.value) })

/** Where the two handles of a segment stand. */
export function handlesOf(a: Point, b: Point, [x1, y1, x2, y2]: Bezier): [Point, Point] {
  const along = (x: number, y: number) => ({
    time: a.time + x * (b.time - a.time),
    value: a.value + y * (b.value - a.value),
  })
  return [along(x1, y1), along(x2, y2)]
}

/** How far a handle may go past the values of its segment, in heights of it. */
const OVERSHOOT = 2

/** The curve with one handle at another point. Time stays within the segment, and a flat one has no heights. */
export function dragHandle(a: Point, b: Point, bezier: Bezier, handle: 0 | 1, { time, value }: Point): Bezier {
  const span = b.time - a.time
  const rise = b.value - a.value
  const [x, y] = handle === 0 ? [bezier[0], bezier[1]] : [bezier[2], bezier[3]]
  const next = [
    span > 0 ? round(clamp((time - a.time) / span, 0, 1)) : x,
    Math.abs(rise) > 1e-9 ? round(clamp((value - a.value) / rise, -OVERSHOOT, 1 + OVERSHOOT)) : y,
  ] as const
  return handle === 0 ? [...next, bezier[2], bezier[3]] : [bezier[0], bezier[1], ...next]
}

/** A held point goes as far as the pointer has, wherever on it the press was. */
export const movedBy = (held: Point, press: Point, now: Point): Point => ({
  time: held.time + now.time - press.time,
  value: held.value + now.value - press.value,
})

/** The lowest and the highest value that a graph shows. */
export interface Range {
  low: number
  high: number
}

/** Room for all values and some around them. Bounds cut that off, but never a value. */
export function fitRange(values: readonly number[], { min, max }: { min?: number; max?: number } = {}): Range {
  const finite = values.filter(Number.isFinite)
  const low = finite.length > 0 ? Math.min(...finite) : 0
  const high = finite.length > 0 ? Math.max(...finite) : 0
  if (low === high) {
    const around = Math.max(1, Math.abs(low) / 4)
    return { low: low - around, high: high + around }
  }
  const pad = 0.12 * (high - low)
  return {
    low: Math.max(low - pad, Math.min(low, min ?? -Infinity)),
    high: Math.min(high + pad, Math.max(high, max ?? Infinity)),
  }
}

export interface KeyedRange {
  key: string
  range: Range
}

/** While a graph shows the same row, its range only grows: it would jump about under the pointer. */
export function widened(last: KeyedRange | undefined, { low, high }: Range, key: string): KeyedRange {
  if (last?.key !== key) return { key, range: { low, high } }
  return { key, range: { low: Math.min(low, last.range.low), high: Math.max(high, last.range.high) } }
}

/** The change for each second between neighbouring samples. */
export const velocities = (values: readonly number[], seconds: number): number[] =>
  values.slice(1).map((value, i) => (value - values[i]!) / seconds)

/** What the top of a velocity graph stands for. */
export const velocityTop = (speeds: readonly number[]): number => 1.15 * Math.max(0, ...speeds.map(Math.abs)) || 1

export const pathOf = (points: readonly (readonly [x: number, y: number])[]): string =>
  points.map(([x, y], i) => `${i === 0 ? "M" : "L"}${x.toFixed(1)},${y.toFixed(1)}`).join("")

/** Keys past the clip's ends are in the source and not on its lane. */
export const isOnLane = (share: number): boolean => share >= 0 && share <= 1
