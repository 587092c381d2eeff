// A monitor's In and Out: what they select, and how they are kept with the scene.

import { near, type Range } from "../../cuts/clips/timed"
import type { Picture } from "../../project/picture/picture"

/** In seconds of the monitor's own clock. Without one the range reaches to that end. */
export interface Marks {
  in?: number
  /** The end of the range: one frame after the frame that was marked, which is within. */
  out?: number
}

export function withIn({ out }: Marks, time: number): Marks {
  return out !== undefined && out > time ? { in: time, out } : { in: time }
}

export function withOut({ in: start }: Marks, time: number, frame: number): Marks {
  const out = time + frame
  return start !== undefined && start < out ? { in: start, out } : { out }
}

export const sameMarks = (a: Marks, b: Marks) => a.in === b.in && a.out === b.out

export const hasMarks = (marks: Marks) => marks.in !== undefined || marks.out !== undefined

/** What the marks select of something that long. */
export function markedRange(marks: Marks, duration: number): Range {
  const end = Math.min(duration, marks.out ?? duration)
  return { start: Math.min(marks.in ?? 0, end), end }
}

/** The last frame within the marks. */
export function outFrame(marks: Marks, duration: number, frame: number): number {
  const { start, end } = markedRange(marks, duration)
  return Math.max(start, end - frame)
}

/**
 * The work area that the marks stand for. Around the whole scene there is none, and without an Out it ends with the scene,
 * however long that gets.
 */
export function workAreaOf(marks: Marks, duration: number): [start: number, end: number] | undefined {
  const { start, end } = markedRange(marks, duration)
  const isWhole = start <= 0 && near(end, duration)
  return hasMarks(marks) && !isWhole ? [start, marks.out === undefined ? 0 : end] : undefined
}

export function workAreaMarks([start, end]: readonly [number, number], duration: number): Marks {
  return {
    ...(start > 0 && { in: start }),
    ...(!near(end, duration) && { out: end }),
  }
}

/** The Program monitor's marks: the part of its scene that plays. */
export function programMarks(picture: Picture): Marks {
  const shown = picture.scene()
  if (!shown) return {}
  picture.follow(shown)
  return Array.isArray(shown.props.workarea) ? workAreaMarks(picture.workarea(), picture.duration()) : {}
}

/** Just behind the playhead a point is still the one that it is on. */
const SAME_S = 1e-6

/** The nearest point behind a time, or before it. */
export function editPoint(points: readonly number[], time: number, isForward: boolean): number | undefined {
  const ahead = points.filter((point) => (isForward ? point > time + SAME_S : point < time - SAME_S))
  if (ahead.length === 0) return undefined
  return isForward ? Math.min(...ahead) : Math.max(...ahead)
}
