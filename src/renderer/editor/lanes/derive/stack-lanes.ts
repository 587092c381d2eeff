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
    const { lane: below, clips } = highest(skyline.within(occupant))
    const [first] = clips
    const takesOver = clips.size === 1 && headToTail(first!, occupant)
    const want = wanted(occupant.key)
    const lane = Math.max(takesOver ? below : below + 1, isLane(want) ? want : 1)
    const stacked = { ...occupant, lane }
    skyline.cover(stacked, { lane, clips: [stacked] })
    if (lane === below) skyline.cover({ start: stacked.start, end: first!.end }, { lane, clips: [first!, stacked] })
    return stacked
  })
}

/** The clips on the highest lane in use at some moment: two while one takes over from the other, never more. */
interface Top {
  lane: number
  clips: readonly Stacked[]
}

function highest(tops: readonly Top[]): { lane: number; clips: ReadonlySet<Stacked> } {
  let lane = 0
  for (const top of tops) lane = Math.max(lane, top.lane)
  return { lane, clips: new Set(tops.flatMap((top) => (top.lane === lane ? top.clips : []))) }
}
