/*
 * Finds the lanes that a source's picture and sound land on, as numbers for the landing code, and
 * turns such numbers back into lane ids for the code that clears or moves clips. An answer is
 * either lanes to use or a sentence to show, so callers test for "error" first.
 */
import { LOCK_HINT } from "../../../cuts/plan/plan"
import type { Asked } from "../../../lanes/landing/paste-lanes"
import { type LaneCounts, laneNumber, patchOf } from "../../../lanes/landing/patches"
import { isSwitchedOn } from "../../../lanes/state/lane-state"
import { laneId, type TracksView } from "../../../lanes/tracks"

/** What a source has. */
export interface Channels {
  video: boolean
  audio: boolean
}

/** The lanes that take a source's picture and sound, or why none does. Half a clip would be worse than none. */
export function destinations(view: TracksView, has: Channels, counts?: LaneCounts): Asked | { error: string } {
  const lanes: Asked = {}
  for (const side of ["video", "audio"] as const) {
    const lane = has[side] ? patchOf(view, side, counts?.[side]) : null
    if (lane === null || !isSwitchedOn(view, lane, "target")) continue
    // The target was asked first, so a locked lane with its target off is passed over, while one
    // with it on refuses the whole source.
    if (isSwitchedOn(view, lane, "locked")) return { error: LOCK_HINT }
    lanes[side] = laneNumber(lane)
  }
  if (lanes.video !== undefined || lanes.audio !== undefined) return lanes
  const what = has.video && has.audio ? "a video or audio" : has.video ? "a video" : "an audio"
  const error = `Nothing can land: patch ${what} track and turn its target on, in the track heads of the timeline.`
  return { error }
}

export function laneIds({ video, audio }: Asked): string[] {
  return [
    ...(video === undefined ? [] : [laneId("video", video)]),
    ...(audio === undefined ? [] : [laneId("audio", audio)]),
  ]
}
