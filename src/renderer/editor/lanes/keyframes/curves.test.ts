/*
 * Checks the curve helpers with small numbers that can be worked out by hand: kinds of easing,
 * handles and their limits, ranges of graphs, speeds and paths. Each test calls pure functions on
 * literal values and shares nothing with the others but the point helper.
 */
import { expect, test } from "vitest"
import type { Bezier } from "../../ui/easing/easing-text"
import {
  dragHandle,
  fitRange,
  handlesOf,
  INTERPOLATIONS,
  interpolationOf,
  movedBy,
  type Point,
  pathOf,
  velocities,
  velocityTop,
  widened,
} from "./curves"

const point = (time: number, value: number): Point => ({ time, value })

test("each kind of interpolation is known again by its easing; springs and steps are of none", () => {
  expect(INTERPOLATIONS.map(({ easing }) => interpolationOf(easing))).toEqual(INTERPOLATIONS.map(({ id }) => id))
  // A curve that isn't the default still counts as a Bezier, while steps match by their exact
  // text, so steps(1) is a hold and steps(4) is nothing.
  expect(["linear", "cubicBezier(0.1, -0.2, 0.3, 1.2)", "spring(0.3,500)", "steps(4)"].map(interpolationOf)).toEqual([
    "linear",
    "bezier",
    undefined,
    undefined,
  ])
})

test("a handle dragged to where it stands changes nothing", () => {
  const [a, b, bezier] = [point(1, 10), point(3, 30), [0.25, 0.1, 0.75, 0.9] as const]
  const handles = handlesOf(a, b, bezier)
  // The first handle stands at 1 + 0.25 * 2 = 1.5 and 10 + 0.1 * 20 = 12.
  expect(handles).toEqual([point(1.5, 12), point(2.5, 28)])
  expect(handles.map((handle, i) => dragHandle(a, b, bezier, i as 0 | 1, handle))).toEqual([bezier, bezier])
})

test.each([
  [1, 0, point(-5, 1.5), [0, 1.5, 0.7, 1]],
  [1, 1, point(5, 100), [0.3, 0, 1, 3]],
  // A flat segment has no heights.
  [0, 0, point(0.5, 9), [0.5, 0, 0.7, 1]],
] as const)("in a segment that rises by %d, handle %d at %j gives %j", (rise, handle, to, expected) => {
  // Time is clamped to 0 and 1, height to -2 and 3; the flat segment keeps the height its handle
  // had.
  expect(dragHandle(point(0, 0), point(1, rise), [0.3, 0, 0.7, 1] as Bezier, handle, to)).toEqual(expected)
})

test("a held point moves as far as the pointer", () => {
  const { time, value } = movedBy(point(1, 100), point(1.02, 104), point(1.52, 114))
  expect([time, value]).toEqual([expect.closeTo(1.5), 110])
})

// The padding is 12% of the spread, so 150 to 180 gets 3.6 below, but its top stays at 180,
// already past the bound of 100. A single value gets a quarter of itself on both sides, whatever
// the bounds.
test.each([
  [[0, 100], {}, { low: -12, high: 112 }],
  [[0, 100, Number.NaN], { min: 0, max: 100 }, { low: 0, high: 100 }],
  [[150, 180], { min: 0, max: 100 }, { low: expect.closeTo(146.4), high: 180 }],
  [[100], { min: 0, max: 100 }, { low: 75, high: 125 }],
  [[], {}, { low: -1, high: 1 }],
])("a graph of %j within %j shows %j", (values, bounds, range) => {
  expect(fitRange(values, bounds)).toEqual(range)
})

test("a graph's range grows as long as it shows the same row", () => {
  const first = widened(undefined, { low: 0, high: 1 }, "clip/x")
  const grown = widened(first, { low: -1, high: 0.5 }, "clip/x")
  expect(grown.range).toEqual({ low: -1, high: 1 })
  expect(widened(grown, { low: 0, high: 1 }, "clip/y").range).toEqual({ low: 0, high: 1 })
})

test("speeds are measured between samples, and a still prop has a scale, too", () => {
  expect(velocities([0, 1, 3], 0.5)).toEqual([2, 4])
  // The top is 1.15 * 4 = 4.6, and a top of zero becomes 1.
  expect([velocityTop([2, -4]), velocityTop([0])]).toEqual([expect.closeTo(4.6), 1])
  expect(pathOf([[0, 1], [2.25, 3]])).toBe("M0.0,1.0L2.3,3.0") // biome-ignore format: short
})
