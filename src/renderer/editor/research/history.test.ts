/*
 * Checks researchHistory with one mixed example: a chat without runs, a chat with two, a run whose
 * chat is gone and a run that names none.
 */
import { expect, test } from "vitest"
import type { RunSummary } from "../../../shared/research/run"
import { researchHistory } from "./history"

test("each chat is one entry with all of its runs, and runs without a chat stand alone", () => {
  const run = (id: string, startedAt: number, topics: number, chatId?: string): RunSummary => ({
    ...{ id, startedAt, topics, durationMs: 0, status: "done", label: "Claude Code" },
    ...(chatId && { chatId }),
  })
  const chats = [
    { id: "c2", title: "Setup", updatedAt: 900, running: true },
    { id: "c1", title: "Topics", updatedAt: 500 },
  ]
  // The two runs of c1 add up to 4 + 8 = 12 topics. It stands at 500, as its update is later than
  // its newest run at 400. No chat has the id "gone", so r0 stands alone at its own start, and its
  // entry carries no chatId.
  const runs = [run("r3", 400, 4, "c1"), run("r1", 100, 8, "c1"), run("r0", 50, 6, "gone"), run("r-1", 10, 3)]
  expect(researchHistory(chats, runs)).toEqual([
    { chatId: "c2", title: "Setup", at: 900, running: true, runs: [], topics: 0 },
    { chatId: "c1", title: "Topics", at: 500, runs: ["r3", "r1"], topics: 12 },
    { title: "Research with Claude Code", at: 50, runs: ["r0"], topics: 6 },
    { title: "Research with Claude Code", at: 10, runs: ["r-1"], topics: 3 },
  ])
})
