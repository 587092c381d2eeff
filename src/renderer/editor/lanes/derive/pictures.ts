// Lanes of pictures that stay where they were, as far as the order of pictures lets them.

import type { Stacked } from "../tracks"
import { headToTail, isLane, type Occupant, onLane, overlaps, stackLanes, type WantedLane } from "./stack-lanes"

/** Stacks one side's clips, given from the bottom of the picture up. */
export function stackPictures(occupants: readonly Occupant[], prev: WantedLane, placed: WantedLane): Stacked[] {
  // What found its lane taken lies higher since, and stays there once that is free. A drag forgets where its clips lay.
  const lastLane: WantedLane = (key) => {
    const known = [placed(key), prev(key)].filter(isLane)
    return known.length > 0 ? Math.max(...known) : undefined
  }
  let stacked = stackLanes(occupants, lastLane)
  // Last lanes that contradict the picture never come out as they were: while all do, there is none to look for.
  const isAsBefore = ({ key, lane }: Stacked) => {
    const last = lastLane(key)
    return last === lane || !isLane(last)
  }
  if (!stacked.every(isAsBefore)) {
    const outdated = contradicted(occupants, lastLane)
    stacked = stackLanes(occupants, (key) => placed(key) ?? (outdated.has(key) ? undefined : prev(key)))
  }
  return settled(stacked, placed)
}

/** Nobody asked for an empty lane at the bottom, unless by hand: a change of order pushed everything up. */
function settled(stacked: Stacked[], placed: WantedLane): Stacked[] {
  const lowest = stacked.reduce((least, { lane }) => Math.min(least, lane), Infinity)
  if (lowest === 1 || stacked.some(({ key }) => isLane(placed(key)))) return stacked
  return stacked.map((each) => onLane(each, each.lane - lowest + 1))
}

/**
 * The clips whose last lanes say another order than the picture does now. Keeping the upper one's lane would lift all
 * that is above it, again with every change of order.
 */
function contradicted(occupants: readonly Occupant[], lastLane: WantedLane): Set<string> {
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
