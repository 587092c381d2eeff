/*
 * Pins down how buttons fit a width, which of them a crowded row gives up, and how the list of
 * hidden ones is kept.
 */
import { expect, test } from "vitest"
import { withButton } from "../view/monitor-view"
import { fitRow, keptOnRow, rowOf } from "./button-row"

// 374 is the narrowest that holds all: 11 × 28 + 10 × 2 = 328, and 46 reserved.
test.each([
  [800, { gap: 6, shown: 11, overflow: false }],
  [374, { gap: 2, shown: 11, overflow: false }],
  [300, { gap: 2, shown: 7, overflow: true }],
  [0, { gap: 2, shown: 0, overflow: true }],
])("eleven buttons in %d pixels", (width, fit) => {
  expect(fitRow(11, width)).toEqual(fit)
})

test("a crowded row keeps what people cut with", () => {
  const row = rowOf("source").map(({ command }) => command)
  // Seven is just the number of this row's commands that are ranked first.
  const kept = keptOnRow(row, 7)
  expect(row.filter((command) => !kept.has(command))).toEqual([
    "markers.add",
    "marks.goIn",
    "marks.goOut",
    "file.saveFrame",
  ])
})

test("a button that is taken off twice is listed once", () => {
  expect(withButton(["clip.lift"], "clip.lift", false)).toEqual(["clip.lift"])
  expect(withButton(["clip.lift", "play.loop"], "clip.lift", true)).toEqual(["play.loop"])
})
