// Cuts clips in two where the playhead or the razor is. Nothing moves.

import { type Ctx, isTarget, type Timed } from "../clips/timed"
import { type Cut, LOCK_HINT, LOOP_HINT, type Plan } from "../plan/plan"

/**
 * The clips that a cut at a time goes through: the selected ones, else all that are seen on targeted lanes. Whoever has
 * selected groups there alone means them, and nothing beside them.
 */
export function clipsToCut(ctx: Ctx, time: number, selected: readonly Timed[]): Timed[] {
  const isSeen = (clip: Timed) => !clip.hidden && isUnder(clip, time, ctx)
  const there = selected.filter((clip) => isSeen(clip) || isWhole(clip, time, ctx))
  if (there.length > 0) return there
  return ctx.clips.filter((clip) => isSeen(clip) && clip.lanes.some((lane) => isTarget(ctx, lane)))
}

/** What can't be cut stays whole, and `hint` says why. */
export function planAddEdit(ctx: Ctx, time: number, clips: readonly Timed[]): Plan & { cuts: Cut[]; hint?: string } {
  const under = clips.filter((clip) => isUnder(clip, time, ctx))
  const free = under.filter(({ locked, fixed }) => !locked && !fixed)
  const loop = under.some(({ locked, fixed }) => fixed && !locked) ? LOOP_HINT : undefined
  const group = under.length === 0 && clips.some((clip) => isWhole(clip, time, ctx)) ? GROUP_HINT : undefined
  const hint = under.some(({ locked }) => locked) ? LOCK_HINT : (loop ?? group)
  return { edits: [], delta: 0, cuts: free.map((clip) => ({ clip, at: time, to: time })), hint }
}

const GROUP_HINT = "A group can't be cut in two. Select the clips in it, or ungroup it first."

/** Both halves get a frame at least. Captions that follow a clip are cut with it. */
function isUnder(clip: Timed, time: number, ctx: Ctx): boolean {
  return isInside(clip, time, ctx) && !clip.follows && clip.tag !== "group" && clip.tag !== "sequence"
}

/** A group has no middle to start in. */
const isWhole = (clip: Timed, time: number, ctx: Ctx) => clip.tag === "group" && isInside(clip, time, ctx)

function isInside({ start, end }: Timed, time: number, { fps }: Ctx): boolean {
  const least = 0.5 / fps
  return start < time - least && end > time + least
}
