// Cuts clips in two where the playhead or the razor is. Nothing moves.

import { type Ctx, isTarget, type Timed } from "../clips/timed"
import { type Cut, LOCK_HINT, LOOP_HINT, type Plan } from "../plan/plan"

/** The clips that a cut at a time goes through: the selected ones, else all that are seen on targeted lanes. */
export function clipsToCut(ctx: Ctx, time: number, selected: readonly Timed[]): Timed[] {
  const isSeen = (clip: Timed) => !clip.hidden && isUnder(clip, time, ctx)
  const picked = selected.filter(isSeen)
  if (picked.length > 0) return picked
  return ctx.clips.filter((clip) => isSeen(clip) && clip.lanes.some((lane) => isTarget(ctx, lane)))
}

/** What can't be cut stays whole, and `hint` says why. */
export function planAddEdit(ctx: Ctx, time: number, clips: readonly Timed[]): Plan & { cuts: Cut[]; hint?: string } {
  const under = clips.filter((clip) => isUnder(clip, time, ctx))
  const free = under.filter(({ locked, fixed }) => !locked && !fixed)
  const loop = under.some(({ locked, fixed }) => fixed && !locked) ? LOOP_HINT : undefined
  const hint = under.some(({ locked }) => locked) ? LOCK_HINT : loop
  return { edits: [], delta: 0, cuts: free.map((clip) => ({ clip, at: time, to: time })), hint }
}

/** Both halves get a frame at least. Captions that follow a clip are cut with it, and a group has no middle to start in. */
function isUnder({ start, end, tag, follows }: Timed, time: number, { fps }: Ctx): boolean {
  const least = 0.5 / fps
  return start < time - least && end > time + least && !follows && tag !== "group" && tag !== "sequence"
}
