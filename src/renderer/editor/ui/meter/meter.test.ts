/*
 * Drives the bars with hand-picked times and widths, so no clock or canvas is needed.
 */
import { expect, test } from "vitest"
import { Ballistics, FLOOR_DB } from "./ballistics"
import { barPitch, barShare } from "./bar"

test("bars rise at once and fall slowly, their peaks more slowly still", () => {
  const bars = new Ballistics()
  bars.take([-12, -30])
  bars.take([-40, -20])
  expect(bars.step(0.05, true)).toBe(true)
  expect([bars.level, bars.peak]).toEqual([
    [-12, -20],
    [-12, -20],
  ]) // prettier-ignore
  bars.step(0.05, true)
  // In 0.05 s the level falls 20 * 0.05 = 1 dB, the peak 6 * 0.05 = 0.3 dB.
  expect([bars.level[0], bars.peak[0]]).toEqual([-13, expect.closeTo(-12.3)])
  // A page that was hidden for long.
  bars.step(5, true)
  // Five seconds count as 0.1 s, so the level falls just 2 dB from -13.
  expect(bars.level[0]).toBe(-15)
})

test("a frame that comes late lifts no bar", () => {
  const bars = new Ballistics()
  expect([bars.step(-1, false), bars.level]).toEqual([false, [FLOOR_DB, FLOOR_DB]])
})

test("what stops playing is gone within a moment, and what comes in late is not shown", () => {
  const bars = new Ballistics()
  bars.take([0, 0])
  bars.step(0.03, true)
  bars.take([0, 0])
  // Each stopped step takes 360 * 0.03 = 10.8 dB: eight lead to -86.4, and the ninth is held at
  // -90.
  const steps = Array.from({ length: 9 }, () => bars.step(0.03, false))
  expect(steps).toEqual([...Array(8).fill(true), false])
  expect([...bars.level, ...bars.peak]).toEqual(Array(4).fill(FLOOR_DB))
})

test("a bar spans 60 dB, and bars stand apart where there is room", () => {
  expect([3, 0, -30, -60, -Infinity].map(barShare)).toEqual([1, 1, 0.5, 0, 0])
  // Wide gaps need 2 * 6 + 4 = 16: 84 gives (84 - 4) / 2 = 40, while 15 gets a gap of 1.
  expect([84, 15].map((width) => barPitch(width, 2))).toEqual([
    { bar: 40, pitch: 44 },
    { bar: 7, pitch: 8 },
  ]) // prettier-ignore
})
