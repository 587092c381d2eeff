/*
 * Fixes the wording of sizes, time left and percentages, above all at the edges: missing, zero,
 * negative and overfull values.
 */
import { expect, test } from "vitest"
import { downloadText, percent, sizeText } from "./download-text"

test.each([
  [undefined, "0 MB"],
  [-5, "0 MB"],
  [400, "1 KB"],
  [120_345_678, "120 MB"],
  [2_340_000_000, "2.3 GB"],
])("%s bytes read %s", (bytes, text) => {
  expect(sizeText(bytes)).toBe(text)
})

// Each row has 550 MB to go. At 550e6 / 3570 bytes a second that takes 3570 s, or 59.5 minutes,
// which must read as 1 h and not as 60 min.
test.each([
  [undefined, ""],
  [0, ""],
  [5e6, " · about 2 min left"],
  [550e6 / 5400, " · about 1 h 30 min left"],
  [550e6 / 3570, " · about 1 h left"],
  [550e6, " · less than a minute left"],
])("at %s bytes a second a download says%s", (rate, left) => {
  expect(downloadText({ received: 120e6, total: 670e6, rate })).toBe(`120 MB of 670 MB${left}`)
})

test("a download of nothing is at 0 %, and one that got more than it should at 100 %", () => {
  expect([percent({ received: 5, total: 0 }), percent({ received: 9, total: 5 })]).toEqual([0, 100])
})
