// A cut clip stands on the timeline as its parts, and they are edited like any other clip. The source knows only the
// clip with its list of kept ranges, so edits of parts become one change of that list.

import { cutLayout, keepRanges } from "../../../runtime/scene/keep"
import {
  CutPart,
  cutWindows,
  frameRateOf,
  isCut,
  playbackRate,
  type SceneNode,
  timeOf,
} from "../../../runtime/scene/node"
import { round } from "../../../shared/numbers"
import { partAddress } from "../../../shared/source/address"
import type { Address, Edit, Props, SetEdit } from "../../../shared/source/edits"
import { isLooped } from "../elements/looped"
import { leftBehind } from "./clips/left-behind"
import { LOOP_HINT, PART_HINT } from "./plan/plan"
import { inSync, type SpanLookup } from "./sound/in-sync"

/** Cuts a part in two. Only the editor knows it; times are in seconds of the file. */
export interface PartSplitEdit {
  kind: "part-split"
  source: Address
  /** Where the second half starts. */
  at: number
  /** Where the first half ends, when a piece between them goes. */
  headEnd?: number
}

export type EditorEdit = Edit | PartSplitEdit

/** Says, as a sentence, why a batch can't go to the source. */
export class EditRefusal extends Error {}

export type NodeLookup = (address: Address) => SceneNode | undefined

interface Part {
  clip: Address
  /** Its place in the clip's list. */
  index: number
}

/** What a batch makes of one kept range. `start` and `end` are on the clock of the clip's parent. */
interface RangeChange extends Partial<Record<Timing, number>> {
  isRemoved?: boolean
  splits: PartSplitEdit[]
}

const TIMING = ["start", "end", "sourceIn", "sourceOut"] as const
type Timing = (typeof TIMING)[number]

/** The part that an address names, if it does: an element's own id can end like a part's. */
export function partOf(address: Address, nodeAt: NodeLookup): Part | undefined {
  const part = partAddress(address)
  if (!part) return undefined
  const standing = nodeAt(address)
  const clip = nodeAt(part.clip)
  const isPart = standing ? standing instanceof CutPart : clip !== undefined && isCut(clip)
  return isPart ? part : undefined
}

/** The batch as the source can take it. Fails with a `EditRefusal`. */
export function resolvePartEdits(
  batch: readonly EditorEdit[],
  nodeAt: NodeLookup,
  spanOf: SpanLookup = () => undefined,
): Edit[] {
  const clips = new Map<Address, Map<number, RangeChange>>()
  const changeOf = ({ clip, index }: Part): RangeChange => {
    const ranges = clips.get(clip) ?? new Map<number, RangeChange>()
    clips.set(clip, ranges)
    const change = ranges.get(index) ?? { splits: [] }
    ranges.set(index, change)
    return change
  }
  const edits = batch.flatMap((edit) => plainEdits(edit, nodeAt, changeOf))
  const kept = Array.from(clips, ([clip, ranges]) => keepEdits(clip, ranges, nodeAt)).flat()
  const all = [...edits, ...kept]
  return [...all, ...leftBehind(all, nodeAt), ...inSync(all, nodeAt, spanOf)]
}

/** What of an edit goes to the source as it is; the rest is noted as a change of a range. */
function plainEdits(edit: EditorEdit, nodeAt: NodeLookup, changeOf: (part: Part) => RangeChange): Edit[] {
  const part = "source" in edit && edit.source !== undefined ? partOf(edit.source, nodeAt) : undefined
  const cut = part && nodeAt(part.clip)
  if (cut && isLooped(cut)) throw new EditRefusal(LOOP_HINT)
  const own = (address: Address | undefined) => (address && partOf(address, nodeAt)?.clip) ?? address
  switch (edit.kind) {
    case "part-split":
      if (part) changeOf(part).splits.push(edit)
      return []
    case "remove":
      if (!part) return [edit]
      changeOf(part).isRemoved = true
      return []
    case "set":
      return part ? setPart(edit, part, changeOf(part)) : setElement(edit, nodeAt(edit.source))
    case "move":
      if (!part) return [edit]
      throw new EditRefusal(
        "A cut clip's ranges play in the order of its keep list. Change the order in the source, or move the whole clip from Layers.",
      )
    case "insert":
      return [{ ...edit, parent: own(edit.parent)!, before: own(edit.before), after: own(edit.after) }]
    case "wrap":
    case "unwrap":
    case "unroll":
      if (!part && !("sources" in edit && edit.sources.some((source) => partOf(source, nodeAt)))) return [edit]
      throw new EditRefusal(PART_HINT)
    default:
      return [edit]
  }
}

/** Times are the range's; everything else that is set of a part is set of the clip. */
function setPart(edit: SetEdit, { clip }: Part, change: RangeChange): SetEdit[] {
  const { playbackRate, ...props } = edit.props ?? {}
  if (playbackRate !== undefined) {
    throw new EditRefusal(
      "A part of a cut clip cannot change speed on its own. Select the clip in Layers and set its speed, which every range plays at.",
    )
  }
  for (const name of TIMING) {
    const time = props[name]
    if (typeof time === "number") change[name] = time
  }
  return withoutTiming({ ...edit, source: clip, props, keyed: false })
}

/** Captions that follow a clip get their times from it. */
function setElement(edit: SetEdit, node: SceneNode | undefined): SetEdit[] {
  const isFollowing = node?.tag === "captions" && node.props.follow != null
  return isFollowing ? withoutTiming(edit) : [edit]
}

function withoutTiming(edit: SetEdit): SetEdit[] {
  const others = Object.entries(edit.props ?? {}).filter(([name]) => !TIMING.some((timing) => timing === name))
  if (others.length === 0 && edit.text === undefined) return []
  return [{ ...edit, props: Object.fromEntries(others) as Props }]
}

function keepEdits(address: Address, changes: Map<number, RangeChange>, nodeAt: NodeLookup): Edit[] {
  const clip = nodeAt(address)
  if (!clip) throw new EditRefusal("That cut clip is gone from the source. Try again once the project has reloaded.")
  const { ranges } = keepRanges(clip.props.keep, frameRateOf(clip))
  const windows = cutWindows(clip)
  const kept = ranges.map(({ index, raw }, place): KeptRange => {
    const change = changes.get(index)
    const pieces = change ? changedRange(change, raw, windows[place]!, playbackRate(clip)) : [[...raw] as Range]
    return { pieces, stood: windows[place]!.start, start: change?.start }
  })
  const keep = kept.flatMap(({ pieces }) => pieces)
  if (keep.length === 0) return ranges.length > 0 ? [{ kind: "remove", source: address }] : []
  const start = movedStart(clip, kept, keep)
  const isSame = keep.length === ranges.length && keep.every((range, i) => isClose(range, ranges[i]!.raw))
  return [
    ...(start === undefined ? [] : [{ kind: "set" as const, source: address, props: { start }, timing: true }]),
    ...(isSame ? [] : [{ kind: "keep" as const, source: address, keep }]),
  ]
}

interface KeptRange {
  /** What is left of the range. */
  pieces: Range[]
  /** Where it played before the batch. */
  stood: number
  /** Where the batch puts it. */
  start?: number
}

/**
 * Where the clip starts when the batch moves its first range. Ranges that the batch doesn't move must stay: one can't be
 * dragged away from the others.
 */
function movedStart(clip: SceneNode, kept: readonly KeptRange[], keep: readonly Range[]): number | undefined {
  const left = kept.filter(({ pieces }) => pieces.length > 0)
  const start = left[0]?.start
  if (start === undefined || Math.abs(start - (timeOf(clip, "start") ?? 0)) < SHORTEST) return undefined
  const layout = cutLayout(keep, start, playbackRate(clip), frameRateOf(clip))
  const startOf = new Map(layout.map((part) => [part.index, part.start]))
  let place = 0
  for (const range of left) {
    const lands = startOf.get(place) ?? range.stood
    if (range.start === undefined && Math.abs(lands - range.stood) > SHORTEST) return undefined
    place += range.pieces.length
  }
  return round(start)
}

type Range = [sourceIn: number, sourceOut: number]

/** Pieces shorter than this are nothing. */
const SHORTEST = 0.001

function changedRange(
  change: RangeChange,
  [rawIn, rawOut]: readonly [number, number],
  window: { start: number; end: number },
  rate: number,
): Range[] {
  if (change.isRemoved) return []
  const { sourceIn = rawIn, splits } = change
  const end = change.sourceOut ?? trimmedEnd(change, window, rate, sourceIn)
  if (change.sourceIn === undefined && end === undefined && splits.length === 0) return [[rawIn, rawOut]]
  let at = Math.max(0, sourceIn)
  const pieces: Range[] = []
  const add = (end: number) => {
    if (end > at + SHORTEST) pieces.push([round(at), round(end)])
  }
  for (const split of splits.toSorted((a, b) => a.at - b.at)) {
    add(split.headEnd ?? split.at)
    at = Math.max(at, split.at)
  }
  add(end ?? rawOut)
  return pieces
}

/** Where the range ends by its new end on the timeline. One that was only moved along keeps its end. */
function trimmedEnd(
  { start, end, sourceIn }: RangeChange,
  window: { start: number; end: number },
  rate: number,
  from: number,
): number | undefined {
  if (end === undefined) return undefined
  const length = end - (start ?? window.start)
  const isTrimmed = sourceIn !== undefined || Math.abs(length - (window.end - window.start)) > SHORTEST
  return isTrimmed ? from + length * rate : undefined
}

const isClose = (a: readonly number[], b: readonly number[]) => a.every((time, i) => Math.abs(time - b[i]!) < 0.0001)
