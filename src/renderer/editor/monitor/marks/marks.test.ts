/*
 * Checks the marks helpers and the braces of the time bar against numbers worked by hand.
 */
import { expect, test } from "vitest"
import { braceAt, withBrace } from "../time-bar/braces"
import { editPoint, type Marks, markedRange, outFrame, withIn, withOut, workAreaMarks, workAreaOf } from "./marks"

const FRAME = 1 / 30

test("a new mark throws out the one that it leaves nothing before", () => {
  // The marked frame is within the range, so Out lands one frame after 1.
  expect(withOut({}, 1, FRAME)).toEqual({ out: 1 + FRAME })
  expect(withIn({ out: 2 }, 3)).toEqual({ in: 3 })
  expect(withIn({ out: 4 }, 3)).toEqual({ in: 3, out: 4 })
  expect(withOut({ in: 5 }, 1, FRAME)).toEqual({ out: 1 + FRAME })
})

test.each<[Marks, length: number, range: [number, number], workArea: [number, number] | undefined]>([
  [{}, 10, [0, 10], undefined],
  [{ in: 2 }, 10, [2, 10], [2, 0]],
  [{ out: 3 }, 10, [0, 3], [0, 3]],
  [{ in: 0 }, 10, [0, 10], undefined],
  [{ in: 8, out: 20 }, 5, [5, 5], [5, 5]],
])("%j mark a part of a scene, and are kept as its work area", (marks, length, [start, end], workArea) => {
  expect(markedRange(marks, length)).toEqual({ start, end })
  expect(workAreaOf(marks, length)).toEqual(workArea)
  // The range goes in, not the work area, whose end of 0 stands for the scene's end. The row of
  // length 5 is left out: its marks were cut to 5 and cannot come back as 8 and 20.
  if (workArea && length === 10) expect(workAreaMarks([start, end], length)).toEqual(marks)
})

test("the last frame and the next cut are found", () => {
  expect(outFrame({ in: 1, out: 2 }, 10, FRAME)).toBe(2 - FRAME)
  // Unsorted and with a duplicate, as neither may matter. The point at the time itself is passed
  // over.
  const cuts = [5, 0, 2, 2, 8]
  expect([editPoint(cuts, 2, true), editPoint(cuts, 2, false), editPoint(cuts, 8, true)]).toEqual([5, 0, undefined])
})

test("braces are taken hold of on their own rows, and leave a frame between them", () => {
  const marks = { in: 2, out: 2.1 }
  const x = (time: number) => time * 100
  // The braces stand at 200 and 210, so 206 is nearer to Out.
  expect([3, 6, 8].map((offset) => braceAt({ x: 203 + offset - 3, y: 12 }, marks, 10, x))).toEqual(["in", "out", "out"])
  expect(braceAt({ x: 200, y: 6 }, marks, 10, x)).toBeUndefined()
  expect(withBrace({ in: 2, out: 4 }, "in", 9, 10, 1)).toEqual({ in: 3, out: 4 })
  expect(withBrace({ in: 2, out: 4 }, "out", 0, 10, 1)).toEqual({ in: 2, out: 3 })
})
