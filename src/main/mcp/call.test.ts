import { expect, test } from "vitest"
import { present } from "./call"

test.each([
  ["a record", { a: 1 }, { a: 1 }],
  ["a list", [1], { result: [1] }],
  ["a text", "s", { result: "s" }],
  ["nothing", null, { result: null }],
  ["a record with a field of its own named output", { output: 1, more: 2 }, { output: 1, more: 2 }],
])("%s reaches the agent as text and as data", (_name, output, structuredContent) => {
  expect(present(output)).toEqual({ content: [{ type: "text", text: JSON.stringify(output) }], structuredContent })
})

const MIB = 1024 * 1024

test.each([
  ["four small pictures", [1, 1, 1, 1], 4],
  ["five pictures", [1, 1, 1, 1, 1], 0],
  ["a picture of the largest size", [MIB], 1],
  ["one too large among small ones", [1, MIB + 1], 0],
])("%s: %j bytes go inline as %i", (_name, sizes, shown) => {
  const images = sizes.map((size) => ({ png: new Uint8Array(size) }))
  const { content, structuredContent } = present({ output: { a: 1 }, images })
  expect(content.length).toBe(1 + shown)
  expect(structuredContent).toEqual({ a: 1 })
})

test("a picture is sent as Base64", () => {
  expect(present({ output: 1, images: [{ png: new Uint8Array(3) }] }).content[1]).toEqual({
    type: "image",
    data: "AAAA",
    mimeType: "image/png",
  })
})
