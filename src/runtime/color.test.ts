/*
 * Checks how colour texts are parsed, recognised and written back: first by direct calls with hex
 * and non-colour values, then inside a browser page, where the module can ask a canvas about every
 * other notation.
 */
import { build } from "esbuild"
import { expect, test } from "vitest"
import { startTestBrowser } from "../shell/loopback/test-browser"
import { cssColor, isColor, parseColor } from "./color"

// Three or four digits are doubled, so `#0F08` becomes 00FF0088. Five are not, so the last pair of
// `#12345` is just 5.
test.each<[unknown, readonly number[]]>([
  ["#fff", [255, 255, 255, 1]],
  [" #0F08 ", [0, 255, 0, 0x88 / 255]],
  ["#12345680", [0x12, 0x34, 0x56, 0x80 / 255]],
  ["#12345", [0x12, 0x34, 5, 1]],
  ["#ggg", [0, 0, 0, 1]],
  [{ toString: 1 }, [0, 0, 0, 1]],
  [undefined, [0, 0, 0, 1]],
])("%j is read as %j", (written, color) => {
  expect(parseColor(written)).toEqual(color)
})

test("colours are told from other texts, and take another alpha", () => {
  expect(["#fff", "#ffff", "#fffff", "#ffffffff", "#xyz"].map(isColor)).toEqual([true, true, false, true, false])
  // The given alpha replaces the 80 in the text, and 7 is clamped to 1.
  expect([cssColor("#ff000080", 0.25), cssColor("#ff0000", 7)]).toEqual(["rgba(255,0,0,0.25)", "rgba(255,0,0,1)"])
})

test("a page reads every colour that its canvas knows", async () => {
  const bundle = await build({
    entryPoints: ["src/runtime/color.ts"],
    bundle: true,
    format: "iife",
    globalName: "colors",
    write: false,
  })
  const browser = await startTestBrowser()
  try {
    const { page } = await browser.open()
    const texts = [
      "tomato",
      "rgb(1 2 3 / 50%)",
      "hsl(120 100% 50%)",
      "oklch(1 0 0)",
      "color(srgb 1 0 0 / 0)",
      "nope",
      "",
    ]
    const read = await page.evaluate(`${bundle.outputFiles[0]!.text}
      ${JSON.stringify(texts)}.map((text) => [colors.isColor(text), ...colors.parseColor(text)])`)
    // `color()` is read from a painted pixel, so fully transparent red comes back without its red.
    expect(read).toEqual([
      [true, 255, 99, 71, 1],
      [true, 1, 2, 3, 0.5],
      [true, 0, 255, 0, 1],
      [true, 255, 255, 255, 1],
      [true, 0, 0, 0, 0],
      [false, 0, 0, 0, 1],
      [false, 0, 0, 0, 1],
    ])
  } finally {
    await browser.close()
  }
})
