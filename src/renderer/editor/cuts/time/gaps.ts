// Gaps: time that no clip covers, on one lane or on all.

import { type Ctx, lengthOf, NEAR, type Range } from "../clips/timed"
import { Draft } from "../plan/draft"
import { type Cut, type CutPlan, LOCK_HINT, type Plan, refuse } from "../plan/plan"
import { closeSpans, heldNote, type Reach, rippleFrom } from "../plan/ripple"
import { closeCaptions } from "../plan/ripple-captions"
import { total } from "./ripple-delete"
import { merged, without } from "./spans"

/** The gap of a lane at a time. What comes after its last clip is none. */
export function gapAt({ clips }: Ctx, lane: string, time: number): Range | undefined {
  let start = 0
  let end = Infinity
  for (const clip of clips) {
    if (!clip.lanes.includes(lane)) continue
    if (clip.start <= time && clip.end > time) return undefined
    if (clip.end <= time) start = Math.max(start, clip.end)
    else end = Math.min(end, clip.start)
  }
  return end === Infinity ? undefined : { start, end }
}

export function planCloseGap(ctx: Ctx, lane: string, gap: Range, isLocked: boolean): CutPlan {
  if (isLocked) return refuse(LOCK_HINT)
  const draft = new Draft(ctx)
  const cuts: Cut[] = []
  const reach: Reach = { own: new Set([lane]), done: new Set(), held: new Set() }
  closeCaptions(draft, cuts, ctx, [gap], reach)
  const refusal = rippleFrom(draft, ctx, { from: gap.end, by: -lengthOf(gap) }, reach)
  if (refusal) return refuse(refusal)
  return { ...draft.plan(lengthOf(gap), { note: heldNote(reach) }), cuts }
}

/** Every stretch of time before the last clip in which no lane has one. */
function sequenceGaps({ clips }: Ctx): Range[] {
  const covered = merged(clips)
  const last = covered.at(-1)
  return last ? without([{ start: 0, end: last.end }], covered) : []
}

export function planCloseGaps(ctx: Ctx): Plan {
  const gaps = sequenceGaps(ctx)
  const first = gaps[0]
  if (!first) return refuse("There are no gaps to close: every moment has a clip on some track.")
  if (ctx.clips.some(({ locked, start }) => locked && start >= first.end - NEAR)) return refuse(LOCK_HINT)
  const draft = new Draft(ctx)
  const reach: Reach = { own: new Set(ctx.clips.flatMap(({ lanes }) => lanes)), done: new Set(), held: new Set() }
  const refusal = closeSpans(draft, ctx, gaps, reach)
  return refusal ? refuse(refusal) : draft.plan(total(gaps))
}
