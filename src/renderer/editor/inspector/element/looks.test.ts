/*
 * Checks the sums behind the turn, flip and shadow controls, and what unrolling a loop takes from
 * the rendered nodes. The scene trees are built by hand, with made-up sources to find the edits
 * by.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { angleOf, offsetsOf } from "./children/shadow-place"
import { renderedBy } from "./unroll"
import { flipped, planFlip, quarterTurned } from "./views/turn"

// The result is wrapped to start at -180 and stay below 180: 90 gives -180 and not 180, and 170 +
// 90 = 260 gives -100.
test.each([
  [0, 90],
  [90, -180],
  [170, -100],
  [-180, -90],
])("a quarter turn on from %d° is %d°", (rotation, expected) => {
  expect(quarterTurned(rotation)).toBe(expected)
})

test.each([
  [{}, { scaleX: -1, scaleY: 1 }],
  [{ scale: 2 }, { scaleX: -2, scaleY: 2 }],
  [
    { scaleX: -1, scaleY: 3 },
    { scaleX: 1, scaleY: 3 },
  ],
  // The scale of both sides is the one that shows.
  [
    { scale: 2, scaleX: 5 },
    { scaleX: -2, scaleY: 2 },
  ],
])("%j flips to %j", (props, expected) => {
  // For toEqual an undefined property is the same as a missing one, so this holds that no scale is
  // left beside the two sides.
  expect(flipped(props, "scaleX")).toEqual({ ...expected, scale: undefined })
})

test("a flip turns the keys of both sides into those of each", () => {
  const key = node("keyframe", { __source: "index.tsx:key", time: 1, value: 2, easing: "linear" })
  const track = node("keyframeTrack", { __source: "index.tsx:track", property: "scale" }, key)
  const edits = planFlip(node("rect", { __source: "index.tsx:box" }, track), "scaleX")
  // The new track needs a source before it is written, so that its key can name it as parent. The
  // matcher asks for the prefix in both places, not for the same value.
  const parent = expect.stringMatching("pending:")
  expect(edits.filter(({ kind }) => kind === "insert")).toEqual([
    { kind: "insert", parent: "index.tsx:box", tag: "keyframeTrack", props: { property: "scaleY" }, source: parent },
    { kind: "insert", parent, tag: "keyframe", props: { time: 1, value: 2, easing: "linear" } },
  ])
  // The track that is there becomes the flipped side and its key goes from 2 to -2, while the
  // inserted one keeps 2 for the other side.
  expect(edits).toContainEqual({ kind: "set", source: "index.tsx:track", props: { property: "scaleX" }, keyed: false })
  expect(edits).toContainEqual({ kind: "set", source: "index.tsx:key", props: { value: -2 }, keyed: false })
})

test("a shadow's offsets are read as an angle and a distance, and written back", () => {
  expect(angleOf({ offsetY: 6 })).toEqual({ angle: 90, distance: 6 })
  // At 45 degrees each offset is 6 × 0.7071 = 4.243, rounded to 4.2.
  expect([0, 45, 180].map((angle) => offsetsOf({ angle, distance: 6 }))).toEqual([
    { offsetX: 6, offsetY: 0 },
    { offsetX: 4.2, offsetY: 4.2 },
    { offsetX: -6, offsetY: 0 },
  ])
})

test("a loop unrolls to what each pass rendered, without what only a build knows", () => {
  const pass = (i: number) =>
    node("group", { __loop: "index.tsx:~0", id: i, x: i, onClick: () => {} }, node("text", { __loop: "index.tsx:~0" }))
  const title = node("text", { __loop: "index.tsx:~1", fontSize: 20 }, "Hello")
  const scene = node("scene", {}, pass(0), pass(1), title)
  // The text inside each group bears the same loop mark but is no pass of its own: two passes give
  // two entries, not four.
  expect(renderedBy(scene, "index.tsx:~0")).toEqual([{ props: { x: 0 } }, { props: { x: 1 } }])
  expect(renderedBy(scene, "index.tsx:~1")).toEqual([{ props: { fontSize: 20 }, text: "Hello" }])
})
