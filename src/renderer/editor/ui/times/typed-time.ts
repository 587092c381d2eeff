import { frameBase } from "../../../../shared/time"
import type { TimeFormat } from "./time-format"

/**
 * The frame that typed text names. A sign makes it relative to `current`, so the result can lie before 0. Fails with a
 * sentence for what is no time.
 */
export function parseTimecode(text: string, format: TimeFormat, fps: number, current: number): number {
  const [, sign = "", digits = "", unit] = /^([+-]?)(.*?)(f?)$/is.exec(text.trim())!
  const written = digits.split(/[:;.,]/)
  const isFrames = written.length === 1 && (sign !== "" || format === "frames" || unit !== "")
  const fields = written.length === 1 && !isFrames ? pairs(digits) : written
  const most = format === "standard" && !isFrames ? 3 : 4
  if (digits === "" || fields.length > most || fields.some((field) => /\D/.test(field))) {
    throw new Error(`"${text}" is not a time. Type HH:MM:SS:FF, digits such as 1000, or +15 to move on 15 frames.`)
  }
  const frames = isFrames ? Number(digits) : countFrames(fields.map(Number), format, fps)
  return sign === "" ? frames : current + (sign === "-" ? -frames : frames)
}

/** "12345" stands for 1:23:45. */
function pairs(digits: string): string[] {
  return digits.padStart(digits.length + (digits.length % 2), "0").match(/../gs) ?? []
}

/** Fields may overflow: 90 frames are 3 seconds at 30 frames a second. */
function countFrames(fields: readonly number[], format: TimeFormat, fps: number): number {
  const [a, b, c, d] = [0, 0, 0, ...fields].slice(-4) as [number, number, number, number]
  if (format === "standard") return Math.round((((b * 60 + c) * 100 + d) * fps) / 100)
  return (a * 3600 + b * 60 + c) * frameBase(fps) + d
}
