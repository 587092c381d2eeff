import { median, quantile } from "./statistics"
import { smoothed } from "./tempo-path"

// Programmed music keeps one tempo to the sample: an even grid places its beats better than any of them alone.

export interface Grid {
  /** Seconds, where its first beat lies. */
  origin: number
  /** Seconds from beat to beat. */
  period: number
  count: number
}

export const FEWEST_BEATS = 8
const FIT_ROUNDS = 4
const OUTLIER_SECONDS = 0.035
const SEARCH_FRAMES = 4
/** A grid that meets less of the onsets than the beats did is not what was played. */
const KEEPS = 0.9

/** The even grid that the beats lie on, or none where the playing is free or changes its tempo. */
export function lockGrid(times: readonly number[], onsets: Float32Array, fps: number): Grid | undefined {
  const line = fitLine(times)
  if (!line) return
  const strengths = smoothed(onsets)
  const at = (time: number) => strengths[Math.round(time * fps)] ?? 0
  const strengthOf = ({ origin, period, count }: Grid) => {
    let sum = 0
    for (let k = 0; k < count; k++) sum += at(origin + k * period)
    return sum / count
  }

  const span = Math.max(1, line.count - 1)
  let best = line
  let top = strengthOf(line)
  for (let drift = -SEARCH_FRAMES; drift <= SEARCH_FRAMES; drift += 0.25) {
    const period = line.period + drift / fps / span
    for (let shift = -SEARCH_FRAMES; shift <= SEARCH_FRAMES; shift += 0.5) {
      const middle = line.origin + (line.period * span) / 2 + shift / fps
      const grid = { origin: middle - (period * span) / 2, period, count: line.count }
      const strength = strengthOf(grid)
      if (strength > top) [best, top] = [grid, strength]
    }
  }
  const chained = times.reduce((sum, time) => sum + at(time), 0) / times.length
  return top >= KEEPS * chained ? best : undefined
}

/** The even grid next to the beats; those that lie far off it don't count. */
function fitLine(times: readonly number[]): Grid | undefined {
  if (times.length < FEWEST_BEATS) return
  const intervals = times.slice(1).map((time, i) => time - times[i]!)
  const typical = median(intervals)
  if (typical <= 0) return
  // A beat that was missed still counts.
  const numbers = [0]
  for (const interval of intervals) numbers.push(numbers.at(-1)! + Math.max(1, Math.round(interval / typical)))

  let chosen = [...times.keys()]
  let line = { origin: 0, period: 0 }
  for (let round = 0; round < FIT_ROUNDS; round++) {
    const meanNumber = mean(chosen.map((i) => numbers[i]!))
    const meanTime = mean(chosen.map((i) => times[i]!))
    let [together, spread] = [0, 0]
    for (const i of chosen) {
      together += (numbers[i]! - meanNumber) * (times[i]! - meanTime)
      spread += (numbers[i]! - meanNumber) ** 2
    }
    if (spread === 0) return
    const period = together / spread
    line = { origin: meanTime - period * meanNumber, period }
    const off = times.map((time, i) => Math.abs(time - line.origin - period * numbers[i]!))
    const reach = Math.max(OUTLIER_SECONDS, quantile(off, 0.8))
    chosen = [...times.keys()].filter((i) => off[i]! <= reach)
    if (chosen.length < 2) return
  }
  return { ...line, count: numbers.at(-1)! + 1 }
}

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
