// Sounds have no order, so each takes a lane that is free.

import type { Stacked } from "../tracks"
import { Skyline } from "./skyline"
import { isLane, type Occupant, onLane, type WantedLane } from "./stack-lanes"

/** The lanes of sounds that made way for others, by their keys: there they go back once there is room. */
export type Homes = Readonly<Record<string, number>>

/**
 * Who holds a lane keeps it from newcomers: first the clips put there by hand, then those that were there before. Only
 * then those find room whose lane is taken, so that one clip that moves drives no other away for good.
 */
export function packLanes(
  occupants: readonly Occupant[],
  prev: WantedLane,
  placed: WantedLane,
  homes: Homes = {},
): { stack: Stacked[]; homes: Homes } {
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
  const isAway = ({ key }: Stacked) => homes[key] !== undefined
  const wanted = [
    ...byHand.map((clip) => [clip, placed(clip.key)] as const),
    ...known.filter((clip) => !isAway(clip)).map((clip) => [clip, prev(clip.key)] as const),
    ...known.filter(isAway).flatMap((clip) => [[clip, homes[clip.key]] as const, [clip, prev(clip.key)] as const]),
  ]
  for (const [clip, lane] of wanted) {
    if (clip.lane === 0 && isLane(lane) && laneAt(lane).isBare(clip)) take(clip, lane)
  }
  for (const clip of [...byHand, ...known, ...others]) {
    if (clip.lane > 0) continue
    let lane = 1
    while (!laneAt(lane).isBare(clip)) lane++
    take(clip, lane)
  }
  const away = known.flatMap(({ key, lane }) => {
    const home = homes[key] ?? prev(key)!
    return lane === home ? [] : [[key, home] as const]
  })
  return { stack: packed, homes: Object.fromEntries(away) }
}
