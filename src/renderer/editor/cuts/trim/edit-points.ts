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

function planPoint(ctx: Ctx, clip: Timed, edge: Edge, kind: PointKind, delta: number): Plan {
  if (kind === "ripple") return planRipple(ctx, clip, edge, delta)
  const other = kind === "roll" ? acrossCut(ctx.clips, clip, edge) : undefined
  if (!other) return planTrim(ctx, clip, edge, delta)
  return edge === "out" ? planRoll(ctx, clip, other, delta) : planRoll(ctx, other, clip, delta)
}

type By = { delta: number } | { to: number }

/**
 * Moves all points by some seconds, or to a time. Those that end or start clips at one time on several lanes are planned
 * on the same scene: they are one cut to whoever picked them. The others are planned on what those before them leave.
 */
export function planPoints(ctx: Ctx, points: readonly EditPoint[], by: By): CutPlan {
  const plans: Plan[] = []
  let scene = ctx
  for (const cut of cutsOf(ctx, points)) {
    const planned = planCut(scene, cut, by)
    const refused = planned.find(({ error }) => error !== undefined)
    if (refused) return refuse(refused.error!)
    scene = afterPlans(scene, planned)
    plans.push(...planned)
  }
  return joined(plans)
}

/** What ripples on several lanes moves everything behind it, so it goes only as far as all of it can. */
function planCut(scene: Ctx, points: readonly EditPoint[], by: By): Plan[] {
  const picked = points.flatMap(({ source, ...point }) => {
    const clip = clipAt(scene, source)
    return clip ? { ...point, clip } : []
  })
  const plan = (rippled?: number) =>
    picked.map(({ clip, edge, kind }) => {
      const delta = "to" in by ? by.to - edgeTime(clip, edge) : by.delta
      return planPoint(scene, clip, edge, kind, kind === "ripple" ? (rippled ?? delta) : delta)
    })
  const planned = plan()
  const ripples = planned.filter((_, i) => picked[i]!.kind === "ripple").map(({ delta }) => delta)
  const least = ripples.toSorted((a, b) => Math.abs(a) - Math.abs(b))[0]
  return ripples.every((delta) => delta === least) ? planned : plan(least)
}

const clipAt = ({ clips }: Ctx, source: Address) => clips.find((clip) => clip.source === source)

/** The points in the order of time, those of one cut together. */
function cutsOf(ctx: Ctx, points: readonly EditPoint[]): EditPoint[][] {
  const timed = points.flatMap((point) => {
    const clip = clipAt(ctx, point.source)
    return clip ? { point, clip, time: edgeTime(clip, point.edge) } : []
  })
  timed.sort((a, b) => (near(a.time, b.time) ? 0 : a.time - b.time))
  const cuts: (typeof timed)[] = []
  for (const next of timed) {
    const isSameCut = ({ point, clip, time }: typeof next) =>
      near(time, next.time) && point.edge === next.point.edge && !sharesLane(clip, next.clip)
    const last = cuts.at(-1)
    if (last?.every(isSameCut)) last.push(next)
    else cuts.push([next])
  }
  return cuts.map((cut) => cut.map(({ point }) => point))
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
  // Nobody aims at less than a pixel: from afar a press means the whole clip.
  if (zone * pxPerSecond < 1) return undefined
  if (time <= start + zone) return "in"
  return time >= end - zone ? "out" : undefined
}
