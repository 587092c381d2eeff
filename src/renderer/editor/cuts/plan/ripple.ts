// When time closes or opens, what follows moves along: on the lanes of the edit, and on those that are locked in sync
// with them. A lane that can't move stays as a whole, and the plan says so.

import { partAddress } from "../../../../shared/source/address"
import { byName } from "../../ui/lists/by-name"
import { type Ctx, lengthOf, meets, NEAR, type Range, type Timed, writtenAt } from "../clips/timed"
import { merged } from "../time/spans"
import type { Draft } from "./draft"
import { type Cut, LOOP_HINT } from "./plan"

/** What a ripple is about. */
export interface Reach {
  /** The lanes of the clips that the edit changes. */
  own: ReadonlySet<string>
  /** Clips that the edit has dealt with. */
  done: Set<Timed>
  /** The lanes that stay where they are. */
  held: Set<string>
}

export function reachOf(clips: readonly Timed[], ctx: Ctx): Reach {
  const cuts = new Set(clips.flatMap((clip) => cutClipOf(clip) ?? []))
  // The other parts of a cut clip close up by themselves, on whichever lane they lie.
  const parts = cuts.size > 0 ? ctx.clips.filter((clip) => cuts.has(cutClipOf(clip) ?? "")) : []
  return { own: new Set([...clips, ...parts].flatMap(({ lanes }) => lanes)), done: new Set(clips), held: new Set() }
}

/** The address of the cut clip that the clip is a part of. */
export const cutClipOf = ({ joins, source }: Timed) => (joins && source ? partAddress(source)?.clip : undefined)

export const isOn = ({ lanes }: Timed, on: ReadonlySet<string>) => lanes.some((lane) => on.has(lane))

export const isSynced = ({ lanes }: Timed, { synced }: Ctx) => lanes.some((lane) => synced(lane))

/** What moves, and by how much. Below 0 that closes time: `closed`, or else what lies before `from`. */
interface Ripple {
  from: number
  by: number
  closed?: Range
}

/** Moves everything from a time on. Gives the reason why it can't be. */
export function rippleFrom(draft: Draft, ctx: Ctx, { from, by, closed }: Ripple, reach: Reach): string | undefined {
  const spans = by < 0 ? [closed ?? { start: from + by, end: from }] : []
  // A cut clip plays its parts back to back: it stays when only some of them would move away.
  const wouldOpen = (clip: Timed) =>
    by > 0 && clip.joins?.out === true && clip.start < from - NEAR && clip.end >= from - NEAR
  hold(ctx, reach, (clip) => crossesAny(clip, spans) || wouldOpen(clip))
  return moveAll(draft, ctx, reach, (clip) => (clip.start >= from - NEAR ? by : 0))
}

/** Closes several stretches of time at once. They are in order and don't overlap. */
export function closeSpans(draft: Draft, ctx: Ctx, spans: readonly Range[], reach: Reach): string | undefined {
  hold(ctx, reach, (clip) => crossesAny(clip, spans))
  const closedBefore = [0]
  for (const span of spans) closedBefore.push(closedBefore.at(-1)! + lengthOf(span))
  return moveAll(draft, ctx, reach, ({ start }) => -closedBefore[endedBy(spans, start)]!)
}

function moveAll(draft: Draft, ctx: Ctx, reach: Reach, by: (clip: Timed) => number): string | undefined {
  const moves = new Map<Timed, number>()
  for (const clip of ctx.clips) {
    if (clip.locked || clip.follows || reach.done.has(clip) || !isMoving(clip, ctx, reach)) continue
    const seconds = by(clip)
    if (seconds === 0) continue
    if (clip.fixed) return loopAhead(clip, reach)
    moves.set(clip, seconds)
  }
  for (const clip of partsLeftBehind(ctx, moves, reach)) moves.delete(clip)
  const lane = laneInTheWay(ctx, moves, reach)
  if (lane) {
    return `${lane} has a clip that stays there, and others on it would slide over it. Use an edit that leaves the time as it is.`
  }
  draft.shift(moves, ctx.clips)
  return undefined
}

/**
 * A clip with sound takes its picture along, also onto a lane that stays. Gives the lane on which it would come to lie on
 * another clip.
 */
function laneInTheWay({ clips }: Ctx, moves: ReadonlyMap<Timed, number>, { own, done }: Reach): string | undefined {
  const carried = new Set([...moves.keys()].flatMap(({ lanes }) => (lanes.length > 1 ? lanes : [])))
  for (const lane of carried) {
    if (own.has(lane)) continue
    const on = clips.filter((clip) => clip.lanes.includes(lane) && !done.has(clip))
    const staying = merged(on.filter((clip) => !moves.has(clip)))
    const isMet = (range: Range) => {
      const next = staying[endedBy(staying, range.start)]
      return next !== undefined && meets(range, next)
    }
    const isCovered = on.some((clip) => {
      const by = moves.get(clip)
      return by !== undefined && !isMet(clip) && isMet({ start: clip.start + by, end: clip.end + by })
    })
    if (isCovered) return lane
  }
  return undefined
}

/** The loop may be far away from the edit, on a track that only goes along. */
function loopAhead(clip: Timed, { own }: Reach): string {
  if (isOn(clip, own)) return LOOP_HINT
  return `${LOOP_HINT} It is on ${clip.lanes.join(" and ")}: without that track's sync lock it stays where it is.`
}

/** A cut clip that the edit itself doesn't change moves as a whole or not at all. */
function partsLeftBehind({ clips }: Ctx, moves: ReadonlyMap<Timed, number>, { done }: Reach): Timed[] {
  const parts = clips.flatMap((clip) => {
    const cut = cutClipOf(clip)
    return cut === undefined ? [] : { clip, cut }
  })
  const changed = new Set(parts.flatMap(({ clip, cut }) => (done.has(clip) ? cut : [])))
  const staying = new Set(parts.flatMap(({ clip, cut }) => (moves.has(clip) || changed.has(cut) ? [] : cut)))
  return parts.flatMap(({ clip, cut }) => (staying.has(cut) ? clip : []))
}

function isMoving({ lanes }: Timed, { synced }: Ctx, { own, held }: Reach): boolean {
  return lanes.some((lane) => own.has(lane) || (synced(lane) && !held.has(lane)))
}

/** Finds the lanes in sync that have to stay for a clip on them. What they share clips with is held too. */
function hold(ctx: Ctx, { own, done, held }: Reach, isInTheWay: (clip: Timed) => boolean): void {
  const links = new Map<string, readonly string[]>()
  for (const clip of ctx.clips) {
    if (isOn(clip, own)) continue
    if (clip.lanes.length > 1) links.set(clip.lanes.join(), clip.lanes)
    if (clip.locked || clip.follows || done.has(clip)) continue
    if (isSynced(clip, ctx) && isInTheWay(clip)) for (const lane of clip.lanes) held.add(lane)
  }
  for (let count = -1; count !== held.size; ) {
    count = held.size
    for (const lanes of links.values())
      if (lanes.some((lane) => held.has(lane))) for (const lane of lanes) held.add(lane)
  }
}

function crossesAny(clip: Timed, spans: readonly Range[]): boolean {
  const next = spans[endedBy(spans, clip.start)]
  return next !== undefined && meets(clip, next)
}

/** How many of the spans have ended by that time. */
function endedBy(spans: readonly Range[], time: number): number {
  let low = 0
  let high = spans.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (spans[middle]!.end <= time + NEAR) low = middle + 1
    else high = middle
  }
  return low
}

/** Names the lanes that a ripple left where they were. */
export function heldNote({ held }: Reach): string | undefined {
  if (held.size === 0) return undefined
  return `${listed(held)} stayed put: ${held.size === 1 ? "a clip on it spans" : "clips on them span"} the edit.`
}

/** Names the lanes with clips behind that time which follow no ripple: they are locked, or their sync lock is off. */
export function looseNote(ctx: Ctx, { own, done, held }: Reach, from: number): string | undefined {
  const behind = ctx.clips.filter((clip) => !done.has(clip) && !isOn(clip, own) && !isSynced(clip, ctx))
  const loose = new Set(behind.flatMap(({ start, lanes }) => (start >= from - NEAR ? lanes : [])))
  for (const lane of held) loose.delete(lane)
  if (loose.size === 0) return undefined
  return `${listed(loose)} stayed put: ${loose.size === 1 ? "its sync lock is off, or it is" : "their sync locks are off, or they are"} locked.`
}

function listed(lanes: ReadonlySet<string>): string {
  const ids = [...lanes].sort(byName)
  const last = ids.pop()!
  return ids.length === 0 ? last : `${ids.join(", ")} and ${last}`
}

/** Takes a range out of one clip, where what follows closes up by `by`. */
export function clearClip(draft: Draft, cuts: Cut[], clip: Timed, range: Range, by: number): void {
  const { clip: written, earlier } = clip.written ?? { clip, earlier: 0 }
  const hasHead = clip.start < range.start - NEAR
  const hasTail = clip.end > range.end + NEAR
  const isCutOff = clip.source === undefined
  if ((hasHead && hasTail) || isCutOff) {
    cuts.push({ clip: written, at: range.end + earlier, to: range.end - by, headEnd: range.start + earlier })
    // Its first half no longer ends where the cut finds it.
    if (clip.written) draft.set(clip.source, { end: writtenAt(clip, range.start) })
  } else if (hasHead) draft.tail(clip, range.start)
  else if (hasTail) draft.at(clip, range.end, range.end - by)
  else draft.remove(clip)
}
