// Trims of one clip's edges: alone, with everything behind it, or together with the clip across the cut.

import { neighbours, sharesLane } from "../clips/neighbours"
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
  const draft = new Draft(ctx)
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
  // A synced clip can't keep its start, so nothing behind it has to move.
  if (edge === "in" && clip.placed) return planTrim(ctx, clip, edge, delta)
  const { start, end } = clip
  const shorter = lengthOf(clip) - 1 / ctx.fps
  const by =
    edge === "in"
      ? limited(delta, -headRoom(clip), shorter, ctx.fps)
      : limited(delta, -shorter, tailRoom(clip), ctx.fps)
  if (by === 0) return nothing()
  const draft = new Draft(ctx)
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

/**
 * Moves the cut between two clips that touch, and with it what meets there on their other lanes: the sound of one beside a
 * film would else open a gap in the picture. The rest of the scene stays.
 */
export function planRoll(ctx: Pick<Ctx, "clips" | "fps">, left: Timed, right: Timed, delta: number): Plan {
  const { clips, fps } = ctx
  const refusal = blocked(left, right)
  if (refusal) return refuse(refusal)
  if (!near(left.end, right.start)) {
    return refuse("A roll needs two clips that touch. Use the Ripple Edit tool on a clip with a gap beside it.")
  }
  const movable = clips.filter(({ follows }) => !follows)
  const starting = movable.filter((clip) => near(clip.start, left.end) && sharesLane(clip, left))
  const ending = movable.filter((clip) => near(clip.end, left.end) && starting.some((next) => sharesLane(clip, next)))
  const hint = blocked(...ending, ...starting)
  if (hint) return refuse(hint)
  const least = Math.max(...ending.map((clip) => 1 / fps - lengthOf(clip)), ...starting.map((clip) => -headRoom(clip)))
  const most = Math.min(...starting.map((clip) => lengthOf(clip) - 1 / fps), ...ending.map(tailRoom))
  const by = limited(delta, least, most, fps)
  if (by === 0) return nothing()
  const draft = new Draft(ctx)
  for (const clip of ending) draft.tail(clip, clip.end + by)
  for (const clip of starting) draft.head(clip, clip.start + by)
  return draft.plan(by)
}
