// The lanes that pasted clips land on.

import { isSwitchedOn } from "../state/lane-state"
import { lowestTarget, takesPaste } from "../state/targets"
import { laneId, type Side, type Tracks, type TracksView } from "../tracks"
import { freeLane, type LaneRoom, pastLocks } from "./free-lanes"
import { type Spot, stackSpot } from "./paint-order"

interface Span {
  start: number
  end: number
}

/** The lanes that one new clip asks for. */
export type Asked = Partial<Record<Exclude<Side, "caption">, number>>

/** The side on which no lane takes the clip. */
export type NoLane = "audio" | "video"

/**
 * Where a copy goes that is pasted at its own time. `reach` is the span of everything that is pasted with it, so that all
 * take one place in the picture; `sounds` are the audio lanes with what has landed before it.
 */
export function pasteLanes(
  tracks: Tracks,
  view: TracksView,
  tag: string,
  span: Span,
  reach: Span,
  sounds: readonly LaneRoom[] = tracks.audio,
): { spot: Spot; asked: Asked } | NoLane {
  const heard = lowestTarget(tracks.audio, view)
  const sound = heard && freeLane(sounds, heard.n, span, (lane) => takesPaste(view, lane))
  if (tag === "audio") return sound === undefined ? "audio" : { spot: {}, asked: { audio: sound } }
  const seen = lowestTarget(tracks.video, view)
  if (!seen) return "video"
  const video = pastLocks(tracks.video, view, seen.n, reach)
  const asked: Asked = tag === "video" ? { video, audio: sound ?? unlockedLane(sounds, view, span) } : { video }
  return { spot: underCaptions(stackSpot(tracks.stacks.video, video, reach), tracks), asked }
}

/**
 * Where copies go that open time for themselves: the lowest lanes that take them, which are cleared. `lanes` are the ids
 * of all lanes asked for.
 */
export function insertLanes(
  tracks: Tracks,
  view: TracksView,
  tags: readonly string[],
  at: Span,
): { asked: Asked[]; lanes: Set<string> } | NoLane {
  const video = lowestTarget(tracks.video, view)?.n
  const audio = lowestTarget(tracks.audio, view)?.n
  if (video === undefined && tags.some(isPictured)) return "video"
  if (audio === undefined && tags.includes("audio")) return "audio"
  const lanes = new Set<string>()
  const asked = tags.map((tag) => {
    const own: Asked = {}
    if (isPictured(tag)) own.video = video
    if (tag === "video" || tag === "audio") own.audio = audio ?? unlockedLane(tracks.audio, view, at)
    if (own.video !== undefined) lanes.add(laneId("video", own.video))
    if (own.audio !== undefined) lanes.add(laneId("audio", own.audio))
    return own
  })
  return { asked, lanes }
}

const isPictured = (tag: string) => tag !== "audio" && tag !== "captions"

/** The sound of a picture lies somewhere even while no audio lane is targeted. */
function unlockedLane(sounds: readonly LaneRoom[], view: TracksView, span: Span): number {
  return freeLane(sounds, 1, span, ({ id }) => !isSwitchedOn(view, id, "locked"))
}

/** A clip that meets nothing would go last, and paint over the captions. */
export function underCaptions(spot: Spot, { stacks }: Tracks): Spot {
  if (spot.before !== undefined || spot.after !== undefined) return spot
  const lowest = stacks.caption.find(({ source }) => source !== undefined)
  return lowest ? { before: lowest.source } : spot
}
