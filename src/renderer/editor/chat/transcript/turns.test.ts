/*
 * Tests how items become turns and rows: which calls fold, where a turn begins, and that a second
 * run of the same grouper returns the old objects for what stayed equal.
 */
import { expect, test } from "vitest"
import type { Item, ToolItem } from "../../../../shared/chat/transcript"
import { createGrouper, type Turn, userHistory } from "./turns"

/**
 * The id comes from the text, so user("hi") begins a turn with the key "u-hi".
 */
const user = (text: string, more = {}): Item => ({ id: `u-${text}`, kind: "user", text, ...more })
const tool = (id: string, name = "Read", more: Partial<ToolItem> = {}): ToolItem => {
  return { id, kind: "tool", name, title: name, status: "done", ...more }
}
/**
 * The id is fixed, so replies with different texts are the same row at two moments.
 */
const reply = (text: string): Item => ({ id: "reply", kind: "assistant", text })
const changes: Item = { id: "c", kind: "changes", projectId: "p", files: [] }
const review = (id: string): Item => ({
  ...{ id, kind: "review", projectId: "p", trigger: "auto", status: "passed", at: 0 },
})
const keys = ({ parts }: Turn) => parts.map(({ key }) => key)

// The notice comes before any message and lands in "start". The three reads fold under the first
// one's id, the question leaves no row, and the changes go to the turn itself.
test("quiet calls fold, and what didn't change stays the same object", () => {
  const group = createGrouper()
  const notice: Item = { id: "n", kind: "notice", level: "info", text: "Hello" }
  const quiet = [tool("1"), tool("2"), tool("3"), tool("ask", "AskUserQuestion")]
  const items = [notice, user("hi"), ...quiet, tool("edit", "Edit"), reply("a"), changes]
  const before = group(items)
  expect(before.map(keys)).toEqual([["n"], ["calls:1", "edit", "reply"]])
  expect(before.map((turn) => [turn.key, turn.changes])).toEqual([
    ["start", undefined],
    ["u-hi", changes],
  ])
  // Every item but the reply is the same object as before, so just the second turn and its last
  // part are new.
  const after = group(items.map((item) => (item.id === "reply" ? reply("ab") : item)))
  expect(after[0]).toBe(before[0])
  expect(after[1]).not.toBe(before[1])
  expect(after[1]!.parts.map((part, i) => part === before[1]!.parts[i])).toEqual([true, true, false])
})

// A running call or one with pictures isn't quiet, which leaves fewer than the three in a row that
// fold. A steering message becomes a row and opens no turn.
test.each([
  ["one still runs", [tool("1"), tool("2"), tool("3", "Read", { status: "running" })], ["1", "2", "3"]],
  [
    "one has pictures",
    [tool("1"), tool("2"), tool("3", "Look", { images: [{ mediaType: "image/png", data: "a" }] }), tool("4")],
    ["1", "2", "3", "4"],
  ],
  ["a message goes into the turn", [tool("1"), user("now", { steer: true })], ["1", "u-now"]],
])("while %s, each shows by itself", (_when, items, shown) => {
  expect(createGrouper()([user("hi"), ...items]).map(keys)).toEqual([shown])
})

// The handed-on message opens the second turn, yet the history skips it for its origin and the
// last one for being blank.
test("what the app hands on begins a turn, but isn't the person's own message", () => {
  const items = [
    user("Make it"),
    changes,
    review("r1"),
    review("r2"),
    user("Fix these", { origin: "review" }),
    user(" "),
  ]
  const [first, second] = createGrouper()(items)
  expect([first!.reviews.map(({ id }) => id), keys(first!), second!.user?.text]).toEqual([
    ["r1", "r2"],
    [],
    "Fix these",
  ])
  expect(userHistory(items)).toEqual(["Make it"])
})
