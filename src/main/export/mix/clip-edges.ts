import type { AudioClip } from "../../../shared/export/plan"
import { fadedTo } from "./fades"
import { SAME_RATE, SAME_TIME_S, type SourcedClip } from "./walks"

// A clip that starts or stops in the middle of a sound clicks, so every cut gets a short fade. Where a clip only carries
// on from another one there is no cut.

/** The fade that every cut gets. */
export const DECLICK_S = 0.005

export interface ClipEdge {
  /** Seconds in the mix. */
  time: number
  kind: "start" | "end"
}

/** Whether a clip's start and its end are cuts. */
export interface ClipJoins {
  start: boolean
  end: boolean
}

export function clipJoins<Clip extends SourcedClip>(clips: readonly Clip[]): Map<Clip, ClipJoins> {
  const joins = new Map(clips.map((clip) => [clip, { start: true, end: true }]))
  const starting = clips.toSorted((a, b) => a.at - b.at)
  let first = 0
  for (const clip of clips.toSorted((a, b) => endOf(a) - endOf(b))) {
    while (first < starting.length && starting[first]!.at <= endOf(clip) - SAME_TIME_S) first++
    for (let i = first; i < starting.length && starting[i]!.at < endOf(clip) + SAME_TIME_S; i++) {
      const next = starting[i]!
      if (next === clip || !carriesOn(clip, next)) continue
      joins.get(clip)!.end = false
      joins.get(next)!.start = false
    }
  }
  return joins
}

/** A fade that leaves so little of a sound at its edge softens the cut. */
const SOFT = 0.1

/** The cuts that a listener could hear: no fade softens them. Where a file starts by itself, nothing is cut off. */
export function audibleEdges(clips: readonly AudioClip[]): ClipEdge[] {
  const joins = clipJoins(clips)
  return clips.flatMap((clip): ClipEdge[] => {
    const { at, duration, fades = [] } = clip
    const { start, end } = joins.get(clip)!
    const isCutOff = start && clip.sourceStart > SAME_TIME_S
    return [
      ...(isCutOff && fadedTo(fades, 0) > SOFT ? [{ time: at, kind: "start" } as const] : []),
      ...(end && fadedTo(fades, duration) > SOFT ? [{ time: at + duration, kind: "end" } as const] : []),
    ]
  })
}

const endOf = ({ at, duration }: SourcedClip) => at + duration

function carriesOn(a: SourcedClip, b: SourcedClip): boolean {
  return (
    Math.abs(endOf(a) - b.at) < SAME_TIME_S &&
    a.path === b.path &&
    Math.abs(a.rate - b.rate) <= SAME_RATE &&
    Math.abs(a.sourceStart + a.duration * a.rate - b.sourceStart) < SAME_TIME_S
  )
}
