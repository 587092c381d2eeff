// What edits of the timeline plan with: every clip in seconds of its scene, beside what it takes to write it back on the
// clock that it is timed by.

import { round } from "../../../../shared/numbers"
import type { Address } from "../../../../shared/source/edits"

export interface InnerClip {
  source: Address
  /** On the clock of what holds it. */
  start: number
  end: number
  hasEnd: boolean
  /** Seconds of its own clock for each second of that one. */
  rate: number
  /** The file's second at `start`, where that picks what plays. */
  sourceIn?: number
  /** The times in it that count from its start. */
  keys: readonly Key[]
  /** A group or a sequence shows from its first clip on: so much later than its own `start`. */
  lead: number
  inner: readonly InnerClip[]
  /** The captions that go with it. */
  captions: readonly Address[]
  /** The animations that it comes in with. */
  entrances: readonly Address[]
}

/** Times closer than this are the same. */
export const NEAR = 0.001

export interface Range {
  start: number
  end: number
}

export interface Timed extends Range {
  /** Tells the clips of a scene apart. */
  key: string
  /** Where its edits go. */
  source?: Address
  tag: string
  /** Every lane that the clip shows on: two for a video with sound. */
  lanes: readonly string[]
  /** The lock of a lane holds the clip. */
  locked: boolean
  /** A loop renders the clip, so its times are not its own to change. */
  fixed: boolean
  hidden?: boolean
  /** `syncTo` measures its start. */
  placed?: boolean
  /** These captions take their times from the clip whose words they show. */
  follows?: boolean
  /** The scene's time where the clock of the clip's parent is at zero. */
  origin: number
  /** A group shows from its first child on: so much later, on its parent's clock, than the `start` that it is given. */
  lead?: number
  /** Seconds of the parent for each second of the scene. Not 1 in a sequence that plays faster or slower. */
  scale: number
  /** Seconds of the file for each second of the parent. */
  rate: number
  /** The file's second at `start`. */
  sourceIn: number
  /** `sourceIn` picks what plays. */
  slips: boolean
  /** The seconds that the file lasts, once they are known. */
  mediaLen?: number
  /** Which of the props the element states. */
  hasEnd: boolean
  hasSourceOut: boolean
  /** The times in the clip that count from its head. Those in a clip that slips go with its file. */
  keys?: readonly Key[]
  /** Reads the clips in a group; nothing where they can't be trimmed with it. */
  inner?(): readonly InnerClip[] | undefined
  /** The `<sequence>` that the clip plays in. */
  parent?: SequenceTimes
  /** The clip is a part of a cut clip, and another part touches it there. */
  joins?: { in: boolean; out: boolean }
  /**
   * The clip as the source still has it, when earlier steps of the plan moved this one or cut it off there. It plays so
   * many seconds earlier by now.
   */
  written?: { clip: Timed; earlier: number }
}

/** The time of a keyframe, or the start or end of what plays in a box. */
export interface Key {
  source: Address
  prop: "time" | "start" | "end"
  time: number
}

/** A sequence on the clock of its own parent. */
export interface SequenceTimes {
  key: string
  source?: Address
  /** Where its clock starts. */
  start: number
  end: number
  hasEnd: boolean
}

/** A scene's clips, and which lanes an edit reaches. */
export interface Ctx {
  clips: readonly Timed[]
  /** Of the scene, exactly: 30000/1001 for 29.97. */
  fps: number
  /** Whether a ripple elsewhere moves the lane along. */
  synced(lane: string): boolean
  /** Whether edits that act without a selection reach the lane. Without this, they reach all. */
  targeted?(lane: string): boolean
}

/** Which end of a clip. */
export type Edge = "in" | "out"

export const near = (a: number, b: number) => Math.abs(a - b) < NEAR

/** Whether two stretches share more than a touch. */
export const meets = (a: Range, b: Range) => a.start < b.end - NEAR && a.end > b.start + NEAR

/** Whether the clip has sound, be it muted. */
export const isHeard = ({ lanes }: Timed) => lanes.some((lane) => lane.startsWith("A"))

export const lengthOf = ({ start, end }: Range) => end - start

export const edgeTime = (clip: Range, edge: Edge) => (edge === "in" ? clip.start : clip.end)

export const isTarget = ({ targeted }: Ctx, lane: string) => targeted?.(lane) ?? true

/** A time of the scene as the clip's props write it. */
export const writtenAt = ({ origin, scale }: Timed, time: number) => round((time - origin) * scale)

/** Seconds of its file that the clip plays in a second of the scene. */
export const speedOf = ({ rate, scale }: Pick<Timed, "rate" | "scale">) => (rate || 1) * (scale || 1)

/** What the clip's `start` says for it to show from that time on. */
export const writtenStart = (clip: Timed, time: number) => round((time - clip.origin) * clip.scale - (clip.lead ?? 0))

export const sourceAt = (clip: Timed, time: number) => clip.sourceIn + (time - clip.start) * speedOf(clip)

/** How far the head can go back and still show the file. */
export const headRoom = (clip: Timed) => (clip.slips ? Math.max(0, clip.sourceIn / speedOf(clip)) : Infinity)

/** How far the tail can go on and still show the file. */
export function tailRoom(clip: Timed): number {
  if (clip.mediaLen === undefined) return Infinity
  return Math.max(0, (clip.mediaLen - clip.sourceIn) / speedOf(clip) - lengthOf(clip))
}

/**
 * As much of a change as its limits leave. Cuts land on frames, so it goes by whole ones; where the limits leave none,
 * the lower one holds.
 */
export function limited(by: number, least: number, most: number, fps: number): number {
  const frames = Math.min(Math.round(by * fps), Math.floor(most * fps + FRAME_SLACK))
  return Math.max(frames, Math.ceil(least * fps - FRAME_SLACK)) / fps + 0
}

/** Sums of frame times come out a bit beside whole frames. */
const FRAME_SLACK = 0.01
