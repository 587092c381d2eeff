/*
 * Replays a short history of one file through LatestChanges and checks whose work a last write
 * takes away. Each row begins with the same text and chains its changes, so one change's after is
 * the next one's before. The last column names who lost something, or is undefined where nothing
 * counts as lost.
 */
import { expect, test } from "vitest"
import { LatestChanges, type Writers } from "./latest-changes"

const [claude, codex] = [
  { key: "a", agent: "Claude Code" },
  { key: "b", agent: "Codex" },
]
const text = (...words: string[]) => `<scene>\n${words.map((word) => `  <text>${word}</text>\n`).join("")}</scene>\n`
/**
 * Two agents at once are never taken for one hand, so claude's own change can be lost to them.
 */
const both = [claude, codex]

// Where the write knows the latest change, codex's e is still in the text, so the search stops
// there and the person's missing b counts as left out knowingly.
test.each<[string, [by: Writers, after: string][], by: Writers, now: string | null, of: Writers | undefined]>([
  ["made from an older text", [["person", text("a", "b")]], [claude], text("a", "c"), "person"],
  ["made from the latest one", [[[claude], text("a", "b")]], both, text("a", "b", "c"), undefined],
  ["that undid an agent's own work", [[[claude], text("a", "b")]], [claude], text("a"), undefined],
  ["over a text editor's, or an agent's own work", [[[claude], text("a", "b")]], [claude], text("a", "c"), [claude]],
  ["that another may have made", [[[claude], text("a", "b")]], both, text("a", "c"), [claude]],
  [
    "over several changes of one place",
    [
      [[claude], text("a", "b")],
      [[claude], text("a", "d")],
    ],
    both,
    text("a"),
    [claude],
  ],
  [
    "over the person's and an agent's",
    [
      ["person", text("a", "b")],
      [[codex], text("a", "b", "e")],
    ],
    [claude],
    text("a", "c"),
    "person",
  ],
  [
    "that knows the latest change",
    [
      ["person", text("b")],
      [[codex], text("b", "e")],
    ],
    [claude],
    text("a", "e"),
    undefined,
  ],
  [
    "of what was lost before",
    [
      ["person", text("a", "b")],
      [[claude], text("a", "c")],
    ],
    [claude],
    text("a", "d"),
    undefined,
  ],
  ["that removes the file", [["person", text("a", "b")]], [], null, "person"],
])("a write %s", (_what, changes, by, now, of) => {
  const latest = new LatestChanges()
  let before = text("a")
  for (const [by, after] of changes) {
    latest.note("x", { before, after, by })
    before = after
  }
  const lost = latest.takeLost(by, "x", now, "x.tsx")
  expect(lost?.of).toEqual(of)
  if (lost) expect(lost.patch).toMatch(/^--- x.tsx\n.*\n\+ /s)
  // A loss is told of once: takeLost drops the lost changes from the history.
  expect(latest.takeLost(by, "x", now, "x.tsx")).toBeUndefined()
})
