/*
 * Checks which sections and rows a clip gets, how a stored value turns into the number shown, and
 * which clip a nested element stands for. The helpers build a node and reduce `sectionsOf` to
 * titles or prop names, so the lists compared also pin down the order that panels show.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { type ParamDef, shownNumber } from "./param"
import { clipOf, rowKey, sectionsOf } from "./sections"

/**
 * `addedSection` skips a child without a source address, so each one gets an address here, made
 * from its tag. Two children of one tag would share it, and with it their section id.
 */
const child = (tag: string, props = {}) => node(tag, { __source: `index.tsx:${tag}`, ...props })
const track = (property: string) => node("keyframeTrack", { property })
const titles = (...built: Parameters<typeof node>) =>
  sectionsOf(node(...built)).map(({ title, side }) => `${title} ${side}`)
const rows = (id: string, ...built: Parameters<typeof node>) =>
  sectionsOf(node(...built))
    .find((section) => section.id === id)
    ?.params.map(({ prop }) => prop)

test("a clip lists its picture, then its effects, then its sound with its fades", () => {
  const fade = child("animation", { type: "gain", phase: "out" })
  const slide = node("animation", { __source: "index.tsx:slide", type: "slideUp", phase: "out" })
  const blur = child("effect", { type: "blur" })
  // The fade is the first child but comes last: a `gain` animation belongs to the sound, and the
  // picture's sections go before that.
  expect(titles("video", {}, fade, blur, slide)).toEqual([
    "Motion video",
    "Opacity video",
    "Time Remapping video",
    "Crop video",
    "Blur video",
    "Slide Up Out video",
    "Volume audio",
    "Panner audio",
    "Fade Out audio",
  ])
  // The blur has no section here, since an audio clip leaves out whatever belongs to the picture.
  expect(titles("audio", {}, fade, blur)).toEqual([
    "Time Remapping audio",
    "Volume audio",
    "Panner audio",
    "Fade Out audio",
  ])
})

test.each([
  ["adjustmentLayer", ["Motion"]],
  ["sequence", ["Time Remapping"]],
  ["captions", ["Motion", "Opacity"]],
  ["rect", ["Motion", "Opacity", "Shape", "Crop"]],
  ["text", ["Motion", "Opacity", "Text"]],
  ["marker", []],
])("a %s lists %j", (tag, expected) => {
  expect(sectionsOf(node(tag)).map(({ title }) => title)).toEqual(expected)
})

test("only what the source uses has a row", () => {
  expect(rows("motion", "image")).toEqual(["x", "y", "scale", "rotation", "width", "height"])
  expect(rows("motion", "image", { scaleX: -1 }, track("scaleY"))).toContain("scaleY")
  expect(rows("motion", "captions", { y: 40 })).toEqual(["y", "scale", "rotation"])
  // A group has no size of its own, so not even a written width gets a row.
  expect(rows("motion", "group", { width: 5 })).not.toContain("width")
  expect(rows("text", "text")).not.toContain("background")
  expect(rows("text", "text", { background: "red" })).toContain("backgroundOpacity")
  expect(rows("shape", "rect", { fill: "red" })).toEqual(["fill", "cornerRadius"])
})

test("a row is known again after a build", () => {
  const key = () => {
    // Motion, Opacity, Time Remapping and Crop take the places 0 to 3 of a video, so its first
    // effect is at 4.
    const effect = sectionsOf(node("video", {}, child("effect", { type: "sepia" })))[4]!
    return rowKey(effect, effect.params[0]!)
  }
  expect(key()).toBe("index.tsx:effect|value")
})

const def = (rest: Partial<ParamDef>): ParamDef => ({
  prop: "p",
  label: "P",
  kind: "number",
  isAnimatable: true,
  ...rest,
})

// 15 frames count as half a second. "50%" is no number, so the missing fallback gives 0; NaN isn't
// one either and gives the fallback of 1, times 100.
test.each([
  [{ isTime: true, fallback: 1 }, "15f", 0.5],
  [{ isTime: true, fallback: 1 }, undefined, 1],
  [{}, "50%", 0],
  [{ factor: 100, fallback: 1 }, 0.5, 50],
  [{ factor: 100, fallback: 1 }, Number.NaN, 100],
])("with %j, %j shows as %d", (rest, value, expected) => {
  expect(shownNumber(def(rest), value)).toBe(expected)
})

test("whatever belongs to a clip's look stands for the clip", () => {
  const key = node("keyframe")
  const mask = node("mask")
  const paint = node("solidPaint")
  const clip = node("video", {}, node("keyframeTrack", {}, key), node("effect", {}, mask), paint)
  expect([key, mask, paint, clip].map(clipOf)).toEqual([clip, clip, clip, clip])
  // Without a clip above it, the walk runs off the top of the tree.
  expect(clipOf(node("stroke"))).toBe(undefined)
})
