// Sounds have no order, so each takes a lane that is free.

import type { Stacked } from "../tracks"
import { Skyline } from "./skyline"
import { isLane, type Occupant, type WantedLane } from "./stack-lanes"

/** Who holds a lane keeps it from newcomers: first the clips put there by hand, then those that were there before. */
export function packLanes(occupants: readonly Occupant[], placed: WantedLane, prev: WantedLane): Stacked[] {
  const lanes: Skyline<true>[] = []
  const laneAt = (n: number) => (lanes[n - 1] ??= new Skyline())
  const isFree = (n: number, clip: Occupant) => laneAt(n).within(clip).length === 0
  const firstFree = (clip: Occupant) => {
    let n = 1
    while (!isFree(n, clip)) n++
    return n
  }
  const packed = occupants.map((clip) => ({ ...clip, lane: 0 }))
  const choose = (clip: Stacked) => {
    const want = placed(clip.key) ?? prev(clip.key)
    clip.lane = isLane(want) && isFree(want, clip) ? want : firstFree(clip)
    laneAt(clip.lane).cover(clip, true)
  }
  const rank = ({ key }: Stacked) => (isLane(placed(key)) ? 0 : isLane(prev(key)) ? 1 : 2)
  const ranks: Stacked[][] = [[], [], []]
  for (const clip of packed) ranks[rank(clip)]!.push(clip)
  for (const clip of ranks.flat()) choose(clip)
  return packed
}
