import { expect, test } from "vitest"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import { node } from "../../../../runtime/scene/test-tree"
import { type Hints, type Lane, renameKey, type SceneReader, type Tracks } from "../tracks"
import { deriveTracks } from "./derive-tracks"
import { keepClips } from "./keep-clips"

/** Times stand in the props, and a file whose name says so is silent. */
const reader: SceneReader = {
  span: ({ props: { from, to } }) => (typeof from === "number" ? [from, to as number] : undefined),
  hasAudio: ({ tag, props: { src } }) => tag === "video" && src !== "silent.mp4",
}

function clip(tag: string, id: string, from: number, to: number, props: Props = {}, ...children: SceneNode[]) {
  return node(tag, { id, __source: `index.tsx:${id}`, from, to, ...props }, ...children)
}

const rect = (id: string, from: number, to: number) => clip("rect", id, from, to)
const sound = (id: string, from: number, to: number, props?: Props) => clip("audio", id, from, to, props)
const video = (id: string, from: number, to: number, props?: Props) =>
  clip("video", id, from, to, { src: "a.mp4", ...props })
const words = (id: string, from: number, to: number) => clip("captions", id, from, to)

const derive = (clips: SceneNode[], hints?: Hints) => deriveTracks(node("scene", {}, ...clips), reader, hints)

/** "a b | c | " for three lanes, the first one first. */
const written = (lanes: readonly Lane[]) =>
  lanes.map(({ clips }) => clips.map((each) => each.node.id).join(" ")).join(" | ")

const placed = (lanes: Record<string, number>): Hints => ({
  placed: { video: Object.fromEntries(Object.entries(lanes).map(([id, lane]) => [`index.tsx:${id}`, lane])) },
})

test.each([
  ["an empty scene has three lanes", [], " |  | "],
  ["clips that touch share a lane", [rect("a", 0, 5), rect("b", 5, 9), rect("c", 2, 6)], "a b | c | "],
  ["of two clips at one time the later paints over", [rect("a", 0, 5), rect("b", 0, 5)], "a | b | "],
  ["four at one time take four lanes", ["a", "b", "c", "d"].map((id) => rect(id, 0, 5)), "a | b | c | d"],
  ["one that takes over shares the lane", [rect("a", 0, 5), rect("b", 4, 9)], "a b |  | "],
  ["one that comes first and paints over does not", [rect("b", 4, 9), rect("a", 0, 5)], "b | a | "],
  ["neither does one that ends with the other", [rect("a", 0, 5), rect("b", 2, 5)], "a | b | "],
  ["a lane never shows three", [rect("a", 0, 6), rect("b", 2, 8), rect("c", 4, 10)], "a b | c | "],
])("pictures: %s", (_name, clips, lanes) => {
  expect(written(derive(clips).video)).toBe(lanes)
})
