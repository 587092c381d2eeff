/*
 * Checks the place, size and look of a new text for several frames and clicks.
 */
import { expect, test } from "vitest"
import { newTextProps } from "./new-text"

// At font size 100 a click at y 500 gives 500 - 80 = 420, and x stops at 1920 - 220 = 1700.
test.each([
  ["where it was clicked", 1920, 1080, { x: 300, y: 500 }, { x: 300, y: 420, fontSize: 100 }],
  ["within the frame", 1920, 1080, { x: 1910, y: 1075 }, { x: 1700, y: 960, fontSize: 100 }],
  ["across the middle", 1920, 1080, undefined, { x: 192, y: 490, width: 1536, textAlign: "center", fontSize: 100 }],
  ["as large in a larger frame", 3840, 2160, { x: -50, y: 10 }, { x: 0, y: 0, fontSize: 200 }],
])("a new text stands %s", (_name, width, height, at, props) => {
  expect(newTextProps(width, height, at)).toEqual({ ...props, color: "#ffffff" })
})
