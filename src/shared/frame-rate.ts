// Frame rates as files state them and as people write them.

import { round } from "./numbers"
import { LATE_FRAME_S } from "./time"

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

/** Those that are a thousandth short of a whole one, by that. */
const SHORT_RATES = [24, 30, 48, 60, 120]

const shortOf = (fps: number) =>
  Number.isInteger(fps)
    ? undefined
    : SHORT_RATES.find((whole) => Math.abs(fps - (whole * 1000) / 1001) < 0.006 && Math.abs(fps - whole) > 0.006)

/** The rate that is meant: 29.97 stands for 30000/1001. */
export function exactRate(fps: number): ExactRate {
  const short = shortOf(fps)
  if (!short) return { num: fps, den: 1, value: fps, text: String(fps) }
  const num = short * 1000
  return { num, den: 1001, value: num / 1001, text: `${num}/1001` }
}

/** Its value alone, for who asks on every frame. */
export function exactValue(fps: number): number {
  const short = shortOf(fps)
  return short ? (short * 1000) / 1001 : fps
}

/**
 * Which frame is on screen at a time of footage of that rate: each stays until the next one begins. Whoever shows, grabs or
 * names a frame goes by this.
 */
export function shownFrame(seconds: number, fps: number): number {
  return Math.max(0, Math.floor((seconds + LATE_FRAME_S) * exactValue(fps)))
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
