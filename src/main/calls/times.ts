// Times as agents give them.

import { invalidInput } from "../../shared/failure"
import { round } from "../../shared/numbers"
import { nonNegativeTime, parseTime } from "../../shared/time"

export type TimeInput = number | string | undefined

/** Seconds, which may be negative; nothing for an absent value. `field` is how the answer names a value that is no time. */
export const readTime = (field: string, value: TimeInput) => reading(field, () => parseTime(value))

export const readPositiveTime = (field: string, value: TimeInput) => reading(field, () => nonNegativeTime(value))

function reading(field: string, read: () => number | undefined): number | undefined {
  try {
    return read()
  } catch (error) {
    throw invalidInput(`${field}: ${(error as Error).message}. Fix it and call again.`)
  }
}

/** The part of a file that an agent asked for, in seconds, held inside the file. */
export function clampedWindow(given: { start?: TimeInput; end?: TimeInput }, length: number): [number, number] {
  const start = Math.min(readPositiveTime("start", given.start) ?? 0, length)
  const end = Math.max(start, Math.min(readPositiveTime("end", given.end) ?? length, length))
  if (end > start) return [start, end]
  throw invalidInput(
    `That window is empty: start is ${round(start)} s and end is ${round(end)} s in a file of ${round(length)} s. Pass a span inside the file.`,
  )
}
