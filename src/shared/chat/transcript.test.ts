/*
 * Feeds events through `reduce`, one transcript into the next, and checks both the contents and
 * whether the very same object comes back; then checks how titles are cut.
 */
import { expect, test } from "vitest"
import { NEW_CHAT, titleFor } from "./chat"
import type { ChatEvent } from "./event"
import { emptyTranscript, reduce, type Transcript } from "./fold"
import type { Item, ToolItem } from "./transcript"

const said = (id: string, text: string): Item => ({ id, kind: "assistant", text })
const tool = (status: ToolItem["status"]): ToolItem => ({ id: "t", kind: "tool", name: "Read", title: "Read", status })
const fold = (...events: ChatEvent[]) => events.reduce<Transcript>(reduce, emptyTranscript())

test("events build a transcript, and each leaves the one before it as it was", () => {
  const started = fold({ type: "turn.started", turnId: "1" }, { type: "item.started", item: said("a", "Hel") })
  const grown = reduce(started, { type: "item.delta", itemId: "a", text: "lo" })
  expect([started.items, grown.items]).toEqual([[said("a", "Hel")], [said("a", "Hello")]])
  // No item has the id `b`, so the same object must come back: `toBe` would fail on an equal copy.
  expect(reduce(grown, { type: "item.delta", itemId: "b", text: "!" })).toBe(grown)

  const asking = reduce(grown, { type: "request.opened", request: { id: "q", type: "question", questions: [] } })
  expect(reduce(asking, { type: "request.resolved", requestId: "other", outcome: "answered" })).toBe(asking)
  // Any end but "completed" fails the running tool, and the open question goes with the turn.
  const stopped = reduce(reduce(asking, { type: "item.started", item: tool("running") }), {
    ...{ type: "turn.completed", turnId: "1", status: "interrupted" },
  })
  expect(stopped).toEqual({ items: [said("a", "Hello"), tool("failed")], pending: null, turnId: null })
})

test("a chat is named after its first message", () => {
  expect([titleFor(" \n "), titleFor("a\n  b"), titleFor("x".repeat(80)).length]).toEqual([NEW_CHAT, "a b", 60])
  // The cut after 59 UTF-16 units falls inside the first emoji, which takes four from index 57, so
  // it is dropped whole.
  expect(titleFor(`${"x".repeat(57)}👋🏽👋🏽`)).toBe(`${"x".repeat(57)}…`)
})
