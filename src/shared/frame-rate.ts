// Frame rates as files state them and as people write them.

import { round } from "./numbers"

/** The rates that cameras and editors use. */
const STANDARD_RATES = [23.976, 24, 25, 29.97, 30, 48, 50, 59.94, 60, 100, 119.88, 120, 239.76, 240]

/** Those that a new project is offered. */
export const PROJECT_RATES = [23.976, 24, 25, 29.97, 30, 50, 59.94, 60]

export type ExactRate = {
  num: number
  den: number
  value: number
  /** What an encoder is told: "30000/1001", "25". */
  text: string
}

/** The rate that is meant: 29.97 stands for 30000/1001. */
export function exactRate(fps: number): ExactRate {
  for (const whole of [24, 30, 48, 60, 120]) {
    const num = whole * 1000
    const value = num / 1001
    if (Math.abs(fps - value) < 0.006 && Math.abs(fps - whole) > 0.006) {
      return { num, den: 1001, value, text: `${num}/1001` }
    }
  }
  return { num: fps, den: 1, value: fps, text: String(fps) }
}

/** "29.97", "23.976", "24". */
export function fpsLabel(fps: number): string {
  return String(round(exactRate(fps).value))
}

/** The standard rate that a probed one stands for: files state averages, and some their clock instead of a rate. */
export function standardRate(fps: number | undefined): number | undefined {
  if (!fps || !(fps > 0 && fps <= 250)) return undefined
  const nearest = STANDARD_RATES.reduce((a, b) => (Math.abs(b - fps) < Math.abs(a - fps) ? b : a))
  return Math.abs(nearest - fps) / nearest <= 0.01 ? nearest : undefined
}
