/*
 * Checks which handle a press takes hold of and which cursor a handle shows, on boxes made by
 * hand, without a monitor.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { cursorOf, pickHandle } from "./handles"

const box = (tag: string, width: number, height: number, scale = 1) => ({
  node: node(tag),
  matrix: [scale, 0, 0, scale, 100, 100] as const,
  width,
  height,
})

// The plain boxes reach from (100, 100) to (300, 200). Scaled by 0.1, one is 20 pixels wide and
// its grips reach only 20 / 4 = 5 inwards, so a press 6 pixels in takes none, while outside they
// still reach 6.
test.each([
  ["a corner", box("rect", 200, 100), [295, 204], "br"],
  ["a side", box("rect", 200, 100), [201, 97], "t"],
  ["just outside of a corner", box("rect", 200, 100), [312, 212], "turn"],
  ["just outside of a frame's corner", box("scene", 200, 100), [312, 212], undefined],
  ["words without a width have no grip at the top", box("text", 200, 100), [201, 97], undefined],
  ["a group", box("group", 200, 100), [300, 200], undefined],
  ["inside of something small, which moves", box("rect", 200, 200, 0.1), [106, 110], undefined],
  ["the edge of something small", box("rect", 200, 200, 0.1), [100, 110], "l"],
  ["outside of something small", box("rect", 200, 200, 0.1), [97, 97], "tl"],
] as const)("what a press takes hold of: %s", (_name, held, [x, y], handle) => {
  expect(pickHandle(held, { x, y })).toBe(handle)
})

test("arrows lie along the way that a handle pulls", () => {
  const upright = box("rect", 300, 100)
  // A quarter turn: the box's x axis points down on the monitor, so its right side is pulled up
  // and down.
  const turned = { ...upright, matrix: [0, 1, -1, 0, 0, 0] as const }
  expect([cursorOf(upright, "r"), cursorOf(turned, "r")]).toEqual(["ew-resize", "ns-resize"])
  expect([cursorOf(upright, "tl"), cursorOf(turned, "tl")]).toEqual(["nwse-resize", "nesw-resize"])
})
