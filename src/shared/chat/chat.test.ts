/*
 * Checks the limits within which a tool call is shown in a chat, and that item ids made in quick
 * succession differ.
 */
import { expect, test } from "vitest"
import { collectResult, summarizeInput, toolTitle, truncateDetail } from "./tool-text"
import { newItemId } from "./transcript"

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
  // Eight of the ten pictures fit; the two beyond that and the last, which has no data, become the
  // three `[image]` lines. The blank line from the empty text is trimmed away.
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
