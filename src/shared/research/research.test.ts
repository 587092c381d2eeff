/*
 * Pins down how counts are rounded and how measures are worded.
 */
import { expect, test } from "vitest"
import { compactCount, evidenceMetrics } from "./evidence"

test("counts and measures are short enough for a card", () => {
  // Covers both sides of a unit's edge, a negative count and one that is no number.
  const counts = [999, 1000, 1520, 34_000, 999_999, 1_500_000, 2e9, -1500, Number.NaN]
  expect(counts.map(compactCount)).toEqual(["999", "1k", "1.5k", "34k", "1000k", "1.5M", "2B", "-1.5k", ""])
  // The null views must leave no phrase behind.
  const row = { url: "", title: "", upvotes: 200, comments: 80, views: null }
  expect(evidenceMetrics({ ...row, source: "hn" })).toEqual(["200 points", "80 comments"])
  expect(evidenceMetrics({ source: "youtube", url: "", title: "", views: 1.2e6, outlier: 4.14 })).toEqual([
    "1.2M views",
    "4.1x the channel's usual",
  ])
})
