// Where copies land that are pasted: at the playhead, each on the lowest lane of its side that takes it.

import type { SceneNode } from "../../../../runtime/scene/node"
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
import { copyTimes } from "./copy-times"
import { type LayerClock, newLayer, timesInLayer, withDissolves } from "./layers"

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
  /** Present when that is a layer: copies come to the playhead on its clock. */
  layer?: LayerClock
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
  const { copies, copied, isCopied } = withFreshIds(items)
  const isThere = (id: string) => isCopied(id) || target.hasClip(id)
  const insert: InsertCopy = (item, place, times = {}) => {
    const props = copyProps(item, times, isThere)
    return { kind: "insert", jsx: item.jsx, source: pendingAddress(), copied, ...place, props }
  }
  const clips = copies.filter(({ tag }) => tag !== "scene")
  const pasted = pasteClips(clips, insert, target, playhead)
  if ("error" in pasted) return pasted
  const scenes = copies.filter(({ tag }) => tag === "scene").map((item) => sceneCopy(item, insert, target))
  return { ...pasted, edits: [...scenes, ...pasted.edits] }
}

type InsertCopy = (item: ClipboardItem, place: Placement, times?: Props) => InsertEdit & { source: Address }

function sceneCopy(item: ClipboardItem, insert: InsertCopy, { stage, sceneX, scenes }: PasteTarget): InsertEdit {
  const isTaken = scenes.some(({ props }) => props.name === item.name)
  const props = { x: sceneX, ...(isTaken && copyName(item.name, scenes)) }
  return { ...insert(item, { parent: stage }), jsx: unopened(item.jsx), props }
}

function pasteClips(
  clips: readonly ClipboardItem[],
  insert: InsertCopy,
  { timeline, layer, place }: PasteTarget,
  playhead: number,
): Pasted | { error: string } {
  if (timeline) return pasteOnLanes(clips, insert, timeline, place, playhead)
  if (!layer) return { edits: clips.map((item) => insert(item, place)), landed: [] }
  const { timesOf, end } = timesInLayer(clips, layer, playhead)
  let { after } = place
  const edits = clips.map((item) => {
    const copy = insert(item, { ...place, after }, timesOf(item))
    after = copy.source
    return copy
  })
  return { edits, landed: [], end }
}

function pasteOnLanes(
  clips: readonly ClipboardItem[],
  insert: InsertCopy,
  timeline: PasteTimeline,
  place: Placement,
  playhead: number,
): Pasted | { error: string } {
  const spans = clips.flatMap(({ span }) => (span ? [span] : []))
  const shift = playhead - Math.min(...spans.map(([start]) => start))
  const reach = { start: playhead, end: Math.max(...spans.map(([, end]) => end)) + shift }
  const pasted: Pasted = { edits: [], landed: [] }
  let last: Address | undefined
  let sounds: readonly LaneRoom[] = timeline.tracks.audio
  for (const together of withDissolves(clips)) {
    const landing = landingOf(together, shift, reach, sounds, timeline)
    if (typeof landing === "string") return { error: noLaneHint(landing) }
    if (!landing) {
      pasted.edits.push(...together.map((item) => insert(item, place)))
      continue
    }
    const { span, asked } = landing
    if (asked.audio !== undefined) sounds = withSound(sounds, asked.audio, span)
    const isPicture = asked.video !== undefined
    const spot = { parent: place.parent, ...(isPicture ? stackedAfter(last, landing.spot) : landing.spot) }
    const layer = together.length > 1 ? newLayer(spot) : undefined
    const inside = layer ? { parent: layer.source } : spot
    const timesOf = (item: ClipboardItem) => copyTimes(item, snapToFrame((item.span?.[0] ?? 0) + shift, timeline.fps))
    const copies = together.map((item) => insert(item, inside, timesOf(item)))
    const { source } = layer ?? copies[0]!
    pasted.edits.push(...(layer ? [layer] : []), ...copies)
    if (isPicture) last = source
    pasted.landed.push({ source, asked })
    pasted.end = Math.max(pasted.end ?? 0, span.end)
  }
  return pasted
}

/** The items with ids of their own, and what these were. */
export function withFreshIds(items: readonly ClipboardItem[]) {
  const { snippets, map } = reIds(items.map(({ jsx }) => jsx))
  const fresh = new Set(map.values())
  return {
    copies: items.map((item, i): ClipboardItem => ({ ...item, jsx: snippets[i]! })),
    copied: Object.fromEntries(map),
    isCopied: (id: string) => fresh.has(id),
  }
}

interface Landing {
  spot: Spot
  span: Range
  asked: Asked
}

/** Where copies land on the timeline that lie on one lane; nothing for one without a place there. */
function landingOf(
  items: readonly ClipboardItem[],
  shift: number,
  reach: Range,
  sounds: readonly LaneRoom[],
  { tracks, view, fps }: PasteTimeline,
): Landing | NoLane | undefined {
  const spans = items.flatMap(({ span }) => (span ? [span] : []))
  if (spans.length === 0) return undefined
  const [from, to] = [Math.min(...spans.map(([start]) => start)), Math.max(...spans.map(([, end]) => end))]
  const start = snapToFrame(from + shift, fps)
  const span = { start, end: start + to - from }
  const tags = items.map(({ tag }) => tag)
  if (tags.every((tag) => tag === "captions")) return { spot: {}, span, asked: {} }
  const tag = tags.find((each) => each === "video") ?? tags.find((each) => each !== "captions")!
  const lanes = pasteLanes(tracks, view, tag, span, reach, sounds)
  return typeof lanes === "string" ? lanes : { ...lanes, span }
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
