/*
 * Checks the pixel arithmetic of the lanes below the ruler. Layouts from `videoPane` and
 * `audioPane` feed `laneAt` and `scrollToLane`, and scrolling has to give the same results on both
 * sides although their lanes count in opposite directions.
 */
import { expect, test } from "vitest"
import { audioPane, laneAt, panes, scrollToLane, shownPart, videoPane } from "./panes"

test.each([
  [0, 0.5, { captions: 0, video: 198, audio: 163 }],
  [2, 0.5, { captions: 56, video: 167, audio: 133 }],
  [0, 0, { captions: 0, video: 40, audio: 321 }],
  [1, undefined, { captions: 28, video: 164, audio: 164 }],
])("with %i caption lanes and a share of %s the panes fill the height", (captionLanes, split, expected) => {
  // Two caption lanes take 56 and a divider 5, leaving 339: pictures get half of 334, and sounds
  // what remains after another 5 and the mix's 34. A share of 0 is clamped to 0.1, so 39.5 rounds
  // to 40.
  expect(panes(400, captionLanes, split)).toEqual(expected)
})

test("lanes count from the line between pictures and sounds, and scroll within their pane", () => {
  const three = [60, 60, 60]
  // The spare room is as high as the last lane: 180 + 60 - 100 = 140.
  expect(videoPane(three, 100, 0)).toMatchObject({ tops: [40, -20, -80], max: 140 })
  expect(videoPane(three, 100, 999)).toMatchObject({ tops: [180, 120, 60], scroll: 140 })
  expect(audioPane([56, 56, 56], 100, 10)).toMatchObject({ tops: [-10, 46, 102], max: 68 })
})

test.each([
  ["pictures", videoPane, { 299: 1, 239: 2, 120: 3, 110: 4, 340: 1 }],
  ["sounds", audioPane, { 0: 1, 119: 2, 200: 4, [-20]: 1 }],
])("the pointer is over a lane, or over a new one: %s", (_name, pane, expected) => {
  const heights = [60, 60, 60]
  for (const [y, lane] of Object.entries(expected)) expect(laneAt(pane(heights, 300, 0), heights, Number(y))).toBe(lane)
})

test.each([
  ["whole", 20, { top: 0, height: 60 }],
  ["cut at the top", -40, { top: 40, height: 20 }],
  ["cut at the foot", 270, { top: 0, height: 30 }],
  ["out of sight", 310, { top: 0, height: 0 }],
])("a head's controls stay in the part that shows: %s", (_name, top, part) => {
  expect(shownPart(top, 60, 300)).toEqual(part)
})

test("a pane scrolls no further than it takes to show a lane", () => {
  const heights = [60, 60, 60]
  const shown = (layOut: typeof videoPane, scroll: number) =>
    [1, 2, 3].map((n) => scrollToLane(layOut(heights, 100, scroll), n, 60, 100))
  expect(shown(audioPane, 0)).toEqual([0, 20, 80])
  expect(shown(audioPane, 80)).toEqual([0, 60, 80])
  expect(shown(videoPane, 0)).toEqual([0, 20, 80])
  expect(shown(videoPane, 80)).toEqual([0, 60, 80])
  // Showing the foot would take 160 and push the lane's top out of sight, so it stops at 60.
  expect(scrollToLane(audioPane([60, 200], 100, 0), 2, 200, 100)).toBe(60)
})
