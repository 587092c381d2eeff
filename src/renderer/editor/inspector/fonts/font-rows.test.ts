/*
 * Checks the font menu's list logic on plain arrays, without a menu. Rows are flattened to
 * strings, headings marked with "# ", so one comparison covers both order and grouping. Expected
 * indexes count headings as rows.
 */
import { expect, test } from "vitest"
import type { FontFamily } from "../../../../shared/fonts/fonts"
import { type FontRow, fontRows, pushRecent, rowOf, stepRow } from "./font-rows"

const named = (...names: string[]): FontFamily[] => names.map((family) => ({ family, variants: [] }))
const FAMILIES = named("Arial", "Avenir Next", "Futura", "Georgia", "Geologica", "Inter", "Times New Roman")
const names = (rows: FontRow[]) => rows.map((row) => (row.kind === "heading" ? `# ${row.label}` : row.family))

test.each([
  ["geo", ["Georgia", "Geologica"]],
  [" New ", ["Times New Roman"]],
  ["avenirnext", ["Avenir Next"]],
  ["r", ["Arial", "Avenir Next", "Futura", "Georgia", "Inter", "Times New Roman"]],
  [" My Brand Sans ", ["My Brand Sans"]],
])("a search for %j finds %j", (query, expected) => {
  expect(names(fontRows(FAMILIES, query, ["Futura"], "Inter"))).toEqual(expected)
})

test("the default and the fonts chosen lately come first, and a family is found among all fonts", () => {
  expect(names(fontRows(FAMILIES, "", []))).toEqual(FAMILIES.map(({ family }) => family))
  const rows = fontRows(FAMILIES, "", ["Futura", "Gone Font", "Arial"], "Inter")
  expect(names(rows).slice(0, 6)).toEqual(["Inter", "# Recent", "Futura", "Arial", "# All fonts", "Arial"])
  // The rows are Inter 0, Recent 1, Futura 2, Arial 3, All fonts 4, Arial 5, Avenir Next 6, Futura
  // 7: the entry among all fonts wins over the recent one at 2. Gone Font isn't installed, so it
  // got no row.
  expect([rowOf(rows, "futura"), rowOf(rows, undefined), rowOf(rows, "Gone Font")]).toEqual([7, 0, -1])
})

test.each([
  [-1, 1, 1],
  [1, 1, 3],
  [4, 1, 1],
  [1, -1, 4],
  [-1, -1, 4],
])("from row %d a step of %d leads to %d, past the headings", (from, by, to) => {
  // The rows are Recent 0, B 1, All fonts 2, A 3, B 4. From 4 a step of 1 wraps to the heading at
  // 0 and goes on to 1.
  expect(stepRow(fontRows(named("A", "B"), "", ["B"]), from, by)).toBe(to)
  expect(stepRow([], from, by)).toBe(-1)
})

test("a chosen font is the latest, once and spelled as chosen", () => {
  expect(pushRecent(["Arial", "Futura"], "futura")).toEqual(["futura", "Arial"])
  const many = Array.from({ length: 20 }, (_, i) => `Font ${i}`)
  expect(pushRecent(many, "New")).toHaveLength(8)
})
