import { clamp } from "../../../shared/numbers"

// What makes a camera calm: it follows the middle of a movement, lets small ones go, and moves in few straight ways.

/** The mean of each value and those around it. Where there is none, the one before holds. */
export function smooth(values: readonly (number | undefined)[], window: number): number[] | undefined {
  let held = values.find((value) => value !== undefined)
  if (held === undefined) return undefined
  const filled = values.map((value) => {
    held = value ?? held!
    return held
  })
  const half = Math.floor(window / 2)
  return filled.map((_, i) => {
    const around = filled.slice(Math.max(0, i - half), i + half + 1)
    return around.reduce((sum, value) => sum + value, 0) / around.length
  })
}

/** Stays where it is until the value is further away than the zone, and then goes no further than it must. */
export function deadZone(values: readonly number[], zone: number): number[] {
  let held = values[0]!
  return values.map((value) => {
    held = clamp(held, value - zone, value + zone)
    return held
  })
}

export interface Point {
  time: number
  value: number
}

/** The fewest points whose straight lines stay as near to all of them. */
export function simplify(points: readonly Point[], tolerance: number): Point[] {
  if (points.length <= 2) return [...points]
  const kept = new Set([0, points.length - 1])
  const spans: [from: number, to: number][] = [[0, points.length - 1]]
  for (const [from, to] of spans) {
    const [a, b] = [points[from]!, points[to]!]
    const slope = (b.value - a.value) / (b.time - a.time || 1)
    let [farthest, distance] = [from, tolerance]
    for (let i = from + 1; i < to; i++) {
      const { time, value } = points[i]!
      const away = Math.abs(value - (a.value + slope * (time - a.time)))
      if (away > distance) [farthest, distance] = [i, away]
    }
    if (farthest === from) continue
    kept.add(farthest)
    spans.push([from, farthest], [farthest, to])
  }
  return points.filter((_, i) => kept.has(i))
}
