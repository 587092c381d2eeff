import { expect, test } from "vitest"
import type { ChatEvent } from "../../../../shared/chat/event"
import { openRecorded } from "../../test-program"
import { claudeFolderRule, type OneshotHarness, oneshotClaudeAccess } from "./command-lines"
import { type ParseState, parseOneshotLine } from "./parse-line"
import { oneshotDriver } from "./session"

const shown = (event: ChatEvent) => {
  if (!("item" in event)) return event.type
  const { item } = event
  if (item.kind === "tool") return `${item.title} ${item.status} ${item.detail ?? ""} ${item.output ?? ""}`.trim()
  return "text" in item ? `${item.kind} ${item.text}` : item.kind
}

test.each<[OneshotHarness, object[], string[], Partial<ParseState>]>([
  [
    "claude",
    [
      { type: "system", subtype: "init", session_id: "s1" },
      {
        type: "assistant",
        message: { content: [{ type: "tool_use", id: "1", name: "Bash", input: { command: "ls" } }] },
      },
      { type: "assistant", message: { content: [{ type: "text", text: "inner" }] }, parent_tool_use_id: "1" },
      { type: "user", message: { content: [{ type: "tool_result", tool_use_id: "1", content: "a.txt" }] } },
      {
        type: "result",
        permission_denials: [{ tool_name: "Bash", tool_input: { command: "rm a" } }],
        is_error: true,
        result: "no",
      },
    ],
    ["Bash running ls", "Bash done ls a.txt", "notice Blocked: Bash · rm a"],
    { sessionId: "s1", error: "no" },
  ],
  [
    "opencode",
    [
      { type: "text", sessionID: "s2", part: { text: "Hi" } },
      {
        type: "tool_use",
        part: { tool: "bash", callID: "1", state: { status: "error", input: { command: "ls" }, error: "bad" } },
      },
      { type: "error", error: { data: { message: "over" } } },
    ],
    ["assistant Hi", "bash failed ls bad"],
    { sessionId: "s2", error: "over" },
  ],
  [
    "codex",
    [
      { type: "thread.started", thread_id: "s3" },
      { type: "item.completed", item: { type: "command_execution", command: "ls", aggregated_output: "a.txt" } },
      { type: "item.completed", item: { type: "file_change", changes: [] } },
      { type: "error", message: "over" },
    ],
    ["command_execution done ls a.txt", "file_change done []"],
    { sessionId: "s3", error: "over" },
  ],
])("what %s prints becomes a chat's items", (harness, lines, items, state) => {
  const parsed: ParseState = { tools: new Map() }
  const events = lines.flatMap((line) => parseOneshotLine(harness, line as Record<string, unknown>, parsed))
  expect(events.map(shown)).toEqual(items)
  expect(parsed).toMatchObject(state)
})

test("Claude Code's file tools are open by folder only", () => {
  expect(claudeFolderRule("Read", "/Users/me/proj/")).toBe("Read(//Users/me/proj/**)")
  expect(claudeFolderRule("Edit", "C:\\Users\\me\\proj")).toBe("Edit(//c/Users/me/proj/**)")
  const access = oneshotClaudeAccess({ write: ["/film"], read: ["/docs"] }, false)
  expect(access).toEqual(expect.arrayContaining(["Read(//film/**)", "Edit(//film/**)", "Read(//docs/**)"]))
  for (const rule of ["Read", "Edit", "Bash", "Edit(//docs/**)"]) expect(access).not.toContain(rule)
})

test.each([
  ["its own words", { warn: "one\ntwo" }, { status: "failed", error: "one\ntwo" }],
  ["a missing sign-in", { warn: "Not logged in" }, { status: "failed", error: expect.stringContaining("codex login") }],
])("a turn that fails gives %s", async (_name, step, outcome) => {
  const { session } = await openRecorded(oneshotDriver("codex"), [step, { exit: 1 }])
  expect(await session.send({ text: "Go" })).toEqual(outcome)
  expect(session.alive).toBe(true)
})

test("a session that the program lost is told apart, and the next turn starts anew", async () => {
  const steps = [{ warn: "thread s1 not found" }, { exit: 1 }]
  const { session } = await openRecorded(oneshotDriver("codex"), steps, [], { resume: "s1" })
  await expect(session.send({ text: "Go" })).rejects.toThrow("thread s1 not found")
  expect(await session.send({ text: "Go" })).toMatchObject({ status: "failed" })
})
