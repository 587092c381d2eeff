/*
 * Checks which source moves and lane numbers `planLaneMove` returns for dragged clips, and how
 * `placeLanes` merges such lanes into earlier ones. Clips and drags are written as short strings:
 * `clips` parses the former, while `plan` parses the latter, runs the planner and prints its edits
 * as one string. A table row therefore compares a string and a record of lanes. The order of a
 * stack matters, because what paints lowest comes first.
 */
import { expect, test } from "vitest"
import type { Side, Stacked } from "../lanes/tracks"
import { type LaneMove, placeLanes, planLaneMove } from "./lane-move"

/** "a1 0-5" is a clip on lane 1 from 0 to 5 s. */
const clips = (...written: string[]): Stacked[] =>
  written.map((text) => {
    // Keys and lanes are one character each and times are whole seconds. Text that doesn't match
    // gives null, and the destructuring throws.
    const [, key, lane, start, end] = /^(\w)(\d) (\d+)-(\d+)$/.exec(text)!
    return { key: key!, source: `index.tsx:${key}`, lane: Number(lane), start: Number(start), end: Number(end) }
  })

/** "b>1" drags a clip to a lane; "a after b" is how an element moves. */
const plan = (side: Side, stack: Stacked[], ...drags: string[]) => {
  // "b>1" gives key b and lane 1, as the number starts after the ">".
  const moves = drags.map((drag): LaneMove => ({ key: drag[0]!, to: Number(drag.slice(2)) }))
  const { edits, lanes } = planLaneMove(side, stack, moves, "index.tsx:main")
  const idOf = (source?: string) => source?.slice("index.tsx:".length)
  const moved = edits.map(({ source, before, after }) => {
    return `${idOf(source)} ${before ? "before" : "after"} ${idOf(before ?? after)}`
  })
  // Several edits are joined by commas in the order of the plan, so "" means that the source stays
  // as it is.
  return [moved.join(), lanes]
}

/**
 * All four overlap, so no two can share a lane: a on lane 3 pushes b to 1 and c to 2.
 */
const OVER = ["a1 0-5", "b2 0-5", "c3 0-5", "d4 0-5"]
/**
 * Neighbours overlap for one second, which lets them share lane 1 head to tail.
 */
const CHAIN = ["a1 0-5", "b1 4-9", "c1 8-13", "d1 12-17"]

test.each<[string, string[], string[], string, Record<string, number>]>([
  ["onto a clip below, and they swap", ["a1 0-5", "b2 1-3"], ["b>1"], "b before a", { a: 2, b: 1 }],
  ["onto a clip above, and they swap", ["a1 0-5", "b2 1-3"], ["a>2"], "a after b", { a: 2, b: 1 }],
  ["past two others", OVER, ["a>3"], "a after c", { a: 3, b: 1, c: 2 }],
  ["down past two", OVER.slice(0, 3), ["c>1"], "c before a", { a: 2, b: 3, c: 1 }],
  ["under a title that stays high", ["a1 0-5", "b2 0-5", "t7 0-5"], ["b>1"], "b before a", { a: 2, b: 1 }],
  ["together", OVER.slice(0, 2), ["a>2", "b>3"], "", { a: 2, b: 3 }],
  ["head to tail, where they share the lane", ["a1 0-5", "b2 4-9"], ["b>1"], "", { b: 1 }],
  ["to share a lane with one that starts later", ["b1 4-9", "a2 0-5"], ["a>1"], "a before b", { a: 1 }],
  ["out of a chain", CHAIN, ["b>2"], "b after c", { b: 2 }],
  [
    "between two, whatever their order",
    ["k1 4-7", "a1 7-9", "c2 8-10", "t2 5-8"],
    ["a>2"],
    "a after t,c after a",
    { a: 2 },
  ],
  [
    "onto one of three in a row, and only that one makes way",
    ["c1 0-3", "d1 3-4", "k1 4-7", "b2 3-5", "t3 2-5"],
    ["t>1"],
    "t after c",
    { t: 1, d: 2, b: 3 },
  ],
  ["where nothing is", ["a1 0-5", "b1 6-9"], ["b>3"], "", { b: 3 }],
])("a clip goes %s", (_name, stack, drags, edits, lanes) => {
  expect(plan("video", clips(...stack), ...drags)).toEqual([edits, lanes])
})

test("sounds swap their lanes, and the source stays", () => {
  expect(plan("audio", clips("a1 0-5", "b2 1-3"), "b>1")).toEqual(["", { a: 2, b: 1 }])
})

test("lanes that were asked for are kept for clips that are still there", () => {
  const placed = { video: { a: 2, gone: 3 }, audio: { a: 4 } }
  // `gone` is dropped because it isn't in the set of present clips; the audio lanes pass through
  // untouched.
  expect(placeLanes(placed, "video", { b: 1 }, new Set(["a", "b"]))).toEqual({ video: { a: 2, b: 1 }, audio: { a: 4 } })
})
