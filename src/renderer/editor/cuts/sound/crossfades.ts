// One crossfade for each cut between sounds that is picked, and a fade for each end that touches no other.

import { acrossCut } from "../clips/neighbours"
import { type Ctx, type Edge, isHeard, speedOf, type Timed } from "../clips/timed"
import { PART_HINT, type Plan, refuse } from "../plan/plan"
import { cutNearest } from "../trim/edit-points"
import { type Fade, type FadeOf, type FadePhase, planFade } from "./fades"

export interface ClipEnd {
  clip: Timed
  edge: Edge
}

/** The ends of the selected sounds, else those at the cut that is nearest to the playhead. */
export function endsToFade(ctx: Ctx, selected: readonly Timed[], playhead: number): ClipEnd[] {
  const picked = selected.filter(isHeard)
  if (picked.length > 0) return picked.flatMap((clip) => [{ clip, edge: "in" }, { clip, edge: "out" }]) // biome-ignore format: short
  const clips = ctx.clips.filter(isHeard)
  return cutNearest({ ...ctx, clips }, playhead).flatMap(({ source, edge }) => {
    const clip = clips.find((each) => each.source === source)
    return clip ? { clip, edge } : []
  })
}

/** The seconds that a crossfade lasts, half of them on each side of the cut. */
const CROSSFADE_S = 1

/** The sound of one clip fades out to the cut, and that of the next one in from it. */
export function planCrossfades(ctx: Ctx, ends: readonly ClipEnd[], fadeOf: FadeOf): Plan {
  const clips = ctx.clips.filter(isHeard)
  const heard = ends.filter(({ clip }) => isHeard(clip))
  const free = heard.filter(({ clip, edge }) => !clip.joins?.[edge])
  if (heard.length > 0 && free.length === 0) return refuse(PART_HINT)
  /** By clip and end: the fades of one clip leave each other room. */
  const planned = new Map<string, Fade>()
  const nameOf = (clip: Timed, phase: FadePhase) => `${phase} ${clip.key}`
  const plans: Plan[] = []
  for (const { clip, edge } of free) {
    const other = acrossCut(clips, clip, edge)
    const sides: ClipEnd[] = other ? [{ clip, edge }, { clip: other, edge: edge === "out" ? "in" : "out" }] : [{ clip, edge }] // biome-ignore format: short
    // The clip that ends at the cut comes first.
    for (const side of sides.sort((a, b) => b.edge.localeCompare(a.edge))) {
      const name = nameOf(side.clip, side.edge)
      if (planned.has(name)) continue
      const seconds = other ? CROSSFADE_S / 2 : CROSSFADE_S
      const plan = planFade(
        side.clip,
        side.edge,
        seconds,
        ctx.fps,
        (of, phase) => planned.get(nameOf(of, phase)) ?? fadeOf(of, phase),
      )
      if (plan.error) return refuse(plan.error)
      planned.set(name, { duration: plan.delta * speedOf(side.clip) })
      plans.push(plan)
    }
  }
  return { edits: plans.flatMap(({ edits }) => edits), delta: plans.reduce((sum, { delta }) => sum + delta, 0) }
}
