/*
 * Checks the icon names against the stylesheet of the installed font.
 */
import { readFile } from "node:fs/promises"
import { expect, test } from "vitest"
import { FONT_ICONS } from "./glyphs"

test("the icon font has every glyph that an icon names", async () => {
  const css = await readFile("node_modules/@vscode/codicons/dist/codicon.css", "utf8")
  // Comparing the missing glyphs with an empty list makes a failure name them.
  expect(Object.values(FONT_ICONS).filter((glyph) => !css.includes(`.codicon-${glyph}:before`))).toEqual([])
})
