// Where copies land that are pasted: at the playhead, each on the lowest lane of its side that takes it.

import type { SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { pendingAddress } from "../../../../shared/source/address"
import type { Address, InsertEdit, Placement, Props } from "../../../../shared/source/edits"
import { snapToFrame } from "../../../../shared/time"
import type { ClipboardItem } from "../../elements/clipboard"
import { reIds } from "../../elements/element-ids"
import { copyName, unopened } from "../../elements/scene-copies"
import { type LaneRoom, withSound } from "../../lanes/landing/free-lanes"
import { type Spot, stackedAfter } from "../../lanes/landing/paint-order"
import { type Asked, type NoLane, pasteLanes } from "../../lanes/landing/paste-lanes"
import type { LaneHints, Tracks, TracksView } from "../../lanes/tracks"
import type { Range } from "../clips/timed"

/** A scene as the timeline shows it. */
export interface PasteTimeline {
  tracks: Tracks
  view: TracksView
  fps: number
}

export interface PasteTarget {
  /** Where copied scenes go, and how far to the right. */
  stage: Address
  sceneX: number
  scenes: readonly Pick<SceneNode, "props">[]
  /** Where everything else goes. */
  place: Placement
  /** Present when that is the scene on show: lanes then say where in it. */
  timeline?: PasteTimeline
  /** Whether a clip with that id stands there, for captions that follow one. */
  hasClip(id: string): boolean
}

export interface Pasted {
  edits: InsertEdit[]
  /** The lanes that each new clip asks for. */
  landed: Landed[]
  /** Where the last clip ends, in seconds of the scene. */
  end?: number
}

export interface Landed {
  source: Address
  asked: Asked
}

export const noLaneHint = (side: NoLane) =>
  `Every ${side} track is locked or has its target off. Target one to paste here.`

/** One insertion for each item, or the reason why nothing can be pasted. */
export function planPaste(
  items: readonly ClipboardItem[],
  target: PasteTarget,
  playhead: number,
): Pasted | { error: string } {
  const spans = items.flatMap(({ span }) => (span ? [span] : []))
  const first = Math.min(...spans.map(([start]) => start))
  const shift = playhead - first
  const reach = { start: playhead, end: Math.max(...spans.map(([, end]) => end)) + shift }
  const { snippets, map } = reIds(items.map(({ jsx }) => jsx))
  const isThere = (id: string) => map.has(id) || target.hasClip(id)
  const pasted: Pasted = { edits: [], landed: [] }
  let last: Address | undefined
  let sounds: readonly LaneRoom[] = target.timeline?.tracks.audio ?? []
  for (const [i, item] of items.entries()) {
    const source = pendingAddress()
    const insert = { kind: "insert" as const, jsx: snippets[i]!, source, copied: Object.fromEntries(map) }
    if (item.tag === "scene") {
      const isTaken = target.scenes.some(({ props }) => props.name === item.name)
      const props = { x: target.sceneX, ...(isTaken && copyName(item.name, target.scenes)) }
      pasted.edits.push({ ...insert, jsx: unopened(insert.jsx), parent: target.stage, props })
      continue
    }
    const landing = target.timeline && landingOf(item, shift, reach, sounds, target.timeline)
    if (typeof landing === "string") return { error: noLaneHint(landing) }
    if (!landing) {
      pasted.edits.push({ ...insert, ...target.place, props: copyProps(item, {}, isThere) })
      continue
    }
    const { audio } = landing.asked
    if (audio !== undefined) sounds = withSound(sounds, audio, landing.span)
    const isPicture = landing.asked.video !== undefined
    const spot = isPicture ? stackedAfter(last, landing.spot) : landing.spot
    if (isPicture) last = source
    const { parent } = target.place
    pasted.edits.push({ ...insert, parent, ...spot, props: copyProps(item, landing.props, isThere) })
    pasted.landed.push({ source, asked: landing.asked })
    pasted.end = Math.max(pasted.end ?? 0, landing.span.end)
  }
  return pasted
}

interface Landing {
  spot: Spot
  props: Props
  span: Range
  asked: Asked
}

/** Where one copy lands on the timeline; nothing for one without a place there. */
function landingOf(
  { tag, span, ends }: ClipboardItem,
  shift: number,
  reach: Range,
  sounds: readonly LaneRoom[],
  { tracks, view, fps }: PasteTimeline,
): Landing | NoLane | undefined {
  if (!span) return undefined
  const start = snapToFrame(span[0] + shift, fps)
  const end = start + span[1] - span[0]
  const props = { start: round(start), ...(ends && { end: round(end) }) }
  if (tag === "captions") return { spot: {}, props, span: { start, end }, asked: {} }
  const lanes = pasteLanes(tracks, view, tag, { start, end }, reach, sounds)
  return typeof lanes === "string" ? lanes : { ...lanes, props, span: { start, end } }
}

/**
 * What a copy says that its original doesn't. Captions have their times from the clip that they follow; without it they
 * would show nothing, so then they have times of their own.
 */
export function copyProps({ tag, jsx, trim }: ClipboardItem, times: Props, isThere: (id: string) => boolean): Props {
  const follow = tag === "captions" ? / follow="([^"]*)"/.exec(jsx)?.[1] : undefined
  if (follow === undefined) return { ...trim, ...times }
  return isThere(follow) ? { ...trim } : { ...trim, follow: undefined, ...times }
}

/** The lanes asked for, with those of clips that have landed. */
export function placeNew(placed: LaneHints = {}, landed: readonly Landed[]): LaneHints {
  const next = { ...placed }
  for (const side of ["video", "audio"] as const) {
    const asked = landed.flatMap(({ source, asked: lanes }) => (lanes[side] ? [[source, lanes[side]]] : []))
    next[side] = { ...placed[side], ...Object.fromEntries(asked) }
  }
  return next
}
