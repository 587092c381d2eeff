// A range taken out of lanes, with its time or without, and time opened for something new.

import { snapToFrame } from "../../../../shared/time"
import { type Ctx, lengthOf, meets, NEAR, near, type Range, type Timed } from "../clips/timed"
import { Draft } from "../plan/draft"
import { type Cut, type CutPlan, LOOP_HINT, refuse } from "../plan/plan"
import { clearClip, cutClipOf, isOn, type Reach, rippleFrom } from "../plan/ripple"

/** Leaves a gap. */
export function planLift(ctx: Ctx, range: Range, lanes: ReadonlySet<string>): CutPlan {
  return planRange(ctx, range, lanes, 0)
}

/** Closes the range, also on the lanes that are in sync. */
export function planExtract(ctx: Ctx, range: Range, lanes: ReadonlySet<string>): CutPlan {
  return planRange(ctx, range, lanes, lengthOf(range))
}

function planRange(ctx: Ctx, range: Range, lanes: ReadonlySet<string>, closing: number): CutPlan {
  const draft = new Draft(ctx)
  const cuts: Cut[] = []
  const reach: Reach = { own: lanes, done: new Set(), held: new Set() }
  for (const clip of ctx.clips) {
    if (clip.locked || clip.follows || !meets(clip, range)) continue
    if (!isOn(clip, lanes) && !(closing > 0 && clip.lanes.some((lane) => ctx.synced(lane)))) continue
    const hint = clip.fixed ? LOOP_HINT : groupHint(clip, range)
    if (hint) return refuse(hint)
    const parts = closing > 0 ? [] : partsAround(ctx, clip, range)
    if (parts.length === 0) clearClip(draft, cuts, clip, range, closing)
    else if (!parts.some((part) => reach.done.has(part))) {
      cuts.push({ clip, at: range.end, to: range.end, headEnd: range.start })
    }
    reach.done.add(clip)
  }
  if (reach.done.size === 0) return refuse("Nothing to remove: no clip on an unlocked track is in this range.")
  const refusal = closing > 0 ? rippleFrom(draft, ctx, { from: range.end, by: -closing }, reach) : undefined
  return refusal ? refuse(refusal) : { ...draft.plan(closing), cuts }
}

/** All parts of a cut clip that goes on behind the range: they play back to back, and would close it. */
function partsAround({ clips }: Ctx, clip: Timed, range: Range): Timed[] {
  const cut = cutClipOf(clip)
  const parts = cut === undefined ? [] : clips.filter((other) => cutClipOf(other) === cut)
  const isAround =
    parts.some(({ start }) => start < range.start - NEAR) && parts.some(({ end }) => end > range.end + NEAR)
  return isAround ? parts : []
}

/** Opens time on the lanes, and on those in sync, so that something new has room. */
export function planInsertTime(ctx: Ctx, time: number, seconds: number, lanes: ReadonlySet<string>): CutPlan {
  const length = snapToFrame(seconds, ctx.fps)
  const cuts: Cut[] = []
  const reach: Reach = { own: lanes, done: new Set(), held: new Set() }
  for (const clip of ctx.clips) {
    if (clip.locked || clip.follows) continue
    if (!isOn(clip, lanes) && !clip.lanes.some((lane) => ctx.synced(lane))) continue
    const isCrossing = clip.start < time - NEAR && clip.end > time + NEAR
    // A cut clip plays its parts back to back, so it becomes two clips where time opens between them.
    if (!isCrossing && !(clip.joins?.in && near(clip.start, time))) continue
    const hint = clip.fixed ? LOOP_HINT : groupHint(clip, { start: time, end: time })
    if (hint) return refuse(hint)
    cuts.push({ clip, at: time, to: time + length })
    reach.done.add(clip)
  }
  const draft = new Draft(ctx)
  const refusal = rippleFrom(draft, ctx, { from: time, by: length }, reach)
  return refusal ? refuse(refusal) : { ...draft.plan(length, { cuts }), cuts }
}

/** What a group can't start with is not cut in its middle either. */
function groupHint({ tag, inner, start, end }: Timed, range: Range): string | undefined {
  const keepsTail = end > range.end + NEAR && start < range.end - NEAR
  if (tag !== "group" || !keepsTail || inner?.()) return undefined
  return "A group with a cut clip or a loop in it cannot be cut. Ungroup it first."
}
