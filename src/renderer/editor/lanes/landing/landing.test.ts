/*
 * Checks where new, pasted and copied clips may land, given the clips already there and the lanes
 * that are locked or not targeted. Scenes are derived into video and audio lanes, and the lane
 * states are handed over separately, so one derived scene serves many cases. The tests go from
 * locks and targets, through the search for a free lane and a place among the children of a scene,
 * to pasting, inserting copies and paint order.
 */
import { describe, expect, test } from "vitest"
import { holdsAny, lockedOwners } from "../state/locks"
import { lowestTarget } from "../state/targets"
import { clip, derive } from "../test-scene"
import type { LaneState, Tracks } from "../tracks"
import { freeLane, pastLocks } from "./free-lanes"
import { inPaintOrder, stackSpot } from "./paint-order"
import { insertLanes, pasteLanes } from "./paste-lanes"

const off: LaneState = { target: false }
const locked: LaneState = { locked: true }
const span = (start: number, end: number) => ({ start, end })
const at = (id: string) => `index.tsx:${id}`

/**
 * The video and the sound fill 0 to 8 and the rect only 2 to 4, so a span from 9 to 10 is free on
 * every lane.
 */
const scene = {
  video: clip("video", "video", 0, 8),
  rect: clip("rect", "rect", 2, 4),
  audio: clip("audio", "audio", 0, 8),
  captions: clip("captions", "captions", 0, 8),
}
const tracks = derive(Object.values(scene))
const ids = (nodes: ReadonlySet<{ id?: string }>) => [...nodes].map(({ id }) => id).sort()

test("the lock of either lane holds a video, and all that plays within its owner", () => {
  const inside = clip("audio", "inside", 3, 6)
  const sequence = clip("sequence", "s", 0, 6, {}, [inside])
  const other = clip("rect", "other", 0, 6)
  const all = derive([clip("video", "v", 0, 6), sequence, other])
  const held = lockedOwners(all, { lanes: { A1: locked, A2: locked } })
  expect(ids(held)).toEqual(["s", "v"])
  // The held set names the sequence but not the sound in it, so holdsAny has to find the sound's
  // owner. The rect is on no audio lane and stays free.
  expect([inside, other].map((node) => holdsAny(held, [node]))).toEqual([true, false])
})

test("a cut clip is held with its parts", () => {
  const cut = clip("audio", "cut", 0, 4, {
    src: "a.mp4",
    start: 0,
    keep: [
      [0, 2],
      [3, 5],
    ],
  })
  const scene = derive([cut, clip("rect", "r", 0, 4)])
  expect(holdsAny(lockedOwners(scene, { lanes: { A1: locked } }), [cut])).toBe(true)
})

// A lane is passed over when it is locked as well as when it is off, and with none left there is
// no target.
test.each([
  ["the first", {}, "V1"],
  ["not one that is off", { V1: off }, "V2"],
  ["not a locked one", { V1: locked, V2: off }, "V3"],
  ["none", { V1: off, V2: off, V3: off }, undefined],
])("what is pasted goes to the lowest lane that takes it: %s", (_name, lanes, lane) => {
  expect(lowestTarget(tracks.video, { lanes })?.id).toBe(lane)
})

// Lanes below the starting one are not tried, even when they are free: from 2 the answer is 2, not
// 1. When no lane from there on has room, a new one is given.
test.each([
  ["over both taken lanes", 1, span(2, 3), 3],
  ["beside them", 2, span(9, 10), 2],
  ["on a new lane", 4, span(2, 3), 4],
])("a sound finds room %s", (_name, from, time, lane) => {
  expect(freeLane(tracks.audio, from, time)).toBe(lane)
})

describe("a picture lands past locked lanes", () => {
  // All three overlap at first, so they take V1, V2 and V3, but "c" ends at 2 and leaves V3 free
  // after that.
  const three = derive([clip("rect", "a", 0, 4), clip("rect", "b", 0, 4), clip("rect", "c", 0, 2)])
  // A locked lane matters only if the new clip meets something on it, or if it or what it lifts
  // would end up there. From 3 to 3.5 the clip takes V1 and the one there rises to V2, so the lock
  // on V3 does not matter.
  test.each([
    ["nothing is locked", {}, span(1, 2), 1],
    ["over a locked clip", { V2: locked }, span(1, 2), 3],
    ["and it is free there", { V2: locked }, span(5, 6), 1],
    ["over all", { V3: locked }, span(1, 2), 4],
    ["what it lifts may rise there", { V3: locked }, span(3, 3.5), 1],
  ])("%s", (_name, lanes, time, lane) => {
    expect(pastLocks(three.video, { lanes }, 1, time)).toBe(lane)
  })
})

// Only clips that share time with the new one fix its place. From 3 to 5 on lane 1 it meets just
// "high", on lane 3, and so goes before it; from 9 to 10 it meets neither and the spot stays
// empty.
test.each([
  ["over what it covers", 2, span(1, 3), { after: at("low") }],
  ["under what covers it", 1, span(3, 5), { before: at("high") }],
  ["anywhere", 1, span(9, 10), {}],
])("a new clip goes among the children of its scene %s", (_name, lane, time, spot) => {
  const stack = [
    { key: "low", source: at("low"), start: 0, end: 2, lane: 2 },
    { key: "high", source: at("high"), start: 2, end: 4, lane: 3 },
  ]
  expect(stackSpot(stack, lane, time)).toEqual(spot)
})

describe("pasting", () => {
  const paste = (
    lanes: Record<string, LaneState>,
    tag: string,
    time: { start: number; end: number },
    on: Tracks = tracks,
  ) => pasteLanes(on, { lanes }, tag, time, time)

  // A paste that finds no lane returns the kind of lane that was lacking instead of a spot, so a
  // rect reports "video".
  test.each([
    ["a video beside the others", {}, "video", { spot: { before: at("captions") }, asked: { video: 1, audio: 1 } }],
    ["a sound past a locked and an unwanted lane", { A1: locked, A2: off }, "audio", { spot: {}, asked: { audio: 3 } }],
    ["a sound nowhere", { A1: off, A2: off, A3: off }, "audio", "audio"],
    ["a picture nowhere", { V1: locked, V2: locked, V3: locked }, "rect", "video"],
  ])("%s", (_name, lanes, tag, expected) => {
    expect(paste(lanes, tag, span(9, 10))).toEqual(expected)
  })

  // A sound pasted alone needs a targeted lane, but one that comes with a picture only has to
  // avoid locks: A1 is locked, so it goes to A2 although that is off.
  test("a video's sound lies somewhere while no lane is targeted, but on no locked one", () => {
    const lanes = { A1: { ...off, ...locked }, A2: off, A3: off }
    expect(paste(lanes, "video", span(9, 10))).toMatchObject({ asked: { video: 1, audio: 2 } })
  })
})

// A video asks for a lane on each side and captions ask for none. The lanes in use are collected
// once each, although several copies share V2 and A2.
test.each([
  [
    "each on the lowest lanes that take it",
    { V1: off, A1: locked },
    ["video", "audio", "rect", "captions"],
    { asked: [{ video: 2, audio: 2 }, { audio: 2 }, { video: 2 }, {}], lanes: new Set(["V2", "A2"]) },
  ],
  ["no lane for a picture", { V1: locked, V2: off, V3: off }, ["rect"], "video"],
  ["no lane for a sound", { A1: off, A2: off, A3: off }, ["audio"], "audio"],
])("inserting copies: %s", (_name, lanes, tags, expected) => {
  expect(insertLanes(tracks, { lanes }, tags, span(9, 10))).toEqual(expected)
})

test("nodes come in the order in which they are painted", () => {
  const [a, b, c] = [clip("rect", "a", 0, 1), clip("rect", "b", 0, 1), clip("rect", "c", 0, 1)]
  const group = clip("group", "g", 0, 1, {}, [b, c])
  derive([a, group])
  // The nodes are handed over out of order. A group comes before its own children, and those keep
  // their order within it.
  expect(inPaintOrder([c, group, a, b])).toEqual([a, group, b, c])
})
