// Overwrite clears the range that it fills, on the lanes that it fills alone.

import { type Ctx, meets, type Range, type Timed } from "../../../cuts/clips/timed"
import type { CutPlan } from "../../../cuts/plan/plan"
import { isOn } from "../../../cuts/plan/ripple"
import { planLift } from "../../../cuts/time/lift"

const inTheWay = ({ clips }: Ctx, range: Range, lanes: ReadonlySet<string>): Timed[] =>
  clips.filter((clip) => !clip.locked && !clip.follows && isOn(clip, lanes) && meets(clip, range))

export function planClear(ctx: Ctx, range: Range, lanes: ReadonlySet<string>): CutPlan {
  return inTheWay(ctx, range, lanes).length > 0 ? planLift(ctx, range, lanes) : { edits: [], delta: 0, cuts: [] }
}

/** The videos that lose only their picture or only their sound: the two have to be apart first. */
export function halfCleared(ctx: Ctx, range: Range, lanes: ReadonlySet<string>): Timed[] {
  return inTheWay(ctx, range, lanes).filter(({ tag, fixed, source, lanes: own }) => {
    return tag === "video" && !fixed && source !== undefined && own.some((lane) => !lanes.has(lane))
  })
}
