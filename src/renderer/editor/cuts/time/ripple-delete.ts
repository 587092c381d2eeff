// Deleting clips with the time that they cover.

import { type Ctx, lengthOf, type Range, type Timed } from "../clips/timed"
import { Draft } from "../plan/draft"
import { type Cut, type CutPlan, LOCK_HINT, LOOP_HINT, refuse } from "../plan/plan"
import { closeSpans, heldNote, isOn, looseNote, type Reach, reachOf } from "../plan/ripple"
import { closeCaptions } from "../plan/ripple-captions"
import { merged, without } from "./spans"

/**
 * The first removal happens in a draft, so a refusal further down leaves nothing half done: the
 * draft is dropped with it.
 */
export function planRippleDelete(ctx: Ctx, chosen: readonly Timed[]): CutPlan {
  // Locked clips fall out of a mixed choice without a word. The lock hint comes only when no other
  // clip is left.
  const clips = chosen.filter(({ locked }) => !locked)
  if (clips.length === 0) return refuse(LOCK_HINT)
  if (clips.some(({ fixed }) => fixed)) return refuse(LOOP_HINT)
  const reach = reachOf(clips, ctx)
  const spans = closingSpans(ctx, clips, reach)
  if (spans.length === 0) {
    return refuse(
      "Nothing can close: other clips on these tracks cover the same time. Use Delete to leave the time as it is.",
    )
  }
  const draft = new Draft(ctx)
  for (const clip of clips) draft.remove(clip)
  const cuts: Cut[] = []
  closeCaptions(draft, cuts, ctx, spans, reach)
  const refusal = closeSpans(draft, ctx, spans, reach)
  if (refusal) return refuse(refusal)
  // `spans[0]` exists here because an empty list was refused above.
  const notes = [heldNote(reach), looseNote(ctx, reach, spans[0]!.end)].filter((note) => note !== undefined)
  return { ...draft.plan(total(spans), { note: notes.join(" ") || undefined }), cuts }
}

/** The time that the clips cover, less what stays on their lanes. */
function closingSpans(ctx: Ctx, clips: readonly Timed[], { own, done }: Reach): Range[] {
  const staying = ctx.clips.filter((clip) => !clip.locked && !done.has(clip) && isOn(clip, own))
  // A chosen clip at 0 to 4 with an unlocked one staying at 1 to 2 on its lane leaves 0 to 1 and 2
  // to 4, so 3 seconds close. `without` walks both lists once, so both must be merged.
  return without(merged(clips), merged(staying))
}

export const total = (spans: readonly Range[]) => spans.reduce((sum, span) => sum + lengthOf(span), 0)
