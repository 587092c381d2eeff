// Sounds have no order, so each takes a lane that is free.

import type { Stacked } from "../tracks"
import { Skyline } from "./skyline"
import { isLane, type Occupant, onLane, type WantedLane } from "./stack-lanes"

/**
 * Who holds a lane keeps it from newcomers: first the clips put there by hand, then those that were there before. Only
 * then those find room whose lane is taken, so that one clip that moves drives no other away.
 */
export function packLanes(occupants: readonly Occupant[], prev: WantedLane, placed: WantedLane): Stacked[] {
  const lanes: Skyline<true>[] = []
  const laneAt = (n: number) => (lanes[n - 1] ??= new Skyline())
  const take = (clip: Stacked, lane: number) => {
    laneAt(lane).cover(clip, true)
    clip.lane = lane
  }
  const packed = occupants.map((clip) => onLane(clip, 0))
  const byHand = packed.filter(({ key }) => isLane(placed(key)))
  const others = packed.filter(({ key }) => !isLane(placed(key)))
  const known = others.filter(({ key }) => isLane(prev(key)))
  for (const clip of [...byHand, ...known]) {
    const want = placed(clip.key) ?? prev(clip.key)
    if (isLane(want) && laneAt(want).isBare(clip)) take(clip, want)
  }
  for (const clip of [...byHand, ...known, ...others]) {
    if (clip.lane > 0) continue
    let lane = 1
    while (!laneAt(lane).isBare(clip)) lane++
    take(clip, lane)
  }
  return packed
}
