/*
 * Checks how `resolvePartEdits` turns edits addressed to the parts of a cut clip into edits of the
 * clip itself. A small scene is mounted anew before each test, and `nodeAt` looks addresses up in
 * it. The tests pass batches built by `set`, `remove` and `split` and compare the edits that come
 * out, or the refusal. Kept ranges and split times are in seconds of the file, while `start` and
 * `end` are on the timeline.
 */
import { beforeEach, expect, test } from "vitest"
import type { SceneNode } from "../../../runtime/scene/node"
import { mount, node } from "../../../runtime/scene/test-tree"
import type { Props } from "../../../shared/source/edits"
import { type EditorEdit, resolvePartEdits } from "./part-edits"

const TALK = "index.tsx:talk"
const part = (index: number) => `${TALK}~${index}`
const set = (source: string, props: Props): EditorEdit => ({ kind: "set", source, props })
const remove = (source: string): EditorEdit => ({ kind: "remove", source })
const split = (index: number, at: number, headEnd?: number): EditorEdit => ({
  kind: "part-split",
  source: part(index),
  at,
  headEnd,
})

/**
 * Filled before each test. The tables are built when the module loads, so their rows can't call
 * it.
 */
let nodeAt: (source: string) => SceneNode | undefined

/** A clip whose parts play at 0–1, 1–2 and 2–4 s, with captions that follow it. */
beforeEach(() => {
  // The file's seconds 1–2 and 3–5 are left out and the rest closes up, so second 5 of the file
  // plays at 2 s.
  const keep = [
    [0, 1],
    [2, 3],
    [5, 7],
  ]
  const clip = node("video", { __source: TALK, keep })
  const captions = node("captions", { __source: "index.tsx:words", follow: "talk" })
  // Its id ends like a part's address, but it is an element of its own.
  const other = node("video", { __source: "index.tsx:take~2" })
  const world = mount(node("stage", {}, node("scene", {}, clip, captions, other)))
  nodeAt = (source) => world.bySource(source)
})

test.each<[string, EditorEdit[], number[][]]>([
  ["removing a part", [remove(part(1))], [[0, 1], [5, 7]]], // biome-ignore format: a table
  ["trimming a head", [set(part(1), { start: 1.25, sourceIn: 2.25, end: 2 })], [[0, 1], [2.25, 3], [5, 7]]], // biome-ignore format: a table
  ["trimming a tail", [set(part(2), { sourceOut: 6.5, end: 3.5 })], [[0, 1], [2, 3], [5, 6.5]]], // biome-ignore format: a table
  ["shortening a part on the timeline", [set(part(2), { end: 3 })], [[0, 1], [2, 3], [5, 6]]], // biome-ignore format: a table
  ["a cut", [split(2, 6)], [[0, 1], [2, 3], [5, 6], [6, 7]]], // biome-ignore format: a table
  ["a cut with a gap", [split(2, 6.5, 5.5)], [[0, 1], [2, 3], [5, 5.5], [6.5, 7]]], // biome-ignore format: a table
])("%s changes the list of its clip", (_name, edits, keep) => {
  expect(resolvePartEdits(edits, nodeAt)).toEqual([{ kind: "keep", source: TALK, keep }])
})

test("parts that only move along write nothing, and neither do captions that follow them", () => {
  // From 1 to 3 is still 2 s long, so the range keeps its end. The first part isn't moved, so the
  // clip's start stays too.
  expect(resolvePartEdits([set(part(2), { start: 1, end: 3 }), set("index.tsx:words", { start: 1 })], nodeAt)).toEqual(
    [],
  )
})

/** Moves parts to these times. */
const moved = (times: Record<number, number>) =>
  Object.entries(times).map(([index, start]) => set(part(Number(index)), { start, end: start + 1 }))
const startsAt = (start: number) => ({ kind: "set", source: TALK, props: { start }, timing: true })

// The clip's start changes only if each part that the batch leaves alone would still land where it
// stood. With part 0 dragged to 1, part 1 would land at 2 instead of 1, so nothing is written.
// When part 0 slides to 0.5 and part 1 loses half a second, part 2 still lands at 2, and the start
// may change.
test.each<[string, EditorEdit[], unknown[]]>([
  ["moves when all of its parts do", [...moved({ 0: 3, 1: 4 }), set(part(2), { start: 5, end: 7 })], [startsAt(3)]],
  ["stays when one part is dragged away", moved({ 0: 1 }), []],
  [
    "starts with its first part when that slides",
    [...moved({ 0: 0.5 }), set(part(1), { start: 1.5, end: 2, sourceIn: 2.5 })],
    [startsAt(0.5), { kind: "keep", source: TALK, keep: [[0, 1], [2.5, 3], [5, 7]] }], // biome-ignore format: a list
  ],
  [
    "stays when its first part goes and the others close up",
    [remove(part(0)), ...moved({ 1: 0 }), set(part(2), { start: 1, end: 3 })],
    [{ kind: "keep", source: TALK, keep: [[2, 3], [5, 7]] }], // biome-ignore format: a list
  ],
])("a cut clip %s", (_name, edits, expected) => {
  expect(resolvePartEdits(edits, nodeAt)).toEqual(expected)
})

test("captions that are given another clip to follow stay when theirs goes", () => {
  const edits = [set("index.tsx:words", { follow: "take~2" }), remove(TALK)]
  expect(resolvePartEdits(edits, nodeAt)).toEqual(edits)
})

test("a clip goes with its last part, and its captions with it", () => {
  // With no range left, the clip itself is removed rather than given an empty list.
  const edits = [0, 1, 2].map((index) => remove(part(index)))
  expect(resolvePartEdits(edits, nodeAt)).toEqual([remove(TALK), remove("index.tsx:words")])
})

test("everything but its times is the clip's", () => {
  // An `end` of 1 is where part 0 ends already, so no change of the list is written beside the
  // volume.
  expect(resolvePartEdits([set(part(0), { volume: -6, end: 1 })], nodeAt)).toEqual([
    { kind: "set", source: TALK, props: { volume: -6 }, keyed: false },
  ])
})

test.each<[EditorEdit, RegExp]>([
  [set(part(1), { playbackRate: 2 }), /cannot change speed on its own/],
  [{ kind: "move", source: part(1), parent: "index.tsx:main" }, /play in the order of its keep list/],
  [{ kind: "wrap", sources: [part(0)], tag: "group" }, /not an element of its own/],
])("a part refuses %j", (edit, sentence) => {
  expect(() => resolvePartEdits([edit], nodeAt)).toThrow(sentence)
})

test("an element whose own id ends like a part's is itself", () => {
  // The lookup finds a plain element at this address, not a part, so both edits pass through
  // unchanged.
  const edits = [set("index.tsx:take~2", { start: 1 }), remove("index.tsx:take~2")]
  expect(resolvePartEdits(edits, nodeAt)).toEqual(edits)
})
