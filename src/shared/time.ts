// Times as people and agents write them, the composition's frame grid, and the labels made from them.

import { type Failure, invalidInput } from "./failure"
import { round } from "./numbers"

/** The rate of a scene that no other is known for, and of frames written without a rate ("45f"). */
export const FPS = 30

/** The length in seconds of what has no end and is ended by nothing else. */
export const DEFAULT_DURATION = 16

/** What would last longer is a slip in the source, and whoever draws a timeline of it never ends. */
export const LONGEST_FILM = 100 * 3600

/** Frame times and span edges are sums of fractions such as 1/30 and can land a bit either side of each other. */
export const EDGE = 1e-6

/**
 * Some containers round a frame's time to the millisecond, so a frame may begin this much late and still be in time. Media
 * elements are sought this much later, too: at its exact time they can show the frame before it.
 */
export const LATE_FRAME_S = 0.0005

/** Seconds of a written time; nothing when it is absent. Throws a sentence for what is no time. */
export function parseTime(value: unknown, fps = FPS): number | undefined {
  const seconds = read(value, fps)
  if (Number.isNaN(seconds)) {
    throw expected(`a time - seconds ("1.5"), milliseconds ("10ms"), frames ("45f"), or "MM:SS"`, value)
  }
  return seconds
}

/** As `parseTime`, but a negative time counts back from the end of `length` seconds. */
export function parseTimeFromEnd(value: unknown, length: number, fps = FPS): number | undefined {
  const seconds = parseTime(value, fps)
  return seconds !== undefined && seconds < 0 ? Math.max(0, length + seconds) : seconds
}

export function nonNegativeTime(value: unknown, fps = FPS): number | undefined {
  const seconds = parseTime(value, fps)
  if (seconds !== undefined && seconds < 0) {
    throw expected(`a non-negative time - seconds ("1.5"), frames ("45f"), or "MM:SS"`, value)
  }
  return seconds
}

/** A time prop of a composition element as it is written; one that can't be read counts as absent. */
export function writtenTime(value: unknown): number | undefined {
  const seconds = read(value, FPS)
  return Number.isNaN(seconds) ? undefined : seconds
}

/** A time prop of a composition element, on a frame of its scene. */
export function timeProp(value: unknown, fps: number): number | undefined {
  const seconds = writtenTime(value)
  return seconds === undefined ? undefined : snapToFrame(seconds, fps)
}

/**
 * A time in the file of a clip that plays at another speed: frames of the scene then show what lies between two of them.
 * Sources round to milliseconds, so this is the simplest part of a frame that may be meant.
 */
export function snapToPart(seconds: number, fps: number): number {
  for (let parts = 1; parts <= FINEST_PART; parts++) {
    const near = Math.round(seconds * fps * parts) / (fps * parts)
    if (Math.abs(near - seconds) <= 0.0005 + EDGE) return near
  }
  return seconds
}

const FINEST_PART = 8

/** Times that are rounded to the millisecond, and sums of such, are no more than this beside what is meant. */
export const OFF_FRAME_S = 0.0016

/**
 * The nearest frame's time, at the rate of the scene that the time is in (30000/1001 for 29.97). Cuts land there, and
 * whoever plans one counts with these times; where no rate is known a frame lasts 1/30 s. What lies halfway goes to the
 * later frame, also where it was rounded to the millisecond before it: both ends of a clip then go the same way.
 */
export function snapToFrame(seconds: number, fps = FPS): number {
  return Math.round(seconds * fps + Math.min(0.00051 * fps, 0.05)) / fps
}

/** That time as it is written in a source: milliseconds are exact enough to be read as the same frame. */
export function writtenFrame(seconds: number, fps = FPS): number {
  return round(snapToFrame(seconds, fps))
}

/** A compact label such as "08s10f". Its seconds are those of a clock, at every rate, and its frames count from there. */
export function timecode(seconds: number, fps = FPS): string {
  const frame = Math.round(Math.max(0, seconds) * fps)
  const whole = Math.floor(frame / fps + EDGE)
  const frames = frame - Math.ceil((whole - EDGE) * fps)
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60]
  return [part(hours, "h"), part(minutes, "m"), part(whole % 60, "s"), part(frames, "f")].join("") || "0f"
}

/** "HH:MM:SS:FF"; hours don't wrap at 24. */
export function smpte(seconds: number, fps = FPS): string {
  const base = frameBase(fps)
  const total = Math.round(Math.max(0, seconds) * fps)
  const whole = Math.floor(total / base)
  return [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60, total % base].map(twoDigits).join(":")
}

/** How many frames one second of a timecode counts: 30 at 29.97. */
export function frameBase(fps: number): number {
  return Math.max(1, Math.round(fps))
}

/**
 * The time of a frame counted from `start`, exactly on the grid of `fps` where it is meant to be: 1/30 + 5/30 comes out
 * a bit short of 6/30, and the frame on a cut must show the clip that starts there.
 */
export function frameTime(start: number, frame: number, fps: number): number {
  const at = (start + frame / fps) * fps
  const whole = Math.round(at)
  return Math.abs(at - whole) <= 1e-6 ? whole / fps : start + frame / fps
}

/** The argument of ffmpeg's `-ss`. Rounded down: an exact seek drops every frame before it. */
export function seekArg(seconds: number): string {
  return (Math.floor(Math.max(0, seconds) * 10000) / 10000).toFixed(4)
}

/** Seconds, nothing when absent, NaN for what is no time: readers of every frame can't afford to catch errors. */
function read(value: unknown, fps: number): number | undefined {
  if (value === undefined || value === null || value === "") return undefined
  const seconds = typeof value === "number" ? value : typeof value === "string" ? readText(value.trim(), fps) : NaN
  return Number.isFinite(seconds) ? seconds : NaN
}

function readText(text: string, fps: number): number {
  if (/^-?\d+(\.\d+)?f$/i.test(text)) return Number.parseFloat(text) / fps
  if (/^-?\d+(\.\d+)?ms$/i.test(text)) return Number.parseFloat(text) / 1000
  return text.includes(":") ? readClock(text) : Number.parseFloat(text)
}

function readClock(text: string): number {
  const negative = text.startsWith("-")
  const parts = text.slice(negative ? 1 : 0).split(":")
  if (parts.length > 3) return NaN
  let total = 0
  for (const part of parts) {
    const digits = part.trim()
    if (!/^\d+(\.\d+)?$/.test(digits)) return NaN
    total = total * 60 + Number(digits)
  }
  return negative ? -total : total
}

const twoDigits = (n: number) => String(n).padStart(2, "0")
const part = (n: number, unit: string) => (n === 0 ? "" : twoDigits(n) + unit)

function expected(what: string, value: unknown): Failure {
  return invalidInput(`expected ${what} (got ${JSON.stringify(value)})`)
}
