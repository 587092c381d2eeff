/*
 * Checks how readNumber tells decimal signs from grouping, and when typedNumber has something to
 * write.
 */
import { expect, test } from "vitest"
import { readNumber, typedNumber } from "./number"

// A single comma is a decimal sign, so "1,234" is 1.234; with both signs, the last one is.
test.each([
  ["0,5", 0.5],
  ["-2,75", -2.75],
  ["\u22122.75", -2.75],
  [" 12.3456 ", 12.3456],
  ["1.234,5", 1234.5],
  ["1,234.5", 1234.5],
  ["1\u202f234,5", 1234.5],
  ["1.234.567", 1_234_567],
  ["1,234", 1.234],
  ["1.2.3", undefined],
  ["12,34,567.5", 1_234_567.5],
  ["０．５", 0.5],
  ["1e3", 1000],
  ["", undefined],
  ["2s", undefined],
  ["a half", undefined],
])("%j is read as %s", (text, expected) => expect(readNumber(text)).toBe(expected))

// Words behind the number are passed over here, while readNumber refuses "2s".
test.each([
  [" 33.3 ", "33.3", undefined],
  ["abc", "33.3", undefined],
  ["40 px", "33.3", 40],
  ["-2,75 dB", "0.0", -2.75],
  ["33.3", "40.0", 33.3],
])("typing %j over %j writes %s", (text, opened, expected) => {
  expect(typedNumber(text, opened)).toBe(expected)
})
