/*
 * Checks how panel changes to a parameter become edits on an element, its tracks or its keys. Most
 * tests build a node, pair it with a definition through paramOf or take a section from sectionsOf,
 * and compare the plan for a given playhead with the expected edits. Whether a track exists, and
 * whether a key lies within the tolerance, decides where a value goes. The last test checks the
 * limits on dragging keys instead.
 */
import { describe, expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import type { ParamDef } from "../../elements/params/param"
import { sectionsOf } from "../../elements/params/sections"
import {
  isOn,
  keysMoved,
  paramOf,
  planClearSection,
  planKeyAt,
  planProps,
  planResetParam,
  planResetSection,
  planStopwatch,
  planToggleEffect,
} from "./param-edits"

const at = (id: string) => ({ __source: `index.tsx:${id}` })
const key = (id: string, time: unknown, value: unknown) => node("keyframe", { ...at(id), time, value })
const track = (property: string, ...keys: ReturnType<typeof node>[]) =>
  node("keyframeTrack", { ...at(property), property }, ...keys)
const set = (id: string, props: object) => ({ kind: "set", source: `index.tsx:${id}`, props, keyed: false })
const remove = (id: string) => ({ kind: "remove", source: `index.tsx:${id}` })
/**
 * Half a frame at 30 fps, which is how far a key may be from the playhead and still count as being
 * there.
 */
const half = (local: number) => ({ local, tolerance: 1 / 60 })
const def = (prop: string, rest: Partial<ParamDef> = {}): ParamDef => ({
  prop,
  label: prop,
  kind: "number",
  isAnimatable: true,
  fallback: 0,
  ...rest,
})

/**
 * The keys stand latest first and one time is a string, so the tests also rely on paramOf reading
 * and sorting times. Each call builds a new tree.
 */
const clip = () =>
  node("video", { ...at("clip"), x: 40, scale: 2 }, track("rotation", key("b", "1s", 20), key("a", 0, 10)))

describe("a new value", () => {
  // "x" has no track, so its value goes on the clip. At 0.5 s both rotation keys are half a second
  // away, far beyond 1/60, so a new key is inserted.
  test.each([
    ["x", 3, [set("clip", { x: 9 })]],
    ["rotation", 1, [set("b", { value: 9 })]],
    [
      "rotation",
      0.5,
      [{ kind: "insert", parent: "index.tsx:rotation", tag: "keyframe", props: { time: 0.5, value: 9 } }],
    ],
  ])("of %s at %d s", (prop, local, edits) => {
    expect(planProps(clip(), half(local), { [prop]: 9 })).toEqual(edits)
  })
})

test("the stopwatch starts with a key of the value as it is", () => {
  // The playhead is rounded before it is written, so 1.00049 becomes 1.
  const [addTrack, addKey] = planStopwatch(paramOf(clip(), def("x")), half(1.00049), 40)
  expect(addTrack).toMatchObject({ parent: "index.tsx:clip", tag: "keyframeTrack", props: { property: "x" } })
  expect(addKey).toMatchObject({ tag: "keyframe", props: { time: 1, value: 40 } })
})

test.each([
  [15, { rotation: 15 }],
  // What counts anyway needs no prop.
  [0, { rotation: undefined }],
])("the stopwatch leaves %d on the clip", (value, props) => {
  // The definition has a fallback of 0 and no reset, so a value of 0 is cleared from the clip
  // while 15 is written out.
  const edits = planStopwatch(paramOf(clip(), def("rotation")), half(1), value)
  expect(edits).toEqual([remove("rotation"), set("clip", props)])
})

test("a flipped clip stays flipped when its scale begins to move or goes back", () => {
  const flipped = node("video", { ...at("clip"), scaleX: -2, scaleY: 2 })
  const scale = sectionsOf(flipped)[0]!.params.find(({ prop }) => prop === "scale")!
  // This parameter writes scaleX and scaleY rather than a prop of its own name, so each gets its
  // own track and first key, with the sign of the flip kept in scaleX.
  const edits = planStopwatch(paramOf(flipped, scale), half(0), 2)
  expect(edits.flatMap((edit) => (edit.kind === "insert" ? [edit.props] : []))).toEqual([
    { property: "scaleX" },
    { time: 0, value: -2 },
    { property: "scaleY" },
    { time: 0, value: 2 },
  ])
  // Neither prop has a track here, so both go back in a single edit.
  expect(planResetParam(paramOf(flipped, scale), half(0))).toEqual([set("clip", { scaleX: -1, scaleY: 1 })])
})

test("a key that is written as a time is found, and goes", () => {
  // Two keys are in the track, so only the key is removed. With a single key the track would go
  // instead.
  expect(planKeyAt(paramOf(clip(), def("rotation")), half(1), 0)).toEqual({
    edits: [remove("b")],
    label: "Remove keyframe",
  })
})

test("a section goes back to what counts, and its keys stay", () => {
  const [motion] = sectionsOf(clip())
  // Each parameter is planned by itself, which is why x and scale come as separate edits. Rotation
  // has a track, so its key at 1 s takes the fallback, and the key at 0 is left alone.
  expect(planResetSection(motion!, half(1))).toEqual([
    set("clip", { x: undefined }),
    set("clip", { scale: undefined }),
    set("b", { value: 0 }),
  ])
})

test("an effect is reset, switched off and on, and taken away; what belongs to the clip is not", () => {
  const owner = node("effect", { ...at("turn"), type: "hueRotate", value: 5 })
  const sections = sectionsOf(node("text", at("title"), owner))
  const [motion, effect] = [sections[0]!, sections.at(-1)!]
  expect(planResetSection(effect, half(0))).toEqual([set("turn", { value: 90 })])
  // The value is already 5, the same as the reset, so there is nothing to write.
  expect(planResetParam(paramOf(owner, def("value", { reset: 5 })), half(0))).toEqual([])
  expect(planToggleEffect(effect)).toEqual([set("turn", { hidden: true })])
  // The section is not built again: isOn reads the owner's props at the time of the call.
  owner.props.hidden = true
  expect([isOn(effect), planToggleEffect(effect)]).toEqual([false, [set("turn", { hidden: undefined })]])
  expect(planClearSection(effect)).toEqual([remove("turn")])
  // A fixed section counts as on and can be neither switched off nor removed.
  expect([isOn(motion), planToggleEffect(motion), planClearSection(motion)]).toEqual([true, [], []])
})

// The whole group gets one clamped distance: keys at 1 and 2 with a high of 4 move by at most 2,
// to 3 and 4. Landing times snap to frames, so 0.5 + 0.51 = 1.01 becomes 1. A key at 6, past the
// high of 4, can't go further but can come back to 5.
test.each([
  [[0.5, 1], -2, {}, [0, 0.5]],
  [[0.5, 1], 0.51, {}, [1, 1.5]],
  [[1, 2], 30, { high: 4 }, [3, 4]],
  [[1, 2], -30, { low: 0.5, high: 4 }, [0.5, 1.5]],
  [[6], 1, { high: 4 }, [6]],
  [[6], -1, { high: 4 }, [5]],
])("keys at %j dragged by %d s within %j land at %j", (times, by, room, expected) => {
  const keys = times.map((from) => ({ key: key("k", from, 0), from }))
  expect(keysMoved(keys, by, 30, room).map(({ time }) => time)).toEqual(expected)
})
