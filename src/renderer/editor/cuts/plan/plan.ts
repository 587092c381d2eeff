// What a planner answers: the edits of one undo step, or a sentence that says why there can be none.

import type { InsertEdit, KeepEdit, RemoveEdit, SetEdit } from "../../../../shared/source/edits"
import type { Timed } from "../clips/timed"

export type TimeEdit = SetEdit | RemoveEdit | InsertEdit | KeepEdit

export interface Plan {
  edits: TimeEdit[]
  /** Why nothing can be written. */
  error?: string
  /** How much of the change that was asked for the limits left, in seconds of the scene unless a planner says else. */
  delta: number
  /** Clips that become two. */
  cuts?: Cut[]
  /** What to say once the plan is written. */
  note?: string
  /** What the edits change of clips; nothing for those that go. */
  after?: ReadonlyMap<Timed, Partial<Timed> | undefined>
}

/** A plan that may cut clips in two. */
export type CutPlan = Plan & { cuts: Cut[] }

/**
 * A clip that becomes two: its second half is a copy of the element, so it takes the element's source to write it. A clip
 * that is cut several times has its cuts in order.
 */
export interface Cut {
  clip: Timed
  /** The second half starts with what plays at this time of the scene. */
  at: number
  /** Where it starts: not at `at` when time closes or opens there. */
  to: number
  /** Where the first half ends, when a range between the halves goes. */
  headEnd?: number
}

export const LOCK_HINT = "A locked track keeps its clips. Unlock the track first."
export const SYNC_HINT =
  "syncTo decides where this clip sits, so it cannot slide or change speed. Clear the sync in the Inspector first."
export const LOOP_HINT = "A loop's clips cannot be retimed. Use unroll to turn the loop into plain elements first."
export const PART_HINT = "A part of a cut clip is not an element of its own. Select the clip in Layers to do that."
const FOLLOW_HINT = "These captions have their times from the clip that they follow. Change that clip instead."

export const refuse = (error: string): CutPlan => ({ edits: [], delta: 0, cuts: [], error })

export const nothing = (): Plan => ({ edits: [], delta: 0 })

/** Why these clips can't have other times, if they can't. */
export function blocked(...clips: readonly Timed[]): string | undefined {
  if (clips.some(({ locked }) => locked)) return LOCK_HINT
  if (clips.some(({ fixed }) => fixed)) return LOOP_HINT
  return clips.some(({ follows }) => follows) ? FOLLOW_HINT : undefined
}
