// Sounds have no order, so each takes a lane that is free.

import type { Stacked } from "../tracks"
import { Skyline } from "./skyline"
import { isLane, type Occupant, onLane, type WantedLane } from "./stack-lanes"

/** Who holds a lane keeps it from newcomers: first the clips put there by hand, then those that were there before. */
export function packLanes(occupants: readonly Occupant[], prev: WantedLane, placed: WantedLane): Stacked[] {
  const lanes: Skyline<true>[] = []
  const laneAt = (n: number) => (lanes[n - 1] ??= new Skyline())
  const choose = (clip: Stacked, want: number | undefined) => {
    let lane = isLane(want) && laneAt(want).isBare(clip) ? want : 1
    while (!laneAt(lane).isBare(clip)) lane++
    laneAt(lane).cover(clip, true)
    clip.lane = lane
  }
  const packed = occupants.map((clip) => onLane(clip, 0))
  const byHand = packed.filter(({ key }) => isLane(placed(key)))
  const others = packed.filter(({ key }) => !isLane(placed(key)))
  for (const clip of byHand) choose(clip, placed(clip.key))
  for (const clip of others) if (isLane(prev(clip.key))) choose(clip, placed(clip.key) ?? prev(clip.key))
  for (const clip of others) if (clip.lane === 0) choose(clip, undefined)
  return packed
}
