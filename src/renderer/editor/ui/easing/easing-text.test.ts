/*
 * Checks parseEasing on names, curves, springs and steps, and that anything it cannot read, or a
 * curve with too few numbers, comes back as the straight curve.
 */
import { expect, test } from "vitest"
import { parseEasing } from "./easing-text"

test.each([
  [undefined, { mode: "ease", bezier: [0, 0, 1, 1] }],
  ["easeIn", { mode: "ease", bezier: [0.42, 0, 1, 1] }],
  ["cubicBezier(0.1, 0.2)", { mode: "ease", bezier: [0, 0, 1, 1] }],
  ["cubicBezier(0.1, 0.2, .3, 1.2)", { mode: "ease", bezier: [0.1, 0.2, 0.3, 1.2] }],
  ["gentle", { mode: "spring", bounce: 0.5, duration: 628 }],
  ["spring(-0.2, 300)", { mode: "spring", bounce: -0.2, duration: 300 }],
  ["steps(3,true)", { mode: "hold", steps: 3 }],
  ["wobble", { mode: "ease", bezier: [0, 0, 1, 1] }],
])("the easing %s is read", (value, expected) => {
  // Compares only the keys a row lists, so defaults of the other modes go unchecked.
  expect(parseEasing(value)).toMatchObject(expected)
})
