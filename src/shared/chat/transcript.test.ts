import { expect, test } from "vitest"
import { NEW_CHAT, titleFor } from "./chat"
import { transcriptDigest } from "./digest"
import type { ChatEvent } from "./event"
import { findingCount, findingTime, orderedFindings } from "./findings"
import { emptyTranscript, reduce, type Transcript } from "./fold"
import { readTranscript } from "./read-transcript"
import type { Item, ReviewFinding, ToolItem } from "./transcript"

const said = (id: string, text: string): Item => ({ id, kind: "assistant", text })
const tool = (status: ToolItem["status"]): ToolItem => ({ id: "t", kind: "tool", name: "Read", title: "Read", status })
const fold = (...events: ChatEvent[]) => events.reduce<Transcript>(reduce, emptyTranscript())

test("events build a transcript, and each leaves the one before it as it was", () => {
  const started = fold({ type: "turn.started", turnId: "1" }, { type: "item.started", item: said("a", "Hel") })
  const grown = reduce(started, { type: "item.delta", itemId: "a", text: "lo" })
  expect([started.items, grown.items]).toEqual([[said("a", "Hel")], [said("a", "Hello")]])
  expect(reduce(grown, { type: "item.delta", itemId: "b", text: "!" })).toBe(grown)

  const asking = reduce(grown, { type: "request.opened", request: { id: "q", type: "question", questions: [] } })
  expect(reduce(asking, { type: "request.resolved", requestId: "other", outcome: "answered" })).toBe(asking)
  const stopped = reduce(reduce(asking, { type: "item.started", item: tool("running") }), {
    ...{ type: "turn.completed", turnId: "1", status: "interrupted" },
  })
  expect(stopped).toEqual({ items: [said("a", "Hello"), tool("failed")], pending: null, turnId: null })
})

test("a file reads back without what a fall tore, and tells of a turn without an end", () => {
  const review = { id: "rv", kind: "review", projectId: "p", trigger: "auto", status: "running", at: 1, stage: "check" }
  const lines = [
    { type: "turn.started", turnId: "1", user: { id: "u", kind: "user", text: "Go" } },
    { type: "item.completed", item: said("a", "first") },
    { type: "item.completed", item: said("a", "last") },
    { type: "item.completed", item: review },
    { type: "item.completed" },
  ]
  const { items, lastTurn } = readTranscript(`${lines.map((line) => JSON.stringify(line)).join("\n")}\n{"type":"it`)
  expect(items.map(({ id }) => id)).toEqual(["u", "a", "rv"])
  expect(items[1]).toEqual(said("a", "last"))
  expect(items[2]).toMatchObject({ status: "failed", error: expect.stringContaining("Pelmor closed") })
  expect(items[2]).not.toHaveProperty("stage")
  expect(lastTurn).toEqual({ id: "1" })
  expect(readTranscript("")).not.toHaveProperty("lastTurn")
})

test("the first format is still read", () => {
  const lines = [
    { type: "turn", state: "start", at: 1 },
    { type: "user", text: "Go", at: 1 },
    ...["a", "b", "c"].map((id) => ({ type: "tool", id, name: "mcp__pelmor__capture", input: { path: "x" } })),
    { type: "tool-result", id: "a", output: "fine" },
    { type: "tool-result", id: "b", output: "bad", error: true },
    { type: "tool-result", id: "gone", output: "?" },
    { type: "notice", text: "Queued — it will be sent when the current turn ends." },
    { type: "turn", state: "end", ok: false, error: "Interrupted" },
  ]
  const { items, lastTurn } = readTranscript(lines.map((line) => JSON.stringify(line)).join("\n"))
  const tools = items.filter((item) => item.kind === "tool")
  expect(tools.map(({ title, output, status }) => [title, output, status])).toEqual([
    ["capture", "fine", "done"],
    ["capture", "bad", "failed"],
    ["capture", undefined, "failed"],
  ])
  expect([items.length, lastTurn]).toEqual([4, { id: "v1-1", status: "interrupted" }])
})

test("a conversation is written out with its end in full", () => {
  const long = Array.from({ length: 41 }, (_, n): Item => ({ id: `${n}`, kind: "user", text: "x".repeat(500) }))
  const [first, second] = transcriptDigest(long).split("\n")
  expect([first?.length, second?.length]).toEqual([406, 506])
  const changes: Item = { id: "c", kind: "changes", projectId: "p", files: [], undone: true }
  const file = { path: "index.tsx", status: "added", added: 1, removed: 0 } as const
  expect(transcriptDigest([{ ...changes, files: [file] }])).toBe(
    "CHANGED FILES: index.tsx (the user undid these changes)",
  )
  expect(transcriptDigest(Array(40).fill(said("a", "y".repeat(3999))))).toHaveLength(60_001)
})

test("names and findings are worded", () => {
  expect([titleFor(" \n "), titleFor("a\n  b"), titleFor("x".repeat(80)).length]).toEqual([NEW_CHAT, "a b", 60])
  expect(titleFor(`${"x".repeat(57)}👋🏽👋🏽`)).toBe(`${"x".repeat(57)}…`)
  expect([null, 3, 72.5, 9.96, 119.97].map(findingTime)).toEqual(["Whole edit", "0:03", "1:12.5", "0:10", "2:00"])
  const finding = (severity: ReviewFinding["severity"], time: number | null): ReviewFinding => ({
    ...{ severity, time, type: "audio", problem: "p", fix: "f" },
  })
  const found = [finding("minor", 1), finding("major", 9), finding("major", null), finding("minor", null)]
  expect(orderedFindings(found)).toEqual([2, 1, 3, 0].map((n) => found[n]))
  expect([findingCount(found), findingCount(found.slice(0, 1)), findingCount([])]).toEqual([
    "2 major, 2 minor",
    "1 minor",
    "",
  ])
})
