// The order of pictures: what paints over another clip lies on a higher lane.

import type { Stacked } from "../tracks"
import { Skyline } from "./skyline"

/** An owner that has no lane yet. */
export type Occupant = Omit<Stacked, "lane">

export type WantedLane = (key: string) => number | undefined

type Stretch = Pick<Stacked, "start" | "end">

/** Clips that touch don't overlap. */
export const overlaps = (a: Stretch, b: Stretch) => a.start < b.end && b.start < a.end

/** Whether the upper clip takes over from the lower one, as in a transition: these two may share a lane. */
export const headToTail = (lower: Stretch, upper: Stretch) => lower.start < upper.start && lower.end < upper.end

/** A hint from a damaged file, or beyond any lane that people use, counts as none. */
export const isLane = (hint: number | undefined): hint is number => Number.isInteger(hint) && hint! >= 1 && hint! <= 99

/** Puts clips on lanes, given from the bottom of the picture up. A wanted lane can only raise a clip. */
export function stackLanes(occupants: readonly Occupant[], wanted: WantedLane): Stacked[] {
  const skyline = new Skyline<Top>()
  return occupants.map((occupant) => {
    const below = highest(skyline, occupant)
    const takesOver = below.second === undefined && below.first !== undefined && headToTail(below.first, occupant)
    const want = wanted(occupant.key)
    const lane = Math.max(takesOver ? below.lane : below.lane + 1, isLane(want) ? want : 1)
    skyline.cover(occupant, { lane, first: occupant })
    if (lane === below.lane) {
      skyline.cover({ start: occupant.start, end: below.first!.end }, { lane, first: below.first, second: occupant })
    }
    return onLane(occupant, lane)
  })
}

/** Written out, as a spread takes thirty times as long and there are thousands. */
export function onLane({ key, source, start, end }: Occupant, lane: number): Stacked {
  return { key, source, start, end, lane }
}

/** The clips on the highest lane in use at some moment: two while one takes over from the other, never more. */
interface Top {
  lane: number
  first?: Stretch | undefined
  second?: Stretch
}

const GROUND: Top = { lane: 0 }

/** The highest lane in use during the stretch, with the first two clips on it. */
function highest(skyline: Skyline<Top>, stretch: Stretch): Top {
  let found = GROUND
  skyline.visit(stretch, (top) => {
    if (top.lane > found.lane) found = top
    else if (top.lane === found.lane && !found.second) {
      const other = top.first === found.first ? top.second : top.first
      if (other) found = { ...found, second: other }
    }
  })
  return found
}
