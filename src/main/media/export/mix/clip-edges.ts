import type { SourcedClip } from "../../sound/placement"

// A clip that starts or stops in the middle of a sound clicks, so every cut gets a short fade. Where a clip only carries
// on from another one there is no cut.

/** The fade that every cut gets. */
export const DECLICK_S = 0.005

const SAME_TIME_S = 0.0001
const SAME_RATE = 1e-6

export interface ClipEdge {
  /** Seconds in the mix. */
  time: number
  kind: "start" | "end"
}

/** Of each clip, whether its start and its end are cuts. */
export function clipJoins(clips: readonly SourcedClip[]): { start: boolean; end: boolean }[] {
  return clips.map((clip) => ({
    start: !clips.some((other) => other !== clip && carriesOn(other, clip)),
    end: !clips.some((other) => other !== clip && carriesOn(clip, other)),
  }))
}

/** The cuts that a listener could hear: no fade softens them. */
export function audibleEdges(clips: readonly (SourcedClip & { fadeIn: number; fadeOut: number })[]): ClipEdge[] {
  const joins = clipJoins(clips)
  return clips.flatMap(({ at, duration, fadeIn, fadeOut }, i): ClipEdge[] => [
    ...(joins[i]!.start && fadeIn <= 0 ? [{ time: at, kind: "start" } as const] : []),
    ...(joins[i]!.end && fadeOut <= 0 ? [{ time: at + duration, kind: "end" } as const] : []),
  ])
}

function carriesOn(a: SourcedClip, b: SourcedClip): boolean {
  return (
    Math.abs(a.at + a.duration - b.at) < SAME_TIME_S &&
    a.path === b.path &&
    Math.abs(a.rate - b.rate) <= SAME_RATE &&
    Math.abs(a.sourceStart + a.duration * a.rate - b.sourceStart) < SAME_TIME_S
  )
}
