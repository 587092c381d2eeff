/*
 * Checks the plain functions behind the research page: which run it opens with, and how moments,
 * durations, sources and methods are worded. Dates are built from local parts and a locale is
 * passed wherever the wording depends on one, so the results hold in any time zone and language.
 */
import { expect, test } from "vitest"
import type { Evidence, RunSummary } from "../../../shared/research/run"
import { openingRun } from "./opening-run"
import { evidenceDate, evidenceFacts, methodLine, runDate, sourceCounts, took } from "./wording"

const run = (id: string, status: RunSummary["status"], topics = 0): RunSummary => ({
  ...{ id, status, topics, startedAt: 0, durationMs: 0, label: "" },
})

// A finished run with topics wins over failed or canceled ones listed ahead of it, and the first
// of those is named as unfinished. Without such a run the first one shows and nothing is named.
test.each([
  [[], undefined, undefined],
  [[run("b", "canceled"), run("a", "done", 8)], "a", "b"],
  [[run("c", "failed"), run("b", "canceled"), run("a", "done", 8)], "a", "c"],
  [[run("b", "failed"), run("a", "canceled")], "b", undefined],
  [[run("b", "done"), run("a", "done", 8)], "a", undefined],
])("%j begins with %s and names %s", (runs, shown, unfinished) => {
  const opening = openingRun(runs)
  expect([opening.shown?.id, opening.unfinished?.id]).toEqual([shown, unfinished])
})

test("moments are told as people say them", () => {
  const now = new Date(2026, 10, 10, 12).getTime()
  // Months count from zero, so the 10 in second place is November.
  const at = (...date: [number, number, number, number, number]) => runDate(new Date(...date).getTime(), now, "en-GB")
  expect([at(2026, 10, 10, 9, 17), at(2026, 10, 9, 18, 30)]).toEqual(["Today, 09:17", "Yesterday, 18:30"])
  expect([at(2026, 10, 3, 18, 30), at(2025, 10, 3, 18, 30)]).toEqual(["3 Nov, 18:30", "3 Nov 2025, 18:30"])
  expect(runDate(new Date(2026, 10, 10, 9, 17).getTime(), now, "en-US")).toMatch(/^Today, 9:17\sAM$/)
  // 59 600 ms rounds to 60 s, which is no longer below 60 and so reads as "1 min"; 294 s is 4.9
  // minutes.
  expect([45_000, 59_600, 294_000].map(took)).toEqual(["45 s", "1 min", "5 min"])
  // The year is left out only for the current one, which evidenceDate takes from the real clock.
  const year = new Date().getFullYear()
  expect([`${year}-11-02`, "2019-11-02", "soon", null].map((date) => evidenceDate(date, "en-GB"))).toEqual([
    "2 Nov",
    "2 Nov 2019",
    "soon",
    "",
  ])
})

test("a topic's sources are counted, and each says what was measured", () => {
  const row = (source: Evidence["source"], more = {}): Evidence => ({ source, url: "", title: "", ...more })
  const evidence = [row("web"), row("hn"), row("youtube"), row("web")]
  // The order is that of the fixed source list, not of the evidence, and sources without a row are
  // left out.
  expect(sourceCounts({ evidence })).toEqual([
    { source: "youtube", count: 1 },
    { source: "hn", count: 1 },
    { source: "web", count: 2 },
  ])
  expect(evidenceFacts(row("reddit", { upvotes: 1520, note: "top answer agrees" }))).toEqual([
    "1.5k upvotes",
    "top answer agrees",
  ])
})

// Months are tried before weeks, and weeks before days: 90 is 3 × 30, 14 is 2 × 7, and 365 divides
// by neither.
test.each([
  [30, "last 1 month"],
  [90, "last 3 months"],
  [14, "last 2 weeks"],
  [365, "last 365 days"],
  [1, "last 1 day"],
])("a window of %i days reads %s", (windowDays, words) => {
  const sources = { youtube: true, reddit: false, hn: false, x: true, web: true }
  const method = { sources, windowDays, topicCount: 10, subreddits: [], competitors: [], keywords: [], formats: "" }
  expect(methodLine(method)).toBe(`YouTube, X, Web · ${words} · 10 topics`)
})
