// Captions have to stay with what is said. One element usually holds those of a whole scene, so it is cut where time
// closes or opens: holding its lane would leave its words behind.

import { type Ctx, isHeard, lengthOf, meets, NEAR, near, type Range, type Timed } from "../clips/timed"
import type { Draft } from "./draft"
import { afterPlans } from "./joined"
import type { Cut } from "./plan"
import { clearClip, isOn, isSynced, type Reach } from "./ripple"

/** Captions in sync lose the time that closes, or stay with what is said elsewhere. The spans are in order. */
export function closeCaptions(draft: Draft, cuts: Cut[], ctx: Ctx, spans: readonly Range[], reach: Reach): void {
  let clips = captionsInSync(ctx, reach)
  const isStaying = spans.some((span) => isSaidElsewhere(ctx, span, reach))
  for (const clip of clips) reach.done.add(clip)
  let closed = 0
  for (const span of isStaying ? [] : spans) {
    const by = lengthOf(span)
    const range = { start: span.start - closed, end: span.end - closed }
    const made: Cut[] = []
    for (const clip of clips) {
      if (meets(clip, range)) clearClip(draft, made, clip, range, by)
      else if (clip.start >= range.end - NEAR) draft.shift(new Map([[clip, -by]]), ctx.clips)
    }
    clips = [...afterPlans({ ...ctx, clips }, [draft.plan(0, { cuts: made })]).clips]
    cuts.push(...made)
    closed += by
  }
}

/** Captions in sync go on so many seconds later from that time on. */
export function openCaptions(draft: Draft, cuts: Cut[], ctx: Ctx, at: number, by: number, reach: Reach): void {
  const opened = { start: at, end: at }
  const isWhole = isSaidElsewhere(ctx, opened, reach)
  for (const clip of captionsInSync(ctx, reach)) {
    if (near(clip.start, at)) draft.shift(new Map([[clip, by]]), ctx.clips)
    else if (meets(clip, opened) && !isWhole) clearClip(draft, cuts, clip, opened, -by)
    else continue
    reach.done.add(clip)
  }
}

function captionsInSync(ctx: Ctx, { own, done }: Reach): Timed[] {
  return ctx.clips.filter((clip) => {
    const isFree = !clip.locked && !clip.fixed && !clip.follows && !done.has(clip)
    return clip.tag === "captions" && isFree && !isOn(clip, own) && isSynced(clip, ctx)
  })
}

/** A title can come and go while what is said under it stays where it is. */
function isSaidElsewhere({ clips }: Ctx, range: Range, { own, done }: Reach): boolean {
  const edited = done.size > 0 ? [...done] : clips.filter((clip) => isOn(clip, own) && clip.start >= range.end - NEAR)
  return !edited.some(isHeard) && clips.some((clip) => isHeard(clip) && !isOn(clip, own) && meets(clip, range))
}
