/*
 * Checks which heading counts as read, with no headings, above the first, between two, and exactly
 * 8 px below the top.
 */
import { expect, test } from "vitest"
import { currentSection } from "./current-section"

test.each([
  [[], 0, undefined],
  [[300], 0, "a"],
  [[-300, -20, 260], 0, "b"],
  [[-300, -20, 260], 300, "c"],
  [[-300, 8], 0, "b"],
])("with headings at %j and the view at %i, %s is read", (tops, viewTop, id) => {
  const headings = tops.map((top, i) => ({ id: "abc"[i], top }))
  expect(currentSection(headings, viewTop)).toBe(id)
})
