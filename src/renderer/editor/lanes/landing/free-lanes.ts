// Lanes for new clips that move no other clip.

import type { SceneNode } from "../../../../runtime/scene/node"
import { overlaps } from "../derive/stack-lanes"
import { isSwitchedOn } from "../state/lane-state"
import { type Lane, laneId, type Tracks, type TracksView } from "../tracks"

interface Span {
  start: number
  end: number
}

/** What of a lane says whether something fits on it. */
export interface LaneRoom {
  id: string
  n: number
  clips: readonly Span[]
}

/** Times are written in milliseconds: so far may clips that follow one another seem to reach into each other. */
const ROUNDING_S = 0.002

function isTaken({ clips }: LaneRoom, { start, end }: Span): boolean {
  const room = { start: start + ROUNDING_S, end: end - ROUNDING_S }
  return clips.some((clip) => overlaps(clip, room))
}

/** Whether nothing else lies there on the lanes of a layer, which takes them from its first clip to its last. */
export function isFreeForLayer({ video, audio }: Tracks, layer: SceneNode, span: Span): boolean {
  return [...video, ...audio].every((lane) => {
    const others = lane.clips.filter(({ owner }) => owner !== layer)
    return others.length === lane.clips.length || !isTaken({ ...lane, clips: others }, span)
  })
}

/** The first audio lane from that one on that has room for a sound; a new one when none has. */
export function freeLane(
  lanes: readonly LaneRoom[],
  from: number,
  span: Span,
  takes = (_lane: LaneRoom) => true,
): number {
  const free = lanes.find((lane) => lane.n >= from && takes(lane) && !isTaken(lane, span))
  return free?.n ?? Math.max(from, lanes.length + 1)
}

/** The audio lanes once a sound has landed on one of them, be it a new one. */
export function withSound(lanes: readonly LaneRoom[], n: number, span: Span): LaneRoom[] {
  const count = Math.max(n, lanes.length)
  return Array.from({ length: count }, (_, i) => {
    const lane = lanes[i] ?? { id: laneId("audio", i + 1), n: i + 1, clips: [] }
    return lane.n === n ? { ...lane, clips: [...lane.clips, span] } : lane
  })
}

/**
 * The video lane to ask for so that no locked lane changes. A new clip lands over what it meets and lifts everything
 * above that.
 */
export function pastLocks(lanes: readonly Lane[], view: TracksView, from: number, span: Span): number {
  const isLocked = (n: number) => isSwitchedOn(view, laneId("video", n), "locked")
  const taken = new Set(lanes.filter((lane) => isTaken(lane, span)).map(({ n }) => n))
  const held = [...taken].filter((n) => n >= from && isLocked(n))
  let lane = held.length > 0 ? Math.max(...held) + 1 : from
  while (isLocked(taken.has(lane) ? lane + 1 : lane)) lane++
  return lane
}
