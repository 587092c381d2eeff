/*
 * Checks what hosts ask before a draw: the size and scale of a node's box, the step its raster
 * scale rounds up to, and how far transitions reach. The box tests build a small tree and resolve
 * its spans first, since `drawnBox` reads its clocks from them.
 */
import { expect, test } from "vitest"
import { mount, node } from "../scene/test-tree"
import { resolveWorld } from "../timing/resolve"
import { drawnBox, rasterScale } from "./drawn-box"
import { transitionReach } from "./transitions"

const media = { info: () => ({ duration: 100 }) }
const key = (time: number, value: number) => node("keyframe", { time, value })

test("a box grows with all that holds it, for as long as it shows or is held", () => {
  const video = node("video", { end: 4 }, node("keyframeTrack", { property: "scale" }, key(0, 1), key(2, 2)))
  const html = node("html", {}, node("keyframeTrack", { property: "width" }, key(0, 100), key(2, 300)))
  const stage = node("stage", {}, node("scene", {}, node("group", { scale: 1.5 }, video), html))
  const spans = resolveWorld(stage, media)
  expect(drawnBox(video, 0, spans)).toEqual({ width: 1920, height: 1080, scale: 1.5 })
  // The group's 1.5 times the video's own 2 from its last keyframe.
  expect(drawnBox(video, 2, spans)?.scale).toBe(3)
  expect(drawnBox(video, 5, spans)).toBeNull()
  // Past its end at 4 the clip gives null, but a held one keeps its last look.
  expect(drawnBox(video, 5, spans, true)?.scale).toBe(3)
  expect(drawnBox(html, 1, spans)).toEqual({ width: 200, height: 100, scale: 1 })
})

test("a box grows with the adjustment layers of its clip, while they play", () => {
  const video = node("video", { end: 4, scale: 1.5 })
  const layers = [
    node("adjustmentLayer", { scale: 2 }),
    node("sequence", {}, node("adjustmentLayer", { start: 2, scale: 3 })),
  ]
  const scene = node("scene", {}, video, ...layers)
  const world = mount(node("stage", {}, scene))
  const spans = resolveWorld(world.stage, media)
  // At 1 only the first layer plays, 1.5 * 2; at 3 the sequence's layer has started too, and
  // multiplies that by 3.
  expect([1, 3].map((time) => drawnBox(video, time, spans)?.scale)).toEqual([3, 9])
})

// Steps are eighths, rounded up: 1.01 * 8 = 8.08 becomes 9 / 8. A vanished box still gets one
// step, never 0.
test.each([
  ["as it is", { a: 1, b: 0, c: 0, d: 1 }, 1],
  ["a little larger", { a: 1.01, b: 0, c: 0, d: 1 }, 1.125],
  ["turned and doubled", { a: 0, b: 2, c: -2, d: 0 }, 2],
  ["gone", { a: 0, b: 0, c: 0, d: 0 }, 0.125],
])("raster scale %s", (_name, matrix, scale) => {
  expect(rasterScale(matrix)).toBe(scale)
})

test("a clip can be drawn half of the longest transition before its start", () => {
  const clip = (transition?: unknown) => node("rect", { transition })
  expect(transitionReach(node("sequence", {}, clip({}), clip({ duration: "3s" }), clip("long")))).toBe(1.5)
  expect(transitionReach(node("sequence", {}, clip()))).toBe(0)
})
