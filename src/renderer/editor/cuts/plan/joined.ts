// Several plans that become one step.

import type { Address, SetEdit } from "../../../../shared/source/edits"
import { type Ctx, NEAR, sourceAt, speedOf, type Timed } from "../clips/timed"
import type { Cut, CutPlan, Plan, TimeEdit } from "./plan"

/** All of their changes, each element's in one edit: what a later plan says of it holds. */
export function joined(plans: readonly Plan[]): CutPlan {
  // Holds copies of the props, so merging a later plan leaves the earlier plan's own edits as they
  // were.
  const sets = new Map<Address, SetEdit>()
  const others = new Map<string, TimeEdit>()
  const cuts = new Map<string, Cut>()
  for (const plan of plans) {
    for (const edit of plan.edits) {
      const known = edit.kind === "set" && sets.get(edit.source)
      // Merges prop by prop: `{ start: 2, end: 4 }` and then `{ start: 3 }` give start 3, end 4.
      if (known) Object.assign(known.props!, edit.props)
      else if (edit.kind === "set") sets.set(edit.source, { ...edit, props: { ...edit.props } })
      else others.set(`${edit.kind} ${edit.source}`, edit)
    }
    for (const cut of plan.cuts ?? []) cuts.set(`${cut.clip.key} ${cut.at}`, cut)
  }
  // A removal wins over changes to the same element, whichever plan came first.
  const kept = [...sets.values()].filter(({ source }) => !others.has(`remove ${source}`))
  return { edits: [...kept, ...others.values()], delta: 0, cuts: [...cuts.values()] }
}

/** The scene as these plans leave it, for the next one to start from. */
export function afterPlans(ctx: Ctx, plans: readonly Plan[]): Ctx {
  if (plans.length === 0) return ctx
  const after = new Map(plans.flatMap((plan) => [...(plan.after ?? [])]))
  const cuts = new Map(plans.flatMap((plan) => plan.cuts ?? []).map((cut) => [cut.clip, cut]))
  const clips = ctx.clips.flatMap((clip) => {
    // Cuts name the clip as written, so both halves of an earlier cut are found by it.
    const cut = cuts.get(clip.written?.clip ?? clip)
    if (cut) return divided(clip, cut)
    // Tested with `has`, because a present but undefined entry means that the clip is gone.
    if (!after.has(clip)) return clip
    const changes = after.get(clip)
    return changes ? changed(clip, changes) : []
  })
  return { ...ctx, clips }
}

function changed(clip: Timed, changes: Partial<Timed>): Timed {
  const next = { ...clip, ...changes }
  const written = clip.written?.clip ?? clip
  // The time at which the written clip plays the new first moment. Moved from 2 to 1 with the same
  // media, a clip gets `earlier` 1.
  const from = written.start + (next.sourceIn - written.sourceIn) / speedOf(written)
  return { ...next, written: { clip: written, earlier: from - next.start } }
}

function divided(clip: Timed, { clip: whole, at, to, headEnd = at }: Cut): Timed[] {
  const earlier = clip.written?.earlier ?? 0
  // Brings the cut from written time to where this piece now lies. After 4 to 6 closes in a clip
  // of 0 to 10, the rest lies at 4 to 8 with `earlier` 2, so a cut at 7 falls at 5.
  const from = at - earlier
  const head = { ...clip, end: headEnd - earlier }
  // A cut that falls outside this piece belongs to another one.
  if (head.end >= clip.end || from <= clip.start) return [clip]
  const rest: Timed = {
    ...clip,
    source: undefined,
    start: to,
    end: clip.end + to - from,
    sourceIn: sourceAt(clip, from),
    written: { clip: whole, earlier: at - to },
  }
  // Drops a half that has practically no length.
  return [head, rest].filter(({ start, end }) => end > start + NEAR)
}
