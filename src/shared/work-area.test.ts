/*
 * Checks which start and end a written work area gives, and what replaces parts that can't be
 * read.
 */
import { expect, test } from "vitest"
import { workArea } from "./work-area"

// In [5, 2] the end is raised to the start, which leaves no length.
test.each([
  [undefined, [0, 10]],
  [
    [2, 5],
    [2, 5],
  ],
  [
    [2, 0],
    [2, 10],
  ],
  [
    ["45f", "00:05"],
    [1.5, 5],
  ],
  [
    [undefined, 5],
    [0, 5],
  ],
  [
    ["soon", "later"],
    [0, 10],
  ],
  [
    [5, 2],
    [5, 5],
  ],
  [[2], [0, 10]],
  [
    [1.033, 2.067],
    [31 / 30, 62 / 30],
  ],
])("a scene of 10 s with the work area %j covers %j", (written, covered) => {
  expect(workArea(written, 10, 30)).toEqual(covered)
})
