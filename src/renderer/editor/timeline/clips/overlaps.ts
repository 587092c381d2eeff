// Where clips of one lane play at the same time, or go over into each other.

import { isRecord } from "../../../../shared/is-record"
import { writtenTime } from "../../../../shared/time"
import type { Clip } from "../../lanes/tracks"

/** A stretch that is hatched, in seconds of the scene. */
export interface Hatch {
  start: number
  end: number
  /** The kind of a transition. */
  label?: string
  /** The two clips that it comes from. */
  clips: readonly [Clip, Clip]
}

/** Seconds of the clip's tail that the next clip of its lane paints over. */
export function coveredTail(clips: readonly Clip[], clip: Clip): number {
  const next = clips.find(({ start }) => start > clip.start && start < clip.end)
  return next ? clip.end - next.start : 0
}

/** Clips come in the order that they start. */
export function laneOverlaps(clips: readonly Clip[]): Hatch[] {
  return clips.flatMap((clip, i) => {
    const found: Hatch[] = []
    for (let j = i + 1; j < clips.length && clips[j]!.start < clip.end; j++) {
      const next = clips[j]!
      found.push({ start: next.start, end: Math.min(clip.end, next.end), clips: [clip, next] })
    }
    return found
  })
}

/** The grid that a sequence lays its clips out on. */
const STEPS = 30

/** `scaleOf` gives the scene's seconds for each second of the clip's own clock. */
export function laneTransitions(clips: readonly Clip[], scaleOf: (clip: Clip) => number): Hatch[] {
  return clips.flatMap((clip): Hatch[] => {
    const { node, owner, end } = clip
    const { transition, hidden } = node.props
    if (!isRecord(transition) || owner.tag !== "sequence" || hidden) return []
    const isNext = (other: Clip) =>
      other !== clip &&
      other.owner === owner &&
      !other.node.props.hidden &&
      Math.round(other.start * STEPS) === Math.round(end * STEPS)
    const next = clips.find(isNext)
    if (!next) return []
    const half = ((writtenTime(transition.duration) ?? 1) / 2) * scaleOf(clip)
    const label = typeof transition.type === "string" ? transition.type : "dissolve"
    return half > 0 ? [{ start: end - half, end: end + half, label, clips: [clip, next] }] : []
  })
}
