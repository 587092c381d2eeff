// A scene's clips on the lanes of a timeline: what follows one another shares a lane, what overlaps is stacked.

import type { HandoffClip, HandoffPlan } from "../../../../shared/handoff/plan"
import { type FrameClock, frameClock } from "./clock"

/** A clip on whole frames of the scene. */
export interface PlacedClip extends HandoffClip {
  f0: number
  f1: number
  /** The first frame of its file. */
  src0: number
}

export interface Lanes {
  clock: FrameClock
  /** Frames from the start to the end of the last clip, or of the scene if that is later. */
  total: number
  /** The lowest first, each in time order. A video's own sound travels with its picture. */
  pictures: PlacedClip[][]
  sounds: PlacedClip[][]
}

export function laneClips({ scene, clips }: HandoffPlan): Lanes {
  const clock = frameClock(scene.fps)
  const placed = clips
    .map((clip) => ({
      ...clip,
      f0: clock.frames(clip.at),
      f1: clock.frames(clip.at + clip.duration),
      src0: clip.pictureLead ? clock.shown(clip.sourceIn + clip.pictureLead) : clock.frames(clip.sourceIn),
    }))
    .filter(({ f0, f1 }) => f1 > f0)
  const isPicture = ({ kind, hasVideo }: HandoffClip) => kind !== "audio" && hasVideo
  return {
    clock,
    total: placed.reduce((end, { f1 }) => Math.max(end, f1), Math.max(1, clock.frames(scene.duration))),
    pictures: packLanes(placed.filter(isPicture)),
    sounds: packLanes(placed.filter((clip) => !isPicture(clip) && clip.hasAudio)),
  }
}

/** Each clip takes the lowest lane that is free when it starts. */
export function packLanes(clips: readonly PlacedClip[]): PlacedClip[][] {
  const lanes: PlacedClip[][] = []
  for (const clip of clips.toSorted((a, b) => a.f0 - b.f0)) {
    const free = lanes.find((lane) => lane.at(-1)!.f1 <= clip.f0)
    if (free) free.push(clip)
    else lanes.push([clip])
  }
  return lanes
}
