/*
 * Feeds hand-written lines to `readTranscript` and checks what comes back. One test covers the
 * present format with damage at its end and a turn that was broken off, the other the first
 * format, in which calls and results are separate lines.
 */
import { expect, test } from "vitest"
import type { Item } from "../../shared/chat/transcript"
import { readTranscript } from "./read-transcript"

const said = (id: string, text: string): Item => ({ id, kind: "assistant", text })

test("a file reads back without what a fall tore, and tells of a turn without an end", () => {
  // Still running and with a stage, as a review is stored when the app ends in the middle of it.
  const review = { id: "rv", kind: "review", projectId: "p", trigger: "auto", status: "running", at: 1, stage: "check" }
  // The id "a" comes twice, so the later item must replace the earlier one in its place. The last
  // entry lacks its item and must be skipped.
  const lines = [
    { type: "turn.started", turnId: "1", user: { id: "u", kind: "user", text: "Go" } },
    { type: "item.completed", item: said("a", "first") },
    { type: "item.completed", item: said("a", "last") },
    { type: "item.completed", item: review },
    { type: "item.completed" },
  ]
  // The text ends in half a line, which isn't valid JSON and must not spoil the lines before it.
  const { items, lastTurn } = readTranscript(`${lines.map((line) => JSON.stringify(line)).join("\n")}\n{"type":"it`)
  expect(items.map(({ id }) => id)).toEqual(["u", "a", "rv"])
  expect(items[1]).toEqual(said("a", "last"))
  expect(items[2]).toMatchObject({ status: "failed", error: expect.stringContaining("Pelmor closed") })
  expect(items[2]).not.toHaveProperty("stage")
  // No `turn.completed` was written, so there is an id but no status.
  expect(lastTurn).toEqual({ id: "1" })
  expect(readTranscript("")).not.toHaveProperty("lastTurn")
})

test("the first format is still read", () => {
  // Call a succeeds, b fails and c gets no result; the result for "gone" belongs to no call.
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
  // Four items are the user's message and three calls: the queued notice and the stray result
  // leave none. The turn's id is counted, and its status is read from the error text.
  expect([items.length, lastTurn]).toEqual([4, { id: "v1-1", status: "interrupted" }])
})
