/*
 * Checks which rows effectRows puts on show, run against the real catalog, so a change to its
 * folders or names can fail these cases.
 */
import { expect, test } from "vitest"
import { depthOf, effectRows, nameOf } from "./effect-tree"

// Each case is a query, the open folders and the expected rows, indented by one space per folder.
// "zoom out" finds entries whose own names hold neither word.
test.each<[string, string[], string[]]>([
  ["", [], ["Color Presets", "Audio Effects", "Video Effects", "Video Transitions", "Animations"]],
  ["hue", [], ["Video Effects", " Color", "  Hue Rotate"]],
  [" Cross dis", [], ["Video Transitions", " Dissolve", "  Cross Dissolve"]],
  ["zoom out", [], ["Animations", " Out", "  Grow", "  Shrink"]],
  ["no such thing", [], []],
  [
    "",
    ["Video Effects", "Video Effects/Blur"],
    [
      "Color Presets",
      "Audio Effects",
      "Video Effects",
      " Adjust",
      " Blur",
      "  Blur",
      " Color",
      " Style",
      " Transparency",
      "Video Transitions",
      "Animations",
    ],
  ],
])("%j with %j open", (query, open, shown) => {
  const rows = effectRows(query, new Set(open))
  expect(rows.map((row) => " ".repeat(depthOf(row)) + nameOf(row))).toEqual(shown)
})
