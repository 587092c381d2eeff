/*
 * Checks in a browser what a stub context can't show: where runs stand, which font the canvas
 * takes, and how widths change with a loaded font. One page is opened before the tests and shared
 * by them. Each test sends it a named question through `ask` and compares the answer here.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type DrawingPage, openDrawingPage } from "../../renderer/gallery/test-drawing-page"
import type { textPage } from "./test-page"

let page: DrawingPage<typeof textPage>

beforeAll(async () => {
  page = await openDrawingPage<typeof textPage>("src/runtime/text/test-page.ts")
})
afterAll(() => page?.close())

test.each([
  "Sample words, 3.5 times",
  "مرحبا world (123) كيف 24/7، الحال!",
  "say שלום עולם (וגם word) 5% now",
  "😀 مرحبا 👍🏽 12 hello",
  "🇫🇷 שלום-world [12] ١٢٣ $7",
  "𞤀𞤁 𞤂 abc 12",
  '日本 שלום e\u0301 "עולם" …',
  "one \u2067שלום 1\u2069 two",
])("each run of %j stands where the browser puts it", async (text) => {
  const offsets = await page.ask("offsets", text)
  // Without at least two runs the next check could pass on an empty list.
  expect(offsets.length).toBeGreaterThan(1)
  expect(offsets.filter(({ pixels }) => pixels > 3)).toEqual([])
})

// Expected fonts are as the canvas reads them back: weight 400 is left out, and 1004.2 comes back
// held at 1000.
test.each([
  ["a size below nothing", { fontSize: -3 }, "0px Inter, Inter, sans-serif"],
  ["a weight beyond the heaviest", { fontWeight: 1004.2 }, "1000 40px Inter, Inter, sans-serif"],
  ["a slant that there isn't", { fontStyle: "bold" }, "40px Inter, Inter, sans-serif"],
  ["an apostrophe", { fontFamily: "Rock 'n Roll" }, `40px "Rock 'n Roll", Inter, sans-serif`],
  ["a list", { fontFamily: "'Two Words', 8bit, monospace" }, `40px "Two Words", "8bit", monospace, Inter, sans-serif`],
])("%s doesn't leave a text in the font of the one before", async (_name, changes, font) => {
  expect(await page.ask("font", changes)).toBe(font)
})

test("a text is measured anew once its font has loaded", async () => {
  const [before, after] = await page.ask("widths", "The Bold Font")
  expect(after).toBeGreaterThan(before + 10)
})
