// Reads the lanes of the timeline from a scene.

import type { SceneNode } from "../../../../runtime/scene/node"
import { snapToFrame } from "../../../../shared/time"
import {
  byKey,
  type Clip,
  type Hints,
  keyOf,
  type Lane,
  laneId,
  type SceneReader,
  type Side,
  type Stacked,
  type Tracks,
} from "../tracks"
import { packLanes } from "./pack-sounds"
import { stackPictures } from "./pictures"
import { Skyline } from "./skyline"
import { soundApart } from "./sound-apart"
import type { Occupant, WantedLane } from "./stack-lanes"

/** A scene shows this many lanes of each side, also while they are empty. */
const FEWEST_LANES: Record<Side, number> = { video: 3, audio: 3, caption: 0 }

/** The scene's lanes. Hints never win against what the source says; they choose where it leaves a choice. */
export function deriveTracks(
  scene: SceneNode,
  reader: SceneReader,
  { prev = {}, placed = {}, homes }: Hints = {},
): Tracks {
  const owners = scene.nodeChildren().filter((node) => reader.span(node))
  const keys = keysOf(owners)
  const { seen, heard } = clipsOf(owners, keys, scene.fps, reader)
  const { pictures, captions } = captionsApart(seen)

  const last = (side: Side): WantedLane => {
    const lanes = prev[side]
    return (key) => lanes?.[key]
  }
  // A record answers slowly for what it doesn't hold, which are nearly all clips here.
  const byHand = (side: Side): WantedLane => {
    const lanes = new Map(byKey(placed[side]))
    return (key) => lanes.get(key)
  }
  const sounds = packLanes(heard, last("audio"), byHand("audio"), homes)
  const stacks = {
    video: stackPictures(pictures, last("video"), byHand("video")),
    audio: sounds.stack,
    caption: stackPictures(captions, last("caption"), byHand("caption")),
  }
  return {
    captions: filled("caption", captions, stacks.caption),
    video: filled("video", pictures, stacks.video),
    audio: filled("audio", heard, stacks.audio),
    stacks,
    lanes: { video: lanesOf(stacks.video), audio: lanesOf(stacks.audio), caption: lanesOf(stacks.caption) },
    homes: sounds.homes,
    keys,
  }
}

/** The renders of a loop share an address, so each is counted among them. */
function keysOf(owners: readonly SceneNode[]): Map<SceneNode, string> {
  const keys = new Map<SceneNode, string>()
  for (const node of owners) keys.set(node, keyOf(node))
  if (new Set(keys.values()).size === owners.length) return keys
  const renders = new Map<string, SceneNode[]>()
  for (const [node, key] of keys) {
    const others = renders.get(key)
    if (others) others.push(node)
    else renders.set(key, [node])
  }
  for (const [key, nodes] of renders) {
    if (nodes.length > 1) for (const [i, node] of nodes.entries()) keys.set(node, `${key}~${i}`)
  }
  return keys
}

/** All that an owner has on one side. */
interface Owned extends Occupant {
  clips: Clip[]
  /** The captions of a sequence, which would cover its other clips on their lane. */
  areWithin?: true
}

function clipsOf(owners: readonly SceneNode[], keys: ReadonlyMap<SceneNode, string>, fps: number, reader: SceneReader) {
  const nodes: SceneNode[] = []
  for (const owner of owners) nodes.push(...inside(owner))
  const apart = soundApart(nodes, reader)
  /** Files end between frames, and the clips behind them touch them all the same. */
  function ownedBy(owner: SceneNode, clips: Clip[]): Owned {
    let [start, end] = [Infinity, -Infinity]
    for (const clip of clips) {
      start = Math.min(start, clip.start)
      end = Math.max(end, reader.sureSpan?.(clip.node)?.[1] ?? clip.end)
    }
    const { source } = owner
    return { key: keys.get(owner)!, source, start: snapToFrame(start, fps), end: snapToFrame(end, fps), clips }
  }
  const seen: Owned[] = []
  const heard: Owned[] = []
  for (const owner of owners) {
    const pictures: Clip[] = []
    const captions: Clip[] = []
    const sounds: Clip[] = []
    for (const node of inside(owner)) {
      const span = reader.span(node)
      if (!span) continue
      const [start, end] = span
      const linked = node.tag === "video" && !apart.has(node) && reader.hasAudio(node)
      const shown = node.tag === "captions" ? captions : pictures
      if (node.tag !== "audio") shown.push({ node, owner, start, end, side: "video", linked })
      if (node.tag === "audio" || linked) sounds.push({ node, owner, start, end, side: "audio", linked })
    }
    if (pictures.length > 0) seen.push(ownedBy(owner, pictures))
    if (captions.length > 0) {
      const owned = ownedBy(owner, captions)
      // What goes under captions must not go under the whole sequence.
      seen.push(pictures.length > 0 ? { ...owned, source: undefined, areWithin: true } : owned)
    }
    if (sounds.length > 0) heard.push(ownedBy(owner, sounds))
  }
  return { seen, heard }
}

/** What stands in a sequence lies on the sequence's lane. A group is one clip. */
const inside = (owner: SceneNode) => (owner.tag === "sequence" ? owner.nodeChildren() : [owner])

/** Captions have lanes of their own above the pictures, except where a picture paints over them. */
function captionsApart(seen: readonly Owned[]): { pictures: readonly Owned[]; captions: readonly Owned[] } {
  const isCaption = ({ clips }: Owned) => clips.every(({ node }) => node.tag === "captions")
  if (!seen.some(isCaption)) return { pictures: seen, captions: [] }
  const above = new Skyline<true>()
  const onTop = new Set<Owned>()
  for (const owned of seen.toReversed()) {
    if (owned.areWithin || (isCaption(owned) && above.isBare(owned))) onTop.add(owned)
    else above.cover(owned, true)
  }
  for (const { clips } of onTop) for (const clip of clips) clip.side = "caption"
  return { pictures: seen.filter((owned) => !onTop.has(owned)), captions: [...onTop].reverse() }
}

/** The lanes of one side; its stack is in the order of its owners. */
function filled(side: Side, owners: readonly Owned[], stack: readonly Stacked[]): Lane[] {
  const count = stack.reduce((most, { lane }) => Math.max(most, lane), FEWEST_LANES[side])
  const lanes: Clip[][] = Array.from({ length: count }, () => [])
  owners.forEach(({ clips }, i) => {
    for (const clip of clips) lanes[stack[i]!.lane - 1]!.push(clip)
  })
  return lanes.map((clips, i) => ({
    id: laneId(side, i + 1),
    side,
    n: i + 1,
    clips: clips.sort((a, b) => a.start - b.start || a.end - b.end),
  }))
}

function lanesOf(stack: readonly Stacked[]): Record<string, number> {
  const lanes: Record<string, number> = {}
  for (const { key, lane } of stack) lanes[key] = lane
  return lanes
}
