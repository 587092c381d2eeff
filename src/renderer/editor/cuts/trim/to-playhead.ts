// Trims between the playhead and the edit beside it.

import { type Ctx, isTarget, NEAR, near, type Timed } from "../clips/timed"
import { joined } from "../plan/joined"
import { type CutPlan, LOCK_HINT, type Plan, refuse } from "../plan/plan"
import { planExtract, planLift } from "../time/lift"
import { isForCaptions, lanesOf } from "./edit-points"
import { planRoll, planTrim } from "./trim"

/** Takes out what lies between the playhead and the next edit, or the one before it. `edit` is the time of that edit. */
export function planToPlayhead(
  ctx: Ctx,
  time: number,
  selected: readonly Timed[],
  isNext: boolean,
  isRipple: boolean,
): CutPlan & { edit?: number } {
  const lanes = lanesUnder(ctx, time, selected, isNext)
  if (lanes.size === 0) {
    return refuse("Put the playhead over a clip on an unlocked, targeted track to trim to it.")
  }
  const on = ctx.clips.filter((clip) => !clip.follows && clip.lanes.some((lane) => lanes.has(lane)))
  const edit = editBeside(on, time, isNext)
  if (edit === undefined) return refuse("There is no edit on this side of the playhead to trim to.")
  const range = isNext ? { start: time, end: edit } : { start: edit, end: time }
  return { ...(isRipple ? planExtract : planLift)(ctx, range, lanes), edit }
}

/**
 * The lanes of the selected clips that the time is in, else the targeted lanes of all that it is in. Music and captions
 * lie under many cuts and are none of the cut that is meant: while there are pictures to trim, one of them has to be there.
 * On a cut, the clip on that side of it counts too.
 */
function lanesUnder(ctx: Ctx, time: number, selected: readonly Timed[], isNext: boolean): Set<string> {
  const isFree = ({ locked, follows }: Timed) => !locked && !follows
  const isUnder = (clip: Timed) => clip.start < time - NEAR && clip.end > time + NEAR
  const isAtCut = (clip: Timed) => near(isNext ? clip.start : clip.end, time)
  const picked = selected.filter((clip) => isFree(clip) && isUnder(clip))
  if (picked.length > 0) return lanesOf(picked)
  const targeted = (clips: readonly Timed[]) => [...lanesOf(clips)].filter((lane) => isTarget(ctx, lane))
  if (targeted(ctx.clips.filter((clip) => isFree(clip) && isUnder(clip))).length === 0) return new Set()
  const here = targeted(ctx.clips.filter((clip) => isFree(clip) && (isUnder(clip) || isAtCut(clip))))
  const hasPictures = targeted(ctx.clips).some(isForPictures)
  if (hasPictures && !here.some(isForPictures)) return new Set()
  return new Set(here.filter((lane) => !isForCaptions(lane)))
}

const isForPictures = (lane: string) => lane.startsWith("V")

function editBeside(clips: readonly Timed[], time: number, isNext: boolean): number | undefined {
  let found: number | undefined
  for (const { start, end } of clips) {
    for (const edge of [start, end]) {
      const isBeside = isNext ? edge > time + NEAR : edge < time - NEAR
      if (isBeside && (found === undefined || isNext === edge < found)) found = edge
    }
  }
  return found
}

/** Brings the next edit of each targeted lane to the playhead, or the one before it. */
export function planExtendEdit(ctx: Ctx, time: number, isNext: boolean): CutPlan {
  const free = ctx.clips.filter((clip) => !clip.locked && !clip.follows)
  const lanes = [...lanesOf(free)].filter((lane) => isTarget(ctx, lane))
  if (lanes.length === 0) return refuse(ctx.clips.some(({ locked }) => locked) ? LOCK_HINT : NO_EDIT)
  const plans: Plan[] = []
  const done = new Map<Timed | undefined, Set<Timed | undefined>>()
  for (const lane of lanes) {
    if (isForCaptions(lane)) continue
    const clips = ctx.clips.filter((clip) => !clip.follows && clip.lanes.includes(lane))
    const edit = editBeside(clips, time, isNext)
    if (edit === undefined) continue
    const ending = clips.find(({ end }) => near(end, edit))
    const starting = clips.find(({ start }) => near(start, edit))
    // The other side of a linked pair.
    const partners = done.get(ending) ?? new Set()
    if (partners.has(starting)) continue
    done.set(ending, partners.add(starting))
    const plan = planToTime(ctx, ending, starting, time - edit)
    if (plan.error) return refuse(plan.error)
    plans.push(plan)
  }
  const plan = joined(plans)
  return plan.edits.length > 0 ? plan : refuse(NO_EDIT)
}

const NO_EDIT = "There is no edit on this side of the playhead to extend."

function planToTime(ctx: Ctx, ending: Timed | undefined, starting: Timed | undefined, by: number): Plan {
  if (ending && starting) return planRoll(ctx, ending, starting, by)
  return ending ? planTrim(ctx, ending, "out", by) : planTrim(ctx, starting!, "in", by)
}
