// Clips dragged to other lanes. Lanes follow from what paints over what, so the source changes only where the picture
// has to: then one element moves past another.

import { idOf, keyIn, partAddress, splitAddress } from "../../../shared/source/address"
import type { Address, MoveEdit } from "../../../shared/source/edits"
import { headToTail, overlaps, stackLanes } from "../lanes/derive/stack-lanes"
import type { LaneHints, Side, Stacked } from "../lanes/tracks"

export interface LaneMove {
  /** The clip's key among those of its side. */
  key: string
  /** The number of the lane that it is dragged to. */
  to: number
  /** When the clip plays from now on, if the drag moved it in time too. */
  span?: { start: number; end: number }
}

export interface LanePlan {
  edits: MoveEdit[]
  /** The lane of every clip that the move decides. */
  lanes: Record<string, number>
}

/** `stack` holds the side's clips with what paints lowest first. */
export function planLaneMove(
  side: Side,
  stack: readonly Stacked[],
  moves: readonly LaneMove[],
  scene: Address,
): LanePlan {
  const before = new Map(stack.map(({ key, lane }) => [key, lane]))
  const edits = new Map<string, MoveEdit>()
  let working: Stacked[] = stack.map(({ key, source, start, end, lane }) => ({ key, source, start, end, lane }))
  let byKey = new Map(working.map((clip) => [clip.key, clip]))
  for (const { key, to, span } of leadersFirst(before, moves)) {
    const clip = byKey.get(key)
    if (!clip) continue
    Object.assign(clip, span)
    if (clip.lane === to) continue
    const from = clip.lane
    const met = clipsMet(working, clip)
    const there = [...met.before, ...met.behind].filter(({ lane }) => lane === to)
    const partners = side === "audio" ? [] : partnersOf(clip, there)
    const taken = there.filter((other) => !partners.includes(other))
    const anchor = side === "audio" ? undefined : anchorFor(clip, to, met, partners)
    if (anchor) {
      working = reordered(working, clip, anchor)
      const beside = anchor.isBelow ? { after: anchor.clip.source } : { before: anchor.clip.source }
      edits.set(key, { kind: "move", source: clip.source!, parent: scene, ...beside })
    }
    for (const other of taken) other.lane = from
    clip.lane = to
    // Without a swap everything else can stay where it is.
    if (side === "audio" || [clip, ...taken].every((each) => fits(working, each))) continue
    // Where it shares the lane, who starts later lies over it.
    const next = taken.length === 0 ? partners.filter((other) => headToTail(clip, other)) : []
    const passed = next.reduce((all, other) => reordered(all, other, { clip, isBelow: true }), working)
    if (next.length > 0 && next.every((other) => canPass(other, working)) && isStacked(passed)) {
      working = passed
      for (const { key, source } of next) {
        edits.set(key, { kind: "move", source: source!, parent: scene, after: clip.source })
      }
      continue
    }
    working = restacked(working, clip, taken, partners, from)
    byKey = new Map(working.map((each) => [each.key, each]))
  }
  const moved = new Set(moves.map((move) => move.key))
  const decided = working.filter(({ key, lane }) => moved.has(key) || lane !== before.get(key))
  return { edits: [...edits.values()], lanes: Object.fromEntries(decided.map(({ key, lane }) => [key, lane])) }
}

/** Clips that move together don't land on each other when the one ahead goes first. */
function leadersFirst(lanes: ReadonlyMap<string, number>, moves: readonly LaneMove[]): LaneMove[] {
  const laneOf = ({ key, to }: LaneMove) => lanes.get(key) ?? to
  const first = moves.find((move) => move.to !== laneOf(move))
  const direction = first ? Math.sign(first.to - laneOf(first)) : 0
  return moves.toSorted((a, b) => direction * (laneOf(b) - laneOf(a)))
}

/** The clips that it shares the lane with, head to tail. A lane never shows three clips at one moment. */
function partnersOf(clip: Stacked, there: readonly Stacked[]): Stacked[] {
  const byStart = there.toSorted((a, b) => a.start - b.start)
  if (byStart.some((other, i) => i > 0 && overlaps(byStart[i - 1]!, other))) return []
  return there.filter((other) => headToTail(clip, other) || headToTail(other, clip))
}

/** The clips that play at the same time, by whether they paint before the clip or over it. */
interface Met {
  before: Stacked[]
  behind: Stacked[]
}

function clipsMet(stack: readonly Stacked[], clip: Stacked): Met {
  const met: Met = { before: [], behind: [] }
  let side = met.before
  for (const other of stack) {
    if (other === clip) side = met.behind
    else if (overlaps(other, clip)) side.push(other)
  }
  return met
}

interface Anchor {
  clip: Stacked
  /** The moved clip paints right over it, otherwise right under it. */
  isBelow: boolean
}

/** What the clip has to move past, when the order of pictures isn't yet as its new lane says. */
function anchorFor(clip: Stacked, to: number, met: Met, partners: readonly Stacked[]): Anchor | undefined {
  if (clip.source === undefined) return undefined
  const isBelow = (other: Stacked) => {
    if (other.lane !== to) return other.lane < to
    return partners.includes(other) ? headToTail(other, clip) : to > clip.lane
  }
  if (met.before.every(isBelow) && !met.behind.some(isBelow)) return undefined
  const all = [...met.before, ...met.behind]
  const below = all.findLast(isBelow)
  const anchor = below ?? all[0]!
  return anchor.source === undefined ? undefined : { clip: anchor, isBelow: below !== undefined }
}

/** Whether all clips can lie where they do. */
function isStacked(stack: readonly Stacked[]): boolean {
  const lanes = new Map(stack.map(({ key, lane }) => [key, lane]))
  return stackLanes(stack, (key) => lanes.get(key)).every(({ lane }, i) => lane === stack[i]!.lane)
}

/** What loops and components draw, and the parts of a cut clip, have no place of their own in the source. */
function canPass({ source }: Stacked, stack: readonly Stacked[]): boolean {
  if (source === undefined || stack.filter((each) => each.source === source).length > 1) return false
  return keyIn(idOf(source)) === undefined && !partAddress(source) && splitAddress(source)?.uses === undefined
}

function reordered(stack: readonly Stacked[], clip: Stacked, { clip: anchor, isBelow }: Anchor): Stacked[] {
  const others = stack.filter((each) => each !== clip)
  return others.toSpliced(others.indexOf(anchor) + (isBelow ? 1 : 0), 0, clip)
}

/** Whether the clip's lane agrees with the order of pictures. */
function fits(stack: readonly Stacked[], clip: Stacked): boolean {
  const { before, behind } = clipsMet(stack, clip)
  const sharing = [...before, ...behind].filter(({ lane }) => lane === clip.lane)
  return (
    sharing.length < 2 &&
    before.every((other) => other.lane < clip.lane || (other.lane === clip.lane && headToTail(other, clip))) &&
    behind.every((other) => other.lane > clip.lane || (other.lane === clip.lane && headToTail(clip, other)))
  )
}

/** Lays all clips out again when a swap doesn't do. Those that the clip passes each make way by one lane. */
function restacked(
  stack: readonly Stacked[],
  clip: Stacked,
  taken: readonly Stacked[],
  partners: readonly Stacked[],
  from: number,
): Stacked[] {
  const { key, lane: to } = clip
  const wanted = new Map(stack.map((each) => [each.key, each.lane]))
  const swapped = stackLanes(stack, (each) => wanted.get(each))
  const isTaken = new Set(taken.map((each) => each.key))
  if (swapped.every((each) => each.lane === wanted.get(each.key) || isTaken.has(each.key))) return swapped
  const way = Math.sign(from - to)
  const { before, behind } = clipsMet(stack, clip)
  for (const other of [...before, ...behind]) {
    if (partners.includes(other)) continue
    const lane = isTaken.has(other.key) ? to : other.lane
    if (way * (lane - to) >= 0 && way * (from - lane) > 0) wanted.set(other.key, lane + way)
  }
  wanted.set(key, to)
  return stackLanes(stack, (each) => wanted.get(each))
}

/** The lanes asked for, with those of a plan. Clips that are no longer there ask for none. */
export function placeLanes(
  placed: LaneHints = {},
  side: Side,
  lanes: Readonly<Record<string, number>>,
  present: ReadonlySet<string>,
): LaneHints {
  const kept = Object.entries(placed[side] ?? {}).filter(([key]) => present.has(key))
  return { ...placed, [side]: { ...Object.fromEntries(kept), ...lanes } }
}
