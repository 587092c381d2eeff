/*
 * Checks the plain arithmetic behind the zoom bar and the render bar, without a DOM.
 */
import { expect, test } from "vitest"
import { renderBar } from "./render-bar"
import { jumpTo, zoomThumb } from "./zoom-thumb"

test("the thumb of the zoom bar reaches both ends, however narrow", () => {
  expect(zoomThumb(1000, 100, 100, 0)).toEqual({ left: 0, width: 1000, perPx: 0 })
  expect(zoomThumb(1000, 100, 50, 25)).toMatchObject({ left: 250, width: 500 })
  const narrow = zoomThumb(1000, 1000, 1, 999)
  expect(narrow.left + narrow.width).toBe(1000)
  expect(narrow.perPx * (1000 - narrow.width)).toBeCloseTo(999)
  // The thumb is 500 px wide and 0.1 s is scrolled per pixel: a press at 500 gives (500 - 250) *
  // 0.1 = 25, and one at 0 is clamped up from -25.
  expect([0, 500, 750].map((x) => jumpTo(zoomThumb(1000, 100, 50, 0), x, 50))).toEqual([0, 25, 50])
})

test("the bar below the ruler is red where frames were lost, and has gaps where nothing plays", () => {
  const clips = [[0, 4], [2, 6], [8, 10]] as const // biome-ignore format: short
  const spans = renderBar(clips, [[1, 2]], 0, 9).map(({ start, end, state }) => [start, end, state])
  // Red wins over yellow from 1 to 2, the overlapping clips join up to 6, and the last clip is cut
  // at 9.
  expect(spans).toEqual([[0, 1, "yellow"], [1, 2, "red"], [2, 6, "yellow"], [8, 9, "yellow"]]) // biome-ignore format: short
})
