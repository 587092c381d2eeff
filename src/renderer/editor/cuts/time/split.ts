// How a clip becomes two: the element ends at the cut, and a copy of it goes on from there.

import { keepRanges } from "../../../../runtime/scene/keep"
import { cutWindows, frameRateOf, playbackRate, type SceneNode } from "../../../../runtime/scene/node"
import { type Span, writtenSource } from "../../../../runtime/timing/spans"
import { splitSourceIn } from "../../../../runtime/timing/sync"
import { round } from "../../../../shared/numbers"
import { addressOf, fileOf, idOf, pendingAddress } from "../../../../shared/source/address"
import type { Address, InsertEdit, Props } from "../../../../shared/source/edits"
import { OFF_FRAME_S } from "../../../../shared/time"
import { reId } from "../../elements/element-ids"
import { skippedInside } from "../clips/inner-clips"
import { innerTimes } from "../clips/inner-times"
import { type InnerClip, NEAR } from "../clips/timed"
import type { TimeEdit } from "../plan/plan"

/** What it takes to copy a clip. */
export interface SplitClip {
  node: SceneNode
  /** Its source text. */
  jsx: string
  /** Its time on its parent's clock. */
  span: Span
  /** What is said of it beside its text. */
  kept?: Props
  /** The clips in a group. */
  inner?: readonly InnerClip[]
  /** The captions that follow it. Nothing would follow the copy, so they are copied too. */
  captions?: readonly { source: Address; jsx: string }[]
}

/** In seconds of the parent's clock, as the clip lies before any of its cuts. */
export interface SplitAt {
  /** What plays at this time begins the copy. */
  at: number
  /** Where the copy begins. */
  to?: number
  /** Where the piece before it ends. */
  headEnd?: number
}

export interface Split {
  edits: TimeEdit[]
  copies: Copy[]
}

export interface Copy {
  /** The result of the batch says where this one went. */
  pending: Address
  /** Where it will be. Not known for an element whose id is no plain text. */
  source?: Address
  /** What plays at this time of the parent's clock begins it. */
  at: number
  /** Where it starts. */
  to: number
  /** Where the piece before it ends. */
  headEnd: number
}

/** Elements that go on in their file after a cut. What is in any other counts from its head. */
const MEDIA_TAGS: ReadonlySet<string> = new Set(["video", "audio", "image", "lottie", "captions"])

/** Cuts a clip at one time or several, which are in order. */
export function planSplit(clip: SplitClip, ...cuts: readonly SplitAt[]): Split {
  const { node, span } = clip
  const isMedia = MEDIA_TAGS.has(node.tag)
  const pieces = piecesOf(span, cuts)
  const first = cuts[0]!
  const times = { end: round(first.headEnd ?? first.at), ...("sourceOut" in node.props && { sourceOut: undefined }) }
  const edits = firstHalf(clip, times, pieces.length > 0)
  const copies: Copy[] = []
  for (const piece of pieces) {
    const isLast = piece === pieces.at(-1)
    const lead = (piece.at - span.start) * (span.rate || 1)
    // A copy that ends where its element does says so in the same words.
    const endsAnyway = isMedia ? !span.defaulted : clip.inner !== undefined
    // By what is written, where the clip lies between frames: the two halves are one recording.
    const written = writtenSource(span, piece.at)
    const sourceIn = Math.abs(written - span.sourceIn - lead) > OFF_FRAME_S ? written : span.sourceIn + lead
    const statesEnd = isLast && "end" in node.props ? piece.to !== piece.at : !isLast || !endsAnyway
    const props: Props = {
      // A group shows from its first clip on.
      start: round(piece.to - (clip.inner ? span.start - span.origin : 0)),
      ...(statesEnd && { end: round(piece.end) }),
      ...(!isLast && { sourceOut: undefined, transition: undefined }),
      ...(isMedia && { sourceIn: splitSourceIn(node, sourceIn) }),
    }
    const copy = copied(clip, props, { after: copies.at(-1)?.pending ?? node.source, isLast })
    copies.push({ pending: copy.pending, source: copy.source, at: piece.at, to: piece.to, headEnd: piece.headEnd })
    edits.push(...copy.edits)
    if (isMedia) continue
    const last = "end" in node.props ? (span.end - span.origin) * (span.rate || 1) : Infinity
    const inside = skippedInside(clip.inner ?? [], lead, last)
    const times = innerTimes(node).map(({ source, prop, time }) => [source, { [prop]: round(time - lead) }] as const)
    for (const [source, props] of [...times, ...inside.props]) {
      const own = copy.copyOf(source)
      if (own) edits.push({ kind: "set", source: own, props })
    }
    for (const source of [...inside.removed, ...inside.entrances]) {
      const own = copy.copyOf(source)
      if (own) edits.push({ kind: "remove", source: own })
    }
  }
  return { edits, copies }
}

/** A cut clip becomes two: its ranges end at the first time, and what plays from the second on begins the copy. */
export function planSplitCut(clip: SplitClip, { at, to = at, headEnd = at }: SplitAt): Split {
  const address = clip.node.source!
  // Its own list: the clip's can have a name, which would stand for both.
  const props = { start: round(to), keep: keptWithin(clip.node, at, Infinity) }
  const copy = copied(clip, props, { after: address, isLast: true })
  const edits: TimeEdit[] = [
    ...firstHalf(clip, {}, true),
    { kind: "keep", source: address, keep: keptWithin(clip.node, 0, headEnd) },
    ...copy.edits,
  ]
  return { edits, copies: [{ pending: copy.pending, source: copy.source, at, to, headEnd }] }
}

/** The ranges of a cut clip that play between two times of its parent's clock. Whole ones stay as they are written. */
function keptWithin(clip: SceneNode, from: number, to: number): [number, number][] {
  const { ranges } = keepRanges(clip.props.keep, frameRateOf(clip))
  return cutWindows(clip).flatMap(({ start, end, sourceIn }, i): [number, number][] => {
    if (end <= from + NEAR || start >= to - NEAR) return []
    const sourceAt = (time: number) => round(sourceIn + (time - start) * playbackRate(clip))
    const [rawIn, rawOut] = ranges[i]!.raw
    return [[start < from - NEAR ? sourceAt(from) : rawIn, end > to + NEAR ? sourceAt(to) : rawOut]]
  })
}

/** What is left after each cut: what plays from `at` on plays from `to` to `end`. Pieces without a length are none. */
function piecesOf({ end }: Span, cuts: readonly SplitAt[]) {
  const pieces = cuts.map(({ at, to = at, headEnd = at }, i) => {
    const next = cuts[i + 1]
    return { at, to, headEnd, end: (next ? (next.headEnd ?? next.at) : end) + to - at }
  })
  return pieces.filter((piece) => piece.end > piece.to + NEAR)
}

/** The element keeps how it comes in; how it goes out, and into the next clip, is its last copy's. */
function firstHalf({ node }: SplitClip, times: Props, isCopied: boolean): TimeEdit[] {
  const source = node.source!
  const edits: TimeEdit[] = []
  if (Object.keys(times).length > 0) edits.push({ kind: "set", source, props: times, timing: true })
  if (!isCopied) return edits
  if (node.props.transition != null) edits.push({ kind: "set", source, props: { transition: undefined } })
  for (const animation of node.childrenOf("animation")) {
    if (animation.props.phase === "out" && animation.source) edits.push({ kind: "remove", source: animation.source })
  }
  return edits
}

function copied(
  { node, jsx, captions = [], kept }: SplitClip,
  props: Props,
  { after, isLast }: { after: Address | undefined; isLast: boolean },
): Omit<Copy, "at" | "to" | "headEnd"> & { edits: TimeEdit[]; copyOf(source: Address): Address | undefined } {
  const parent = node.parent!.source!
  const pending = pendingAddress()
  const fresh = reId(jsx)
  const copyOf = (source: Address) => {
    const id = fresh.map.get(idOf(source))
    return id && addressOf(fileOf(source), id)
  }
  const source = copyOf(node.source!)
  const insert = {
    jsx: fresh.jsx,
    props: { ...kept, ...props },
    source: pending,
    copied: Object.fromEntries(fresh.map),
  }
  const edits: TimeEdit[] = [{ kind: "insert", parent, after, ...insert }]
  for (const animation of node.childrenOf("animation")) {
    const own = animation.source && copyOf(animation.source)
    if (own && !(isLast && animation.props.phase === "out")) edits.push({ kind: "remove", source: own })
  }
  const follow = source && idOf(source)
  const following = captions.map((each): InsertEdit => {
    return { kind: "insert", parent, after: each.source, jsx: reId(each.jsx).jsx, props: { follow } }
  })
  return { pending, source, copyOf, edits: follow ? [...edits, ...following] : edits }
}
