// Reads the lanes of the timeline from a scene.

import type { SceneNode } from "../../../../runtime/scene/node"
import { type Clip, type Hints, keyOf, type Lane, laneId, type SceneReader, type Side, type Tracks } from "../tracks"
import { packLanes } from "./pack-sounds"
import { stackPictures } from "./pictures"
import { Skyline } from "./skyline"
import { soundApart } from "./sound-apart"
import type { Occupant } from "./stack-lanes"

/** A scene shows this many lanes of each side, also while they are empty. */
const FEWEST_LANES: Record<Side, number> = { video: 3, audio: 3, caption: 0 }

/** The scene's lanes. Hints never win against what the source says; they choose where it leaves a choice. */
export function deriveTracks(scene: SceneNode, reader: SceneReader, { prev = {}, placed = {} }: Hints = {}): Tracks {
  const owners = ownersOf(scene, reader)
  const keys = keysOf(owners)
  const sides = sidesOf(owners)
  const occupants = (side: Side) => sides[side].map((each) => occupant(each, keys.get(each.node)!))

  const stacks = {
    video: stackPictures(occupants("video"), prev.video, placed.video),
    audio: packLanes(
      occupants("audio"),
      (key) => placed.audio?.[key],
      (key) => prev.audio?.[key],
    ),
    caption: stackPictures(occupants("caption"), prev.caption, placed.caption),
  }
  const lanes = (side: Side) =>
    filled(
      side,
      sides[side],
      stacks[side].map(({ lane }) => lane),
    )
  const laneOf = (side: Side) => Object.fromEntries(stacks[side].map(({ key, lane }) => [key, lane]))
  return {
    captions: lanes("caption"),
    video: lanes("video"),
    audio: lanes("audio"),
    stacks,
    lanes: { video: laneOf("video"), audio: laneOf("audio"), caption: laneOf("caption") },
    keys,
  }
}

/** A child of the scene with what it puts on the timeline. */
interface Owner {
  node: SceneNode
  visual: Piece[]
  audible: Piece[]
}

interface Piece {
  node: SceneNode
  start: number
  end: number
  linked: boolean
}

/** An owner as it stands on one side. */
interface OnSide {
  node: SceneNode
  pieces: readonly Piece[]
}

function ownersOf(scene: SceneNode, reader: SceneReader): Owner[] {
  const children = scene
    .nodeChildren()
    .map((node) => ({ node, parts: node.tag === "sequence" ? node.nodeChildren() : [node] }))
  const apart = soundApart(
    children.flatMap(({ parts }) => parts),
    reader,
  )
  const owners: Owner[] = []
  for (const { node: owner, parts } of children) {
    if (!reader.span(owner)) continue
    const visual: Piece[] = []
    const audible: Piece[] = []
    for (const node of parts) {
      const span = reader.span(node)
      if (!span) continue
      const linked = node.tag === "video" && !apart.has(node) && reader.hasAudio(node)
      const piece = { node, start: span[0], end: span[1], linked }
      if (node.tag !== "audio") visual.push(piece)
      if (node.tag === "audio" || linked) audible.push(piece)
    }
    if (visual.length + audible.length > 0) owners.push({ node: owner, visual, audible })
  }
  return owners
}

/** The renders of a loop share an address, so each is counted among them. */
function keysOf(owners: readonly Owner[]): Map<SceneNode, string> {
  const count = new Map<string, number>()
  const keys = new Map<SceneNode, string>()
  for (const { node } of owners) {
    const key = keyOf(node)
    keys.set(node, key)
    count.set(key, (count.get(key) ?? 0) + 1)
  }
  if (count.size === owners.length) return keys
  const seen = new Map<string, number>()
  for (const [node, key] of keys) {
    if (count.get(key) === 1) continue
    const nth = seen.get(key) ?? 0
    seen.set(key, nth + 1)
    keys.set(node, `${key}~${nth}`)
  }
  return keys
}

/** Captions have lanes of their own above the pictures, except where a picture paints over them. */
function sidesOf(owners: readonly Owner[]): Record<Side, OnSide[]> {
  const video: OnSide[] = []
  const caption: OnSide[] = []
  const pictures = new Skyline<true>()
  for (const { node, visual: pieces } of owners.toReversed()) {
    if (pieces.length === 0) continue
    const stretch = extent(pieces)
    const isCaption = pieces.every((piece) => piece.node.tag === "captions")
    if (isCaption && pictures.within(stretch).length === 0) {
      caption.push({ node, pieces })
    } else {
      video.push({ node, pieces })
      pictures.cover(stretch, true)
    }
  }
  const audio = owners.flatMap(({ node, audible }) => (audible.length > 0 ? { node, pieces: audible } : []))
  return { video: video.reverse(), audio, caption: caption.reverse() }
}

function occupant({ node, pieces }: OnSide, key: string): Occupant {
  return { key, source: node.source, ...extent(pieces) }
}

function extent(pieces: readonly Piece[]): { start: number; end: number } {
  let start = Infinity
  let end = -Infinity
  for (const piece of pieces) {
    start = Math.min(start, piece.start)
    end = Math.max(end, piece.end)
  }
  return { start, end }
}

function filled(side: Side, owners: readonly OnSide[], laneOf: readonly number[]): Lane[] {
  const count = laneOf.reduce((most, lane) => Math.max(most, lane), FEWEST_LANES[side])
  const clips: Clip[][] = Array.from({ length: count }, () => [])
  owners.forEach(({ node: owner, pieces }, i) => {
    for (const { node, start, end, linked } of pieces)
      clips[laneOf[i]! - 1]!.push({ node, owner, start, end, side, linked })
  })
  return clips.map((onLane, i) => ({
    id: laneId(side, i + 1),
    side,
    n: i + 1,
    clips: onLane.sort((a, b) => a.start - b.start || a.end - b.end),
  }))
}
