/*
 * Checks that probed rates snap to a standard one within 1 %, and that a time finds its frame.
 */
import { expect, test } from "vitest"
import { shownFrame, standardRate } from "./frame-rate"

test.each([
  [30000 / 1001, 29.97],
  [24000 / 1001, 23.976],
  [29.91, 29.97],
  [30.2, 30],
  [240, 240],
  [12.5, undefined],
  [58.7, undefined],
  [1000, undefined],
  [0, undefined],
  [Number.NaN, undefined],
])("a probed rate of %d stands for %d", (probed, standard) => {
  expect(standardRate(probed)).toBe(standard)
})

// 2.033 × 30 is 60.99, so `LATE_FRAME_S` must lift it to 61, yet leave 0.999 s at frame 29.
test.each([
  [0.999, 30, 29],
  [1, 30, 30],
  [0.5, 25, 12],
  // Times that are rounded to the millisecond still mean their frame.
  [2.033, 30, 61],
  [1100, 29.97, 32967],
  [30_000 * (1001 / 30_000), 29.97, 30_000],
  [-1, 30, 0],
])("at %d s of footage at %d a second frame %d is on screen", (seconds, fps, frame) => {
  expect(shownFrame(seconds, fps)).toBe(frame)
})
