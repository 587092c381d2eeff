/*
 * Pins down where the wording of ages and sizes changes, with inputs at or next to the limits.
 */
import { expect, test } from "vitest"
import { ago, bytes } from "./texts"

test.each([
  [44, "just now"],
  [45, "1 min ago"],
  [90, "2 min ago"],
  [3599, "60 min ago"],
  [3600, "1 h ago"],
])("%i s are %s", (seconds, text) => {
  // A fixed time, passed in as now, keeps the results independent of the clock.
  const now = Date.parse("2026-06-01T12:00:00Z")
  expect(ago(now - seconds * 1000, now)).toBe(text)
})

test.each([
  [0, "0 KB"],
  [1536 * 1024, "1.5 MB"],
  [10 * 1024 ** 2, "10 MB"],
  [1.5 * 1024 ** 3, "1.5 GB"],
])("%i bytes are %s", (count, text) => expect(bytes(count)).toBe(text))
