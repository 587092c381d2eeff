// Frame rates as files state them and as people write them.

import { round } from "./time"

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
