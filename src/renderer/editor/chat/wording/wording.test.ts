/*
 * Pins the exact phrases the chat shows for tool calls, agent errors and review findings. Tool
 * items come from one small builder, go through `describeTool` or `summarizeCalls`, and the result
 * is compared with the sentence a person would read. Errors and findings are checked the same way
 * from plain texts and small objects. The cases share constants only, so they can run in any
 * order.
 */
import { expect, test } from "vitest"
import type { ReviewFinding, ToolItem } from "../../../../shared/chat/transcript"
import { explainError } from "./explain-error"
import { findingCount, findingTime, orderedFindings } from "./findings"
import { describeTool, summarizeCalls } from "./tool-words"

/**
 * `more` is spread last, so a row can override the finished status or add fields such as `detail`
 * and `work`.
 */
const call = (name: string, input?: unknown, more: Partial<ToolItem> = {}): ToolItem => {
  return { id: "t", kind: "tool", name, title: name, input, status: "done", ...more }
}
/**
 * Paths under this folder are expected without it: "/w/demo/scenes/intro" reads "scenes/intro".
 */
const DIR = "/w/demo"
const running = { status: "running" } as const
const failed = { status: "failed" } as const

// Each row holds the expected sentence, which is also the test's title, then the call and
// optionally further fields. The `toString` row uses a name that plain objects inherit, so a table
// lookup that accepts inherited keys would find a function there.
test.each<[string, ToolItem, object?]>([
  ["Read index", call("Read", { file_path: "/w/demo/index" }), { file: "index" }],
  ["Read a.md", call("Read", { file_path: "a.md" }, failed)],
  [
    "Editing scenes/intro",
    call("Edit", { file_path: "/w/demo/scenes/intro", new_string: '<text id="title" />' }, running),
    { element: "title", writes: true },
  ],
  [
    "Edited a",
    call("MultiEdit", { path: "a", edits: [{ new_string: "x" }, { new_string: "<rect id='bg'/>" }] }),
    { element: "bg" },
  ],
  ["Ran List files", call("Bash", { command: "ls -la\nmore", description: "List files" })],
  ["Ran ls -la more", call("commandExecution", "ls   -la\nmore")],
  ["Ran cat 'notes 2.md'", call("commandExecution", `/usr/bin/bash -lc "cat 'notes 2.md'"`)],
  ["Edited 2 files", call("fileChange", [{ path: "/w/demo/a" }, { path: "/w/demo/b" }]), { file: undefined }],
  ["Captured 3 frames of intro", call("mcp__pelmor__capture", { id: "intro", times: [0, 1, 2] }), { element: "intro" }],
  ["Capturing a frame of the scene", call("mcp__pelmor__capture", { times: [0] }, failed)],
  [
    "Exporting main to final.mp4",
    call("mcp__pelmor__export", { id: "main", path: "/w/out/final.mp4" }, running),
    { writes: true, element: "main" },
  ],
  ["Checked the project", call("mcp__pelmor__check", {})],
  ["Called script write", call("mcp__pelmor__script_write", {})],
  ["Called script", { ...call("mcp__pelmor__script", { projectId: "mfoh6572" }), detail: "mfoh6572" }],
  ["Called do thing", call("mcp__other__do_thing")],
  ["Called toString", call("mcp__pelmor__toString")],
  [
    "Searched r/youtubers for retention",
    call("mcp__pelmor__reddit", { subreddit: "/r/youtubers", query: "retention" }),
  ],
  [
    "Reading the uploads of @some.one",
    call("mcp__pelmor__youtube", { action: "channel", channel: "https://www.youtube.com/@some.one/videos" }, running),
  ],
  [
    "Read the uploads of a channel",
    call("mcp__pelmor__youtube", { action: "channel", channel: `UC${"a".repeat(22)}` }),
  ],
  ["Edit notes.md", call("edit notes.md"), { kind: "edit", writes: true }],
  ["sh -c 'ls'", call("sh -c 'ls'"), { kind: "other" }],
  [
    "Edited index",
    call("w/demo/index", { filePath: "/w/demo/index", newString: '<text id="a" />' }, { work: "edit" }),
    { file: "index", element: "a", writes: true },
  ],
  ["Searched for 'tide' within ./", call("'tide' within ./", undefined, { work: "search" }), { kind: "search" }],
  ["Read notes.md", call("read", undefined, { detail: "/w/demo/notes.md" }), { kind: "read" }],
])("%s", (line, item, more = {}) => {
  // Rows without a third entry fall back to `{}`, which matches any object, so they check the
  // sentence alone.
  const words = describeTool(item, DIR)
  // Dropping a missing subject keeps `join` from leaving a space after the verb.
  expect([words.verb, words.subject].filter(Boolean).join(" ")).toBe(line)
  expect(words).toMatchObject(more)
})

test("a run of calls is summed up", () => {
  // The failed command counts twice, as one command run and as the one failure: four calls give 2
  // + 1 + 1, and the failure comes on top.
  const calls = [call("Read"), call("Read"), call("Grep"), call("Bash", undefined, failed)]
  expect(summarizeCalls(calls)).toBe("Read 2 files, searched 1 time, ran 1 command, 1 failed")
})

// The last two rows are near misses: "14290" contains "429" but is no rate limit, and a mere
// mention of a model doesn't make it unavailable.
test.each([
  ["Invalid API key. Please run /login", "Claude Code is signed out", "recheck retry"],
  ["API Error: 529 Overloaded", "The service is busy", "retry"],
  ["429 rate_limit_error", "Usage limit reached", "retry"],
  ["prompt is too long: 210000 tokens", "The conversation is too long", "retry new-chat"],
  ["This version of X is too old for Pelmor. Update it.", "Claude Code is too old", "recheck retry"],
  ["error_max_turns", "The agent ran out of steps", "continue"],
  ["The 'x' model is not supported when using Codex with an API key.", "That model is not available", "retry"],
  ["Model metadata for `x` is fine", "The agent stopped with an error", "retry"],
  ["frame 14290 is odd", "The agent stopped with an error", "retry"],
])("%s", (text, title, actions) => {
  // The message in the "too old" row speaks of "X", yet the title has to name Claude Code, as the
  // label here does.
  const explained = explainError(text, { id: "claude", label: "Claude Code", hasModels: true })
  expect([explained.title, explained.actions.join(" ")]).toEqual([title, actions])
})

test("findings are worded, the worst first", () => {
  // Rounding to tenths has to come before the split into minutes: 119.97 becomes 120.0 and reads
  // "2:00", not "1:60".
  expect([null, 3, 72.5, 9.96, 119.97].map(findingTime)).toEqual(["Whole edit", "0:03", "1:12.5", "0:10", "2:00"])
  const finding = (severity: ReviewFinding["severity"], time: number | null): ReviewFinding => ({
    ...{ severity, time, type: "audio", problem: "p", fix: "f" },
  })
  const found = [finding("minor", 1), finding("major", 9), finding("major", null), finding("minor", null)]
  // Major comes before minor, and within each the finding without a time leads. The indices are
  // read after the call, so sorting `found` in place would fail here too.
  expect(orderedFindings(found)).toEqual([2, 1, 3, 0].map((n) => found[n]))
  // A severity with no findings is left out, so an empty list gives an empty string.
  expect([findingCount(found), findingCount(found.slice(0, 1)), findingCount([])]).toEqual([
    "2 major, 2 minor",
    "1 minor",
    "",
  ])
})
