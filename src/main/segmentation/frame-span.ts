import { invalidInput } from "../../shared/failure"
import { shownFrame } from "../../shared/frame-rate"
import { round } from "../../shared/numbers"

export interface FrameSpan {
  /** The video's frame on which the object is shown. */
  seedFrame: number
  first: number
  count: number
}

interface Wanted {
  /** Seconds in the video. */
  time: number
  start?: number
  end?: number
  /** Only the frame at that time. */
  preview?: boolean
}

/** The frames of a video in which an object is looked for. */
export function frameSpan({ time, start = 0, end, preview }: Wanted, duration: number, fps: number): FrameSpan {
  const pastEnd = (what: string, seconds: number) =>
    invalidInput(`${what} ${round(seconds)}s is past the video's end (${duration.toFixed(2)}s).`)
  if (time > duration) throw pastEnd("time", time)
  const total = Math.max(1, Math.ceil(duration * fps - 1e-6))
  const shown = shownFrame(time, fps)
  if (preview) {
    const frame = Math.min(shown, total - 1)
    return { seedFrame: frame, first: frame, count: 1 }
  }
  const first = shownFrame(start, fps)
  if (first >= total) throw pastEnd("start", start)
  const behind = Math.min(total, end === undefined ? total : shownFrame(end - 0.001, fps) + 1)
  const count = Math.max(1, behind - first)
  return { seedFrame: Math.min(Math.max(shown, first), first + count - 1), first, count }
}
