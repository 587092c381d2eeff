import { expect, test } from "vitest"
import { compactCount, evidenceMetrics } from "./evidence"
import { researchHistory } from "./history"
import type { RunSummary } from "./run"

test("counts and measures are short enough for a card", () => {
  const counts = [999, 1000, 1520, 34_000, 999_999, 1_500_000, 2e9, -1500, Number.NaN]
  expect(counts.map(compactCount)).toEqual(["999", "1k", "1.5k", "34k", "1000k", "1.5M", "2B", "-1.5k", ""])
  const row = { url: "", title: "", upvotes: 200, comments: 80, views: null }
  expect(evidenceMetrics({ ...row, source: "hn" })).toEqual(["200 points", "80 comments"])
  expect(evidenceMetrics({ source: "youtube", url: "", title: "", views: 1.2e6, outlier: 4.14 })).toEqual([
    "1.2M views",
    "4.1x the channel's usual",
  ])
})

test("each chat is one entry with all of its runs, and runs without a chat stand alone", () => {
  const run = (id: string, startedAt: number, topics: number, chatId?: string): RunSummary => ({
    ...{ id, startedAt, topics, durationMs: 0, status: "done", label: "Claude Code" },
    ...(chatId && { chatId }),
  })
  const chats = [
    { id: "c2", title: "Setup", updatedAt: 900, running: true },
    { id: "c1", title: "Topics", updatedAt: 500 },
  ]
  const runs = [run("r3", 400, 4, "c1"), run("r1", 100, 8, "c1"), run("r0", 50, 6, "gone"), run("r-1", 10, 3)]
  expect(researchHistory(chats, runs)).toEqual([
    { chatId: "c2", title: "Setup", at: 900, running: true, runs: [], topics: 0 },
    { chatId: "c1", title: "Topics", at: 500, runs: ["r3", "r1"], topics: 12 },
    { title: "Research with Claude Code", at: 50, runs: ["r0"], topics: 6 },
    { title: "Research with Claude Code", at: 10, runs: ["r-1"], topics: 3 },
  ])
})
