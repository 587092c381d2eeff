import { expect, test } from "vitest"
import type { ToolItem } from "../../../../shared/chat/transcript"
import { acpReaches, acpToolItem } from "./tool-calls"

const film = "/films/shore/index.tsx"

test.each([
  [
    "OpenCode's title becomes a path",
    [
      { toolCallId: "t1", title: "read", kind: "read", status: "pending", rawInput: {} },
      { toolCallId: "t1", status: "in_progress", rawInput: { filePath: film } },
      { toolCallId: "t1", status: "completed", title: film.slice(1) },
    ],
    { work: "read", input: { filePath: film }, detail: film, status: "done" },
  ],
  [
    "Gemini CLI tells places and no input",
    [
      { toolCallId: "replace__1", title: "index.tsx: a => b", kind: "edit", locations: [{ path: film }] },
      { toolCallId: "replace__1", status: "failed", kind: "edit" },
    ],
    { work: "edit", input: { path: film }, title: "index.tsx: a => b", status: "failed" },
  ],
  [
    "a command is the title",
    [{ toolCallId: "run__1", title: "ls -a", kind: "execute" }],
    { work: "execute", input: { command: "ls -a" }, status: "running" },
  ],
  [
    "OpenCode names one of the app's tools",
    [{ toolCallId: "t2", title: "pelmor_media_probe", kind: "other" }, { toolCallId: "t2" }],
    { name: "mcp__pelmor__media_probe" },
  ],
  [
    "Gemini CLI does so in the call's id",
    [
      {
        toolCallId: "mcp_pelmor_capture__mcp_pelmor_capture_17_0",
        title: "capture(projectId: a, id: main, times: [4, 5])",
      },
    ],
    { name: "mcp__pelmor__capture", input: { projectId: "a", id: "main", times: "[4, 5]" } },
  ],
])("%s", (_what, updates, item) => {
  expect(updates.reduce<ToolItem | undefined>((old, update) => acpToolItem(update, old), undefined)).toMatchObject(item)
})

test.each([
  ["with the folder of a file that it reads", { rawInput: { command: "cat /a/b.txt", paths: ["/a"] } }, ["/a/b.txt"]],
  [
    "for a file that a message links to",
    { kind: "read", title: "Allow access to absolute path: /a/b c.txt" },
    ["/a/b c.txt"],
  ],
])("a program asks %s", (_what, call, paths) => {
  expect(acpReaches(call).map(({ path }) => path)).toEqual(paths)
})
