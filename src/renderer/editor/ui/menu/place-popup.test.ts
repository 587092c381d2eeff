/*
 * Checks placePopup with plain sizes, without a page; a `maxHeight` returned where the popup fits
 * fails a case too.
 */
import { expect, test } from "vitest"
import { placePopup } from "./place-popup"

/**
 * Leaves 1440 - 4 = 1436 as the right limit and 810 - 26 = 784 as the bottom one. So 1236 is 1436
 * - 200, 484 is 784 - 300 and 749 is 784 - 35.
 */
const window = { width: 1440, height: 810 }

test.each([
  ["stays where it fits", [200, 300], { x: 100, y: 35 }, { x: 100, y: 35 }],
  ["scrolls below a menu bar", [200, 1600], { x: 100, y: 35, minTop: 35 }, { x: 100, y: 35, maxHeight: 749 }],
  ["moves up", [200, 300], { x: 100, y: 700 }, { x: 100, y: 484 }],
  ["scrolls where it is higher than the window", [200, 900], { x: 100, y: 700 }, { x: 100, y: 4, maxHeight: 780 }],
  ["opens at the left of its parent", [200, 100], { x: 1400, y: 35, leftOf: 1200 }, { x: 1000, y: 35 }],
  ["ends at the window's edge", [200, 100], { x: 1400, y: 35 }, { x: 1236, y: 35 }],
  ["opens upward", [200, 900], { x: 10, y: 780, above: true }, { x: 10, y: 4, maxHeight: 776 }],
])("a popup %s", (_name, [width, height], place, expected) => {
  expect(placePopup({ width: width!, height: height! }, place, window)).toEqual(expected)
})
