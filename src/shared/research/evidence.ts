/*
 * Puts a source's measured numbers into short phrases, with large counts shortened by unit.
 */
import { round } from "../numbers"
import type { Evidence } from "./run"

/**
 * Largest first, because the search takes the first unit that fits.
 */
const UNITS: [size: number, sign: string][] = [
  [1e9, "B"],
  [1e6, "M"],
  [1e3, "k"],
]

/** A count as it fits on a card: "341", "1.5k", "34k". */
export function compactCount(count: number): string {
  if (!Number.isFinite(count)) return ""
  const unit = UNITS.find(([size]) => Math.abs(count) >= size)
  if (!unit) return String(Math.round(count))
  const value = count / unit[0]
  // The unit is chosen before rounding, so 999,999 becomes "1000k", not "1M".
  return round(value, Math.abs(value) >= 100 ? 0 : 1) + unit[1]
}

/** What was measured of a source, in words. */
export function evidenceMetrics({ source, views, outlier, upvotes, comments }: Evidence): string[] {
  // Gives a list of one or none to spread: a missing measure leaves no gap, while a zero is still
  // told.
  const told = (value: number | null | undefined, words: (value: number) => string) =>
    typeof value === "number" ? [words(value)] : []
  return [
    ...told(views, (count) => `${compactCount(count)} views`),
    ...told(outlier, (factor) => `${round(factor, 1)}x the channel's usual`),
    ...told(upvotes, (count) => `${compactCount(count)} ${source === "hn" ? "points" : "upvotes"}`),
    ...told(comments, (count) => `${compactCount(count)} comments`),
  ]
}
