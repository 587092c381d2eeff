/*
 * Runs the findings on tiny hand-made grids, where boxes, shares and time spans can be worked out
 * by hand.
 */
import { expect, test } from "vitest"
import { bboxArea, findings, isLost, spans } from "./findings"
import type { MaskFrame } from "./mask-file"

/** A frame of 4 by 4 cells, outside but for the named ones. */
function frame(cells: number[], score: number, iou: number): MaskFrame {
  return { field: Int8Array.from({ length: 16 }, (_, i) => (cells.includes(i) ? 1 : -1)), score, iou }
}

test("findings tell where the object is and when it was lost or hardly tracked", () => {
  const frames = [frame([5, 6], 1, 0.9), frame([], 1, 0.9), frame([5], 1, 0.2), null]
  // Cells 5 and 6 are columns 1 and 2 of row 1, so the box ends at 3/4 and 2/4. Frame 10 at 10 fps
  // starts at 1 s, which puts the second entry at 1.1 s.
  expect(findings(frames, 0, 10, 10, 4)).toEqual({
    bbox: [0.25, 0.25, 0.75, 0.5],
    area: 0.125,
    score: 1,
    iou: 0.9,
    lost: [
      [1.1, 1.2],
      [1.3, 1.4],
    ],
    weak: [[1.2, 1.3]],
  })
  expect(findings([null], 0, 0, 30, 4)).toMatchObject({ bbox: null, area: 0, score: 0, iou: 0 })
  // An iou of exactly 0.5 is not weak.
  expect(findings([frame([5], 1, 0.5)], 0, 0, 30, 4).weak).toEqual([])
})

test("an object that the model doesn't believe in is lost, though it has a place", () => {
  const doubted = frame([5], 0, 1)
  expect(isLost(doubted)).toBe(true)
  expect(bboxArea(doubted, 4).bbox).toEqual([0.25, 0.25, 0.5, 0.5])
  expect(spans([doubted, doubted], 0, 3, isLost)).toEqual([[0, 0.667]])
})
