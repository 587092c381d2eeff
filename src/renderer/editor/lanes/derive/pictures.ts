// Lanes of pictures that stay where they were, as far as the order of pictures lets them.

import type { Stacked } from "../tracks"
import { headToTail, isLane, type Occupant, overlaps, stackLanes } from "./stack-lanes"

type Lanes = Readonly<Record<string, number>>

/** Stacks one side's clips, given from the bottom of the picture up. */
export function stackPictures(occupants: readonly Occupant[], prev: Lanes = {}, placed: Lanes = {}): Stacked[] {
  const outdated = contradicted(occupants, (key) => placed[key] ?? prev[key])
  const stacked = stackLanes(occupants, (key) => placed[key] ?? (outdated.has(key) ? undefined : prev[key]))
  const lowest = stacked.reduce((least, { lane }) => Math.min(least, lane), Infinity)
  // Nobody asked for an empty lane at the bottom: a change of order pushed everything up.
  if (lowest > 1 && !occupants.some(({ key }) => isLane(placed[key]))) {
    for (const each of stacked) each.lane -= lowest - 1
  }
  return stacked
}

/**
 * The clips whose last lanes say another order than the picture does now. Keeping the upper one's lane would lift all
 * that is above it, again with every change of order.
 */
function contradicted(occupants: readonly Occupant[], lastLane: (key: string) => number | undefined): Set<string> {
  const found = new Set<string>()
  const known = occupants.flatMap((clip, order) => {
    const lane = lastLane(clip.key)
    return isLane(lane) ? { clip, order, lane } : []
  })
  let playing: typeof known = []
  for (const next of known.sort((a, b) => a.clip.start - b.clip.start)) {
    playing = playing.filter(({ clip }) => clip.end > next.clip.start)
    for (const other of playing) {
      const [lower, upper] = other.order < next.order ? [other, next] : [next, other]
      if (lower.lane < upper.lane || !overlaps(lower.clip, upper.clip)) continue
      if (lower.lane === upper.lane && headToTail(lower.clip, upper.clip)) continue
      found.add(lower.clip.key).add(upper.clip.key)
    }
    playing.push(next)
  }
  return found
}
