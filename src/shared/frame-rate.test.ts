import { expect, test } from "vitest"
import { standardRate } from "./frame-rate"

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
