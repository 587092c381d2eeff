// Turns a plan's cuts into edits. Copies need the source text of their elements, which the caller asks for first.

import { CutPart, frameRateOf, isCut, type SceneNode } from "../../../../runtime/scene/node"
import type { Span } from "../../../../runtime/timing/spans"
import { syncTarget } from "../../../../runtime/timing/sync"
import { round } from "../../../../shared/numbers"
import { idOf } from "../../../../shared/source/address"
import type { Address, Props, SetEdit } from "../../../../shared/source/edits"
import { captionsOf } from "../clips/captions-of"
import { NEAR, near, sourceAt, type Timed } from "../clips/timed"
import type { EditorEdit } from "../part-edits"
import type { Cut } from "../plan/plan"
import { type Copy, planSplit, planSplitCut, type Split, type SplitClip } from "./split"

export interface CutEdits {
  edits: EditorEdit[]
  /** What each clip that was cut continues in, to stay on its lanes. */
  copies: (Copy & { of: Address })[]
  /** Why the cuts can't be made. Nothing of them may be written then. */
  error?: string
}

export interface CutSources {
  node(address: Address): SceneNode | undefined
  span(node: SceneNode): Span | undefined
  /** The source text of an element that `elementsToCopy` named. */
  text(address: Address): string | undefined
  /** What is said of such an element beside its source text. */
  kept?(address: Address): Props | undefined
}

/** The elements that the cuts copy, with the captions that follow them. */
export function elementsToCopy(cuts: readonly Cut[], nodeAt: CutSources["node"]): SceneNode[] {
  const elements = cuts.flatMap((cut) => elementOf(cut, nodeAt) ?? [])
  return [...new Set(elements.flatMap((element) => [element, ...captionsOf(element)]))]
}

export function cutEdits(cuts: readonly Cut[], sources: CutSources): CutEdits {
  const made: CutEdits = { edits: [], copies: [] }
  for (const clip of new Set(cuts.map((cut) => cut.clip))) {
    const ofClip = cuts.filter((cut) => cut.clip === clip)
    const element = elementOf(ofClip[0]!, sources.node)
    if (!element && clip.joins) {
      for (const { at, to, headEnd } of ofClip) {
        if (to > at + NEAR) return { edits: [], copies: [], error: CANNOT_OPEN }
        const source = (time: number) => round(sourceAt(clip, time))
        const head = headEnd === undefined ? {} : { headEnd: source(headEnd) }
        made.edits.push({ kind: "part-split", source: clip.source!, at: source(at), ...head })
      }
      continue
    }
    const copied = element && splitClip(element, sources)
    if (!copied) return { edits: [], copies: [], error: CANNOT_READ }
    const { edits, copies } = splitOf({ ...copied, inner: clip.inner?.() }, ofClip)
    made.edits.push(...edits)
    made.copies.push(...copies.map((copy) => ({ ...copy, of: clip.source! })))
  }
  made.edits.push(...resync(made.copies, sources.node, sources.span), ...apart(made.copies, sources))
  return made
}

/** What is lined up with a clip that was cut goes on with the piece that it plays beside, or it would stay behind it. */
function resync(copies: CutEdits["copies"], nodeAt: CutSources["node"], spanOf: CutSources["span"]): SetEdit[] {
  return copies.flatMap(({ of, source, at, headEnd }) => {
    const clip = nodeAt(of)
    const syncTo = source && idOf(source)
    if (!clip || !syncTo) return []
    const isSynced = ({ props }: SceneNode) => props.syncTo != null && (props.syncTo === clip.id || props.syncTo === of)
    const synced = clip.parent!.children.filter((each) => each.source && isSynced(each))
    // It lies between frames.
    const behind = synced.filter((each) => (spanOf(each)?.start ?? 0) > headEnd - 1 / frameRateOf(each))
    const cutToo = copies.filter((copy) => copy.at > at - NEAR && synced.some((each) => each.source === copy.of))
    return [...behind.map((each) => each.source!), ...cutToo.map(({ pending }) => pending)].map((source): SetEdit => {
      return { kind: "set", source, props: { syncTo } }
    })
  })
}

/** Where time closes or opens in a clip, what it is lined up with goes with one of the pieces at most. */
function apart(copies: CutEdits["copies"], { node, span }: CutSources): SetEdit[] {
  return copies.flatMap(({ of, pending, at, to, headEnd }): SetEdit[] => {
    const clip = to === at ? undefined : node(of)
    const target = clip && clip.props.syncTo != null ? syncTarget(clip) : undefined
    const [lies, other] = [clip && span(clip), typeof target === "object" ? span(target) : undefined]
    if (!lies || !other) return []
    const goesOn = other.start > headEnd - NEAR
    const isCutToo = copies.some((copy) => copy.of === (target as SceneNode).source && copy.at === at)
    return [
      ...(goesOn ? [{ kind: "set" as const, source: of, props: { syncTo: undefined, start: round(lies.start) } }] : []),
      ...((goesOn && other.end > at + NEAR) || isCutToo
        ? []
        : [{ kind: "set" as const, source: pending, props: { syncTo: undefined } }]),
    ]
  })
}

const CANNOT_OPEN =
  "A cut clip plays its ranges back to back, so time cannot open inside it. Insert at a join between ranges, or on another track."
const CANNOT_READ = "A clip that this cuts is gone from the source. Try again once the project has reloaded."

function splitOf(copied: SplitClip, cuts: readonly Cut[]): Split {
  const { clip } = cuts[0]!
  const parentTime = (time: number) => (time - clip.origin) * clip.scale
  const onParent = cuts.map(({ at, to, headEnd = at }) => {
    return { at: parentTime(at), to: parentTime(to), headEnd: parentTime(headEnd) }
  })
  return isCut(copied.node) ? planSplitCut(copied, onParent[0]!) : planSplit(copied, ...onParent)
}

/**
 * The element that a cut copies. A part is no element; its clip is one, and becomes two where time opens before the part,
 * or stays open where something of it goes.
 */
function elementOf({ clip, at, to, headEnd = to }: Cut, nodeAt: CutSources["node"]): SceneNode | undefined {
  const node = clip.source === undefined ? undefined : nodeAt(clip.source)
  if (!(node instanceof CutPart)) return node
  return opensBefore(clip, at, to) || to > headEnd + NEAR ? node.cut : undefined
}

const opensBefore = (clip: Timed, at: number, to: number) => clip.joins?.in && near(at, clip.start) && to > at + NEAR

function splitClip(element: SceneNode, { span, text, kept }: CutSources): SplitClip | undefined {
  const own = span(element)
  const jsx = element.source && text(element.source)
  const captions = captionsOf(element).map(({ source }) => ({ source: source!, jsx: text(source!) ?? "" }))
  if (!own || !jsx || captions.some((each) => !each.jsx)) return undefined
  return { node: element, jsx, span: own, captions, kept: kept?.(element.source!) }
}
