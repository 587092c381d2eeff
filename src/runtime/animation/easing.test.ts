/*
 * Checks how names and expressions become curves, and the shape of those curves at chosen points,
 * with a straight line for whatever can't be read.
 */
import { expect, test } from "vitest"
import { bezier, easing, type linear, spring } from "./easing"

// At 0.3 of 4 steps, 1.2 rounds down to 1 / 4, or up to 2 / 4 when the jump comes first.
test.each([
  ["easeInOut", 0.5, 0.5],
  ["easeOut", 0.3, bezier(0, 0, 0.58, 1)(0.3)],
  ["cubicBezier( 0.1, 0.7, 0.5, 1 )", 0.3, bezier(0.1, 0.7, 0.5, 1)(0.3)],
  ["steps(4)", 0.3, 0.25],
  ["steps(4,true)", 0.3, 0.5],
  ["spring(0.4)", 0.3, 0.3],
  ["steps(0)", 0.3, 0.3],
  ["cubicBezier(1.2.3,0,0,1)", 0.3, 0.3],
  ["constructor", 0.3, 0.3],
  [7, 0.3, 0.3],
])("%s at %d is %d", (name, at, expected) => {
  expect(easing(name)(at)).toBeCloseTo(expected, 6)
})

test("two eased moves meet where their curves say", () => {
  const out = easing("cubicBezier(0.6,0,1,0.4)")
  const back = easing("cubicBezier(0,0.6,0.4,1)")
  // The two curves mirror each other, so one at 11 / 12 and the other at 1 / 12 meet at 105.
  expect([240 * (1 - out(11 / 12)), 240 * back(1 / 12), 240 * out(4 / 12)].map(Math.round)).toEqual([105, 105, 11])
})

test("springs start at 0, come to rest at 1 and may pass it", () => {
  for (const name of ["gentle", "snappy", "bouncy", "strong"]) {
    const curve = easing(name)
    expect([curve(0), curve(1)]).toEqual([0, 1])
    expect(Math.abs(curve(0.98) - 1)).toBeLessThan(0.01)
  }
  const highest = (curve: typeof linear) => Math.max(...Array.from({ length: 100 }, (_, i) => curve(i / 100)))
  expect(highest(spring(0.4, 500))).toBeGreaterThan(1.05)
  // Without bounce the damping is too strong to pass 1.
  expect(highest(spring(-1, 500))).toBeLessThanOrEqual(1)
  expect(highest(spring(0, 500))).toBeLessThanOrEqual(1)
})
