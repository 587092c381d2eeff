// Trims of one clip's edges: alone, with everything behind it, or together with the clip across the cut.

import { neighbours } from "../clips/neighbours"
import { type Ctx, type Edge, headRoom, lengthOf, limited, near, type Timed, tailRoom } from "../clips/timed"
import { Draft } from "../plan/draft"
import { blocked, type Cut, nothing, type Plan, refuse } from "../plan/plan"
import { heldNote, reachOf, rippleFrom } from "../plan/ripple"
import { closeCaptions, openCaptions } from "../plan/ripple-captions"

/** The edge goes as far as the media, the clip beside it and a frame that is left of the clip let it. */
export function planTrim(ctx: Ctx, clip: Timed, edge: Edge, delta: number): Plan {
  const hint = blocked(clip)
  if (hint) return refuse(hint)
  const { prevEnd, nextStart } = neighbours(ctx.clips, clip)
  const shorter = lengthOf(clip) - 1 / ctx.fps
  const by =
    edge === "in"
      ? limited(delta, Math.max(prevEnd - clip.start, -headRoom(clip)), shorter, ctx.fps)
      : limited(delta, -shorter, Math.min(nextStart - clip.end, tailRoom(clip)), ctx.fps)
  if (by === 0) return nothing()
  const draft = new Draft(ctx.fps)
  if (edge === "in") draft.head(clip, clip.start + by)
  else draft.tail(clip, clip.end + by)
  return draft.plan(by)
}

/** What begins together with a clip stays when the clip's head ripples. */
const AFTER_CUT = 0.002

/** The clip keeps its start, and everything behind the edge moves with it. */
export function planRipple(ctx: Ctx, clip: Timed, edge: Edge, delta: number): Plan {
  const hint = blocked(clip)
  if (hint) return refuse(hint)
  const { start, end } = clip
  const shorter = lengthOf(clip) - 1 / ctx.fps
  const by =
    edge === "in"
      ? limited(delta, -headRoom(clip), shorter, ctx.fps)
      : limited(delta, -shorter, tailRoom(clip), ctx.fps)
  if (by === 0) return nothing()
  const draft = new Draft(ctx.fps)
  if (edge === "in") draft.at(clip, start + by, start)
  else draft.tail(clip, end + by)

  const ripple =
    edge === "in"
      ? { from: start + AFTER_CUT, by: -by, closed: { start, end: start + by } }
      : { from: end, by, closed: { start: end + by, end } }
  const cuts: Cut[] = []
  const reach = reachOf([clip], ctx)
  if (ripple.by < 0) closeCaptions(draft, cuts, ctx, [ripple.closed], reach)
  else openCaptions(draft, cuts, ctx, edge === "in" ? start : end, ripple.by, reach)
  const refusal = rippleFrom(draft, ctx, ripple, reach)
  return refusal ? refuse(refusal) : draft.plan(by, { cuts, note: heldNote(reach) })
}

/** Moves the cut between two clips that touch. The rest of the scene stays. */
export function planRoll({ fps }: Pick<Ctx, "fps">, left: Timed, right: Timed, delta: number): Plan {
  const hint = blocked(left, right)
  if (hint) return refuse(hint)
  if (!near(left.end, right.start)) {
    return refuse("A roll needs two clips that touch. Use the Ripple Edit tool on a clip with a gap beside it.")
  }
  const least = Math.max(1 / fps - lengthOf(left), -headRoom(right))
  const most = Math.min(lengthOf(right) - 1 / fps, tailRoom(left))
  const by = limited(delta, least, most, fps)
  if (by === 0) return nothing()
  const draft = new Draft(fps)
  draft.tail(left, left.end + by)
  draft.head(right, right.start + by)
  return draft.plan(by)
}
