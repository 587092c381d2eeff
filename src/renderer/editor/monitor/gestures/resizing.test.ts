import { expect, test } from "vitest"
import type { Matrix } from "../../../../runtime/draw/box"
import type { SceneNode } from "../../../../runtime/scene/node"
import { node } from "../../../../runtime/scene/test-tree"
import type { Handle } from "./handles"
import { type Held, type HeldWords, keepsShape, type Pull, resized } from "./resizing"
import { turned } from "./rotate"

const PLAIN: Matrix = [1, 0, 0, 1, 0, 0]
const box: Held = { x: 50, y: 60, width: 100, height: 40, own: PLAIN }
/** Half as long again, they take half as many lines. */
const growth: HeldWords["growth"] = ({ fontSize = 20, width = 5 * fontSize }) => [width / 100, width < 150 ? fontSize / 20 : 0.5] // biome-ignore format: short
const words: Held = { ...box, text: { fontSize: 20, isBoxed: false, growth } }
const upright: Held = { ...words, own: [0, 1, -1, 0, 0, 0] }
const pull = (handle: Handle, more: Partial<Pull> = {}): Pull => ({
  handle,
  isCentred: false,
  isProportional: false,
  ...more,
})

test.each<[string, Held, Pull, [number, number], object]>([
  ["to the right", box, pull("r"), [130.4, 5], { x: 50, y: 60, width: 130, height: 40 }],
  ["past its other side", box, pull("r"), [-40, 5], { x: 50, y: 60, width: 1, height: 40 }],
  ["at the left, where the right side stays", box, pull("l"), [10.6, 0], { x: 61, y: 60, width: 89, height: 40 }],
  ["about its middle", box, pull("br", { isCentred: true }), [110, 50], { x: 40, y: 50, width: 120, height: 60 }],
  ["in its shape", box, pull("tl", { isProportional: true }), [50, 0], { x: 50, y: 60, width: 100, height: 40 }],
  [
    "in its shape from a side",
    box,
    pull("b", { isProportional: true }),
    [0, 80],
    { x: 0, y: 60, width: 200, height: 80 },
  ],
  [
    "twice as large as written",
    { ...box, own: [2, 0, 0, 2, 0, 0] },
    pull("r"),
    [120, 0],
    { x: 60, y: 60, width: 120, height: 40 },
  ],
  ["words by a corner", words, pull("br", { isProportional: true }), [153, 60], { x: 50, y: 60, fontSize: 31 }],
  ["words by a side", words, pull("r"), [153.4, 60], { x: 50, y: 60, width: 153 }],
  ["words at the top", words, pull("t"), [0, 12], { x: 50, y: 72 }],
  ["turned words that take fewer lines then", upright, pull("r"), [160, 0], { x: 30, y: 100, width: 160 }],
])("pulled %s", (_name, held, pulled, [x, y], expected) => {
  expect(resized(held, pulled, { x, y })).toEqual(expected)
})

test.each<[string, SceneNode, Handle, [plain: boolean, shift: boolean]]>([
  ["a picture at its corner", node("image"), "br", [true, false]],
  ["a picture at its side", node("image"), "r", [false, true]],
  ["a rectangle", node("rect"), "br", [false, true]],
  ["words", node("text"), "br", [true, true]],
  ["what is told to", node("rect", { keepAspectRatio: true }), "r", [true, true]],
])("%s keeps its shape", (_name, element, handle, kept) => {
  expect([keepsShape(element, handle, false), keepsShape(element, handle, true)]).toEqual(kept)
})

test.each([
  [12.34, false, 12.3],
  [180, false, -180],
  [192.3, false, -167.7],
  [-52, true, -45],
  [-3, true, 0],
])("%f degrees are written as a person would", (degrees, isStepped, written) => {
  expect(turned(degrees, isStepped)).toBe(written)
})
