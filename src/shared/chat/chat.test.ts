import { expect, test } from "vitest"
import { isAuthFailure, isResumeFailure } from "./agent-failures"
import { collectResult, summarizeInput, toolTitle, truncateDetail } from "./tool-text"
import { newItemId } from "./transcript"

test.each([
  ["HTTP 401", true, false],
  ["invalid_api_key", true, false],
  ["Please run /login", true, false],
  ["1401 frames", false, false],
  ["No conversation found with session ID: x", false, true],
  ["thread x not found", false, true],
  ["rate limited", false, false],
])("%s: sign in %s, lost session %s", (text, auth, resume) => {
  expect([isAuthFailure(text), isResumeFailure(text)]).toEqual([auth, resume])
})

test.each([
  [{ description: "d", command: "c" }, "c"],
  [{ command: "  ", cmd: "two\nlines" }, "two"],
  [{ other: 1 }, '{"other":1}'],
  ["x".repeat(200), `${"x".repeat(159)}…`],
  [5, "5"],
  [undefined, undefined],
])("the input %j is summed up", (input, line) => expect(summarizeInput(input)).toBe(line))

test("a result keeps its words and some pictures, and names what it leaves out", () => {
  const picture = { type: "image", data: "aa", mimeType: "image/png" }
  const parts = [null, 1, { type: "text", text: "" }, ...Array(10).fill(picture), { type: "image" }]
  const { output, images } = collectResult(parts)
  expect(output).toBe("[image]\n[image]\n[image]")
  expect(images).toHaveLength(8)
  expect(collectResult(undefined)).toEqual({})
  expect(truncateDetail("x".repeat(3000))).toHaveLength(2049)
})

test("names", () => {
  expect(["mcp__my_server__do_thing", "Read", "mcp__"].map(toolTitle)).toEqual(["do_thing", "Read", "mcp__"])
  const ids = new Set(Array.from({ length: 2000 }, () => newItemId("a")))
  expect(ids.size).toBe(2000)
})
