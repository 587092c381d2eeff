/*
 * Checks that typedNumber gives undefined for text that is unchanged but for blanks, or no number.
 */
import { expect, test } from "vitest"
import { typedNumber } from "./number"

test.each([
  [" 33.3 ", "33.3", undefined],
  ["abc", "33.3", undefined],
  ["40 px", "33.3", 40],
  ["33.3", "40.0", 33.3],
])("typing %j over %j writes %s", (text, opened, expected) => {
  expect(typedNumber(text, opened)).toBe(expected)
})
