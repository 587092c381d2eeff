// Edit points are the cuts that somebody has picked, to trim them all at once from the keyboard.

import type { Address } from "../../../../shared/source/edits"
import { acrossCut, sharesLane } from "../clips/neighbours"
import { type Ctx, type Edge, edgeTime, isTarget, near, type Range, type Timed } from "../clips/timed"
import { afterPlans, joined } from "../plan/joined"
import { type CutPlan, type Plan, refuse } from "../plan/plan"
import { planRipple, planRoll, planTrim } from "./trim"

/** The edge moves alone, with what follows it, or as a cut that trims the clips on both sides. */
export type PointKind = "trim" | "ripple" | "roll"

export interface EditPoint {
  /** The clip whose edge it is. */
  source: Address
  edge: Edge
  kind: PointKind
}

const KINDS: readonly PointKind[] = ["trim", "ripple", "roll"]

export const nextKind = (kind: PointKind): PointKind => KINDS[(KINDS.indexOf(kind) + 1) % KINDS.length]!

export function planPoint(ctx: Ctx, clip: Timed, edge: Edge, kind: PointKind, delta: number): Plan {
  if (kind === "ripple") return planRipple(ctx, clip, edge, delta)
  const other = kind === "roll" ? acrossCut(ctx.clips, clip, edge) : undefined
  if (!other) return planTrim(ctx, clip, edge, delta)
  return edge === "out" ? planRoll(ctx, clip, other, delta) : planRoll(ctx, other, clip, delta)
}

/**
 * Moves all points by some seconds, or to a time. Points at one time on several lanes are planned on the same scene: they
 * are one cut to whoever picked them. Any other point is planned on what those before it leave.
 */
export function planPoints(ctx: Ctx, points: readonly EditPoint[], by: { delta: number } | { to: number }): CutPlan {
  const plans: Plan[] = []
  let scene = ctx
  let together: { clip: Timed; time: number; plan: Plan }[] = []
  for (const { source, edge, kind, time } of inTimeOrder(ctx, points)) {
    const picked = clipAt(scene, source)
    if (!picked) continue
    if (together.some((other) => !near(other.time, time) || sharesLane(other.clip, picked))) {
      const before = together.map(({ plan }) => plan)
      scene = afterPlans(scene, before)
      together = []
    }
    const clip = clipAt(scene, source)
    if (!clip) continue
    const plan = planPoint(scene, clip, edge, kind, "to" in by ? by.to - edgeTime(clip, edge) : by.delta)
    if (plan.error) return refuse(plan.error)
    together.push({ clip, time, plan })
    plans.push(plan)
  }
  return joined(plans)
}

const clipAt = ({ clips }: Ctx, source: Address) => clips.find((clip) => clip.source === source)

function inTimeOrder(ctx: Ctx, points: readonly EditPoint[]): (EditPoint & { time: number })[] {
  const timed = points.flatMap((point) => {
    const clip = clipAt(ctx, point.source)
    return clip ? { ...point, time: edgeTime(clip, point.edge) } : []
  })
  return timed.sort((a, b) => (near(a.time, b.time) ? 0 : a.time - b.time))
}

/** The cut nearest to a time on each targeted lane. */
export function nearestPoints(ctx: Ctx, time: number): EditPoint[] {
  const best = new Map<string, { clip: Timed; edge: Edge; away: number }>()
  for (const clip of ctx.clips) {
    if (clip.locked || clip.follows || clip.source === undefined) continue
    for (const edge of ["in", "out"] as const) {
      const away = Math.abs(edgeTime(clip, edge) - time)
      for (const lane of clip.lanes) {
        const last = best.get(lane)
        // A cut is seen from both of its clips, and belongs to the one that it ends.
        const isCloser =
          !last || away < last.away - SAME || (away <= last.away + SAME && edge === "out" && last.edge === "in")
        if (isCloser) best.set(lane, { clip, edge, away })
      }
    }
  }
  const found = new Map<string, EditPoint>()
  for (const lane of lanesOf(ctx.clips)) {
    const nearest = isTarget(ctx, lane) && !isForCaptions(lane) && best.get(lane)
    if (!nearest) continue
    const { clip, edge } = nearest
    const kind = acrossCut(ctx.clips, clip, edge) ? "roll" : "trim"
    found.set(`${edge} ${clip.source}`, { source: clip.source!, edge, kind })
  }
  return [...found.values()]
}

/**
 * These lanes have no target to switch off, and captions mostly run on far past the cut that is meant: they are only
 * trimmed where somebody picks them.
 */
export const isForCaptions = (lane: string) => lane.startsWith("C")

/** Distances that differ by less are equal. */
const SAME = 1e-6

/** Every lane that has a clip, in the order that they are met. */
export const lanesOf = (clips: readonly Timed[]) => new Set(clips.flatMap(({ lanes }) => lanes))

/** The points of the one cut that is nearest to a time. */
export function cutNearest(ctx: Ctx, time: number): EditPoint[] {
  const points = nearestPoints(ctx, time).flatMap((point) => {
    const clip = clipAt(ctx, point.source)
    return clip ? { point, at: edgeTime(clip, point.edge) } : []
  })
  let cut = points[0]?.at
  if (cut === undefined) return []
  for (const { at } of points) if (Math.abs(at - time) < Math.abs(cut - time) - SAME) cut = at
  const nearest = cut
  return points.flatMap(({ point, at }) => (near(at, nearest) ? point : []))
}

/** The edge of a clip that a press at a time takes hold of. The middle of a short clip is left for its body. */
export function edgeNear({ start, end }: Range, time: number, pxPerSecond: number, zonePx: number): Edge | undefined {
  if (time < start || time > end) return undefined
  const zone = Math.min(zonePx / pxPerSecond, (end - start) / 3)
  if (time <= start + zone) return "in"
  return time >= end - zone ? "out" : undefined
}
