/*
 * Checks at which times an element counts as moving. Each case builds a small tree, resolves its
 * timeline with media that last 60 s, and compares the windows found with fixed scene times.
 */
import { expect, test } from "vitest"
import type { SceneNode } from "../../../runtime/scene/node"
import { mount, node } from "../../../runtime/scene/test-tree"
import { resolveWorld } from "../../../runtime/timing/resolve"
import { motionOf } from "./motion-windows"

/**
 * The holder goes into the scene and the element is what gets measured; they differ only when the
 * element is nested.
 */
function motion(holder: SceneNode, element = holder) {
  const { stage } = mount(node("stage", {}, node("scene", {}, holder)))
  return motionOf(element, resolveWorld(stage, { info: () => ({ duration: 60 }) }))
}

const keys = (...times: number[]) =>
  node("keyframeTrack", { property: "x" }, ...times.map((time) => node("keyframe", { time, value: time })))

/**
 * Starting at 1, the kept ranges play at 1 to 3 and 3 to 7, so keys at file times 11 and 22 land
 * at 2 and 5.
 */
const cut = {
  start: 1,
  keep: [
    [10, 12],
    [20, 24],
  ],
}

test.each<[what: string, element: SceneNode, windows: [what: string, start: number, end: number][]]>([
  ["that stays", node("rect", { start: 2, end: 2.5 }), [["first second", 2, 2.5]]],
  [
    "that comes, moves and goes",
    node(
      "rect",
      { end: 9, transition: { type: "slide", duration: 2 } },
      node("animation", { type: "grow", phase: "out", delay: 1 }),
      keys(2, 4),
      node("animation", { type: "fade", delay: 0.5, duration: 1 }),
      node("animation", { type: "spin", hidden: true }),
      keys(3),
    ),
    [
      ["fade in", 0.5, 1.5],
      ["x keyframes", 2, 4],
      ["grow out", 7, 8],
      ["slide transition out", 8, 10],
    ],
  ],
  [
    "whose keys are in file time",
    node("video", { src: "a", start: 1, sourceIn: 5, end: 9, playbackRate: 2 }, keys(7, 9)),
    [["x keyframes", 2, 3]],
  ],
  ["that is cut", node("video", { src: "a", ...cut }, keys(11, 22)), [["x keyframes", 2, 5]]],
])("an element %s", (_what, element, windows) => {
  expect(motion(element).windows.map(({ what, start, end }) => [what, start, end])).toEqual(windows)
})

test("times are those of the scene, however deep the element is", () => {
  const element = node("rect", { start: 1, end: 9 }, keys(1, 3))
  const group = node("group", { start: 2, playbackRate: 2 }, node("sequence", { start: 1 }, element))
  // The group runs twice as fast from 2, so the element's 1 to 9, shifted by the sequence's 1,
  // becomes 2 + 2/2 = 3 to 2 + 10/2 = 7. Its keys land at 2 + 3/2 and 2 + 5/2.
  expect(motion(group, element)).toEqual({ start: 3, end: 7, windows: [{ what: "x keyframes", start: 3.5, end: 4.5 }] })
})
