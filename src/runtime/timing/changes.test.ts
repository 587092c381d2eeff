/*
 * Checks that resolving times anew only where something changed gives the same result as resolving
 * everything. Random edits go to one world, an encoder turns them into patches, and a mirror
 * applies those to a second world that notes the touched nodes. After each step its times are
 * resolved twice, from the previous spans and from nothing, and both results are compared by uid.
 */
import { expect, test } from "vitest"
import { createElement, insertNode, setProp } from "../host/renderer"
import { SceneEncoder } from "../patch/encoder"
import { Mirror } from "../patch/mirror"
import type { SceneNode } from "../scene/node"
import { World } from "../scene/world"
import type { MediaLookup } from "./media-lookup"
import { resolveWorld } from "./resolve"
import { Spans } from "./spans"

const media: MediaLookup = {
  // The length of the name sets that of the file: "a.mp4" lasts 10 s, "long.mp4" 16 s.
  info: (src) => ({ duration: src.length * 2 }),
  sync: (reference, clip) =>
    clip === "long.mp4" ? { error: "Too weak." } : { offset: reference.length, confidence: 1 },
  transcript: () => ({ segments: [{ text: "one", words: [{ text: "one", start: 0, end: 7 }] }] }),
}

const TAGS = [
  "group",
  "sequence",
  "rect",
  "video",
  "audio",
  "text",
  "lottie",
  "image",
  "captions",
  "html",
  "solidPaint",
]

// biome-ignore format: ranges
const KEEPS = [[[0, 1]], [[0, 1], [2, 4]], [[3, 5], [6, 7], [8, 9]]]

const VALUES: Record<string, unknown[]> = {
  // Some lie between frames, and some less than a frame from another one.
  start: [undefined, 1, 4, 1.95, 4.016],
  end: [undefined, 5, 9, 1.96, 4.01],
  sourceIn: [undefined, 1, 0.95],
  sourceOut: [undefined, undefined, 3.02],
  playbackRate: [undefined, 1, 2],
  src: [undefined, "a.mp4", "long.mp4"],
  keep: [undefined, ...KEEPS],
  loop: [undefined, true],
  clipPath: [undefined, true],
  syncTo: [undefined, undefined, "1", "2", "3"],
  follow: [undefined, undefined, "1", "2", "3"],
  id: ["1", "2", "3", "4"],
  x: [1, 2],
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])("what a change leaves alone keeps its time, whatever changes (seed %i)", (seed) => {
  const random = randomFrom(seed)
  const pick = <T>(from: readonly T[]): T => from[Math.floor(random() * from.length)]!
  const realm = new World()
  const host = new World()
  host.touched = new Set()
  const encoder = new SceneEncoder(realm.root)
  const mirror = new Mirror(host)
  const stage = createElement("stage")
  const scenes = [createElement("scene"), createElement("scene")]
  insertNode(realm.root, stage)
  for (const scene of scenes) insertNode(stage, scene)

  const change = () => {
    const nodes = [...stage.walk()].filter(
      (node) => node !== stage && node.tag !== "scene" && encoder.nodes.has(node.uid),
    )
    const node = random() < 0.4 || nodes.length === 0 ? createElement(pick(TAGS)) : pick(nodes)
    const name = pick(Object.keys(VALUES))
    setProp(node, name, pick(VALUES[name]!))
    // A node that already has a parent stays there in six of ten cases, so that props also change
    // without a move.
    if (node.parent && random() < 0.6) return
    const holder = pick([...scenes, ...nodes])
    // The fresh group hangs nowhere, which takes the node off the stage. Otherwise the holder
    // mustn't lie within the node, or the tree would close into a circle.
    if (random() < 0.2) insertNode(createElement("group"), node)
    else if (!isWithin(holder, node)) insertNode(holder, node, pick([undefined, ...holder.children]))
  }

  const seen = new Set<SceneNode>()
  let spans = new Spans()
  for (let step = 0; step < 300; step++) {
    // The limit is drawn anew on each turn: the second change comes in two of three cases, and a
    // fourth can't, as random() stays below 1.
    for (let i = 0; i <= random() * 3; i++) change()
    if (mirror.apply(structuredClone(encoder.encode())) === "shape") host.reshape()
    spans = resolveWorld(host.stage, media, new Spans(spans, host.touched))
    // Cleared only after the spans were resolved from it; what is touched next belongs to the
    // following step.
    host.touched.clear()
    // Nodes that have left the tree stay in the set, so a span left over for one of them shows up
    // as a difference.
    for (const node of host.root.walk()) seen.add(node)
    expect(told(spans, seen), `step ${step}`).toEqual(told(resolveWorld(host.stage, media), seen))
  }
  expect(seen.size).toBeGreaterThan(100)
})

function told(spans: Spans, nodes: Iterable<SceneNode>) {
  const { issues, synced, followed, sceneDuration } = spans
  const times = Array.from(nodes, (node) => [node.uid, node.tag, spans.get(node)])
  const byUid = <T>(map: ReadonlyMap<SceneNode, T>) => Array.from(map, ([{ uid }, value]) => [uid, value])
  return {
    times,
    issues: issues.map(({ node, message }) => [node.uid, message]),
    synced: Array.from(synced, ([{ uid }, { to, offset }]) => [uid, to.uid, offset]),
    followed: byUid(followed),
    lengths: byUid(sceneDuration),
  }
}

function isWithin(node: SceneNode | undefined, root: SceneNode): boolean {
  return node !== undefined && (node === root || isWithin(node.parent, root))
}

/** The same numbers between 0 and 1 for the same seed. */
function randomFrom(seed: number): () => number {
  // A seed of 0 would stay 0 for good. The product below stays under 2 ** 53, so no digits are
  // lost.
  let state = seed
  return () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647
  }
}
