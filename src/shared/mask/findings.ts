// What there is to say about a tracked stretch of video: where the object is, how sure the model was, where it got lost.

import { round } from "../numbers"
import type { MaskFrame } from "./mask-file"

type Frame = MaskFrame | null | undefined

/** From its first frame to behind its last, in seconds. */
export type TimeSpan = [start: number, end: number]

export interface Findings {
  /** Left, top, right and bottom of the object in the seed frame, as shares of the grid. */
  bbox: [number, number, number, number] | null
  /** The share of the grid that is inside. */
  area: number
  score: number
  iou: number
  lost: TimeSpan[]
  /** Tracked, but with little trust. */
  weak: TimeSpan[]
}

const WEAK_IOU = 0.5

/** `seed` is a place in `frames`, `first` the video's frame that is their first, `side` the grid's cells across. */
export function findings(frames: readonly Frame[], seed: number, first: number, fps: number, side: number): Findings {
  const { score = 0, iou = 0 } = frames[seed] ?? {}
  return {
    ...bboxArea(frames[seed], side),
    score: round(score),
    iou: round(iou),
    lost: spans(frames, first, fps, isLost),
    weak: spans(frames, first, fps, (frame) => !isLost(frame) && frame!.iou < WEAK_IOU),
  }
}

export function isLost(frame: Frame): boolean {
  return !frame || frame.score <= 0 || !frame.field.some((cell) => cell > 0)
}

/** Where frames pass the test one after another. */
export function spans(
  frames: readonly Frame[],
  first: number,
  fps: number,
  test: (frame: Frame) => boolean,
): TimeSpan[] {
  const found: TimeSpan[] = []
  const secondsAt = (index: number) => round((first + index) / fps)
  let start = -1
  for (let i = 0; i <= frames.length; i++) {
    const passes = i < frames.length && test(frames[i])
    if (passes && start < 0) start = i
    if (passes || start < 0) continue
    found.push([secondsAt(start), secondsAt(i)])
    start = -1
  }
  return found
}

export function bboxArea(frame: Frame, side: number): Pick<Findings, "bbox" | "area"> {
  let [left, top, right, bottom, inside] = [side, side, 0, 0, 0]
  for (const [cell, value] of frame?.field.entries() ?? []) {
    if (value <= 0) continue
    const [x, y] = [cell % side, Math.floor(cell / side)]
    left = Math.min(left, x)
    top = Math.min(top, y)
    right = Math.max(right, x + 1)
    bottom = Math.max(bottom, y + 1)
    inside++
  }
  const share = (cells: number) => round(cells / side)
  if (inside === 0) return { bbox: null, area: 0 }
  return { bbox: [share(left), share(top), share(right), share(bottom)], area: round(inside / side ** 2) }
}
