/*
 * Pins down the grid sizes and silence runs with numbers worked out by hand from the layout rules.
 */
import { expect, test } from "vitest"
import { clampScale, filmstripLayout, sheetPlan, silentRuns, splitSheets, waveformLayout } from "./sheet"

// A sheet takes 12 at most, so asking for 40 changes nothing.
test.each([
  [13, undefined, [7, 6]],
  [24, undefined, [12, 12]],
  [5, 2, [2, 2, 1]],
  [3, 40, [3]],
])("%i frames, %s a sheet, are split into %j", (count, perSheet, sheets) => {
  expect(splitSheets(count, perSheet)).toEqual(sheets)
})

// Four small squares fit in any arrangement without shrinking; among those with no empty cell, the
// most columns win.
test.each([
  [1, 640, 360, { columns: 1, rows: 1, cellWidth: 640, cellHeight: 360, width: 648, height: 368 }],
  [12, 1920, 1080, { columns: 4, rows: 3, cellWidth: 636, cellHeight: 357, width: 2576, height: 1095 }],
  [4, 100, 100, { columns: 4, rows: 1, cellWidth: 100, cellHeight: 100, width: 432, height: 108 }],
])("%i frames of %i by %i", (count, width, height, plan) => {
  expect(sheetPlan(count, { width, height })).toEqual(plan)
})

test("filmstrips and waveforms fill their grid", () => {
  // A thumbnail is 12 by 7 units of 28 pixels; with the ruler, 5 columns and 6 rows fit.
  expect(filmstripLayout(1, 16 / 9)).toMatchObject({ cells: 30, thumbW: 336, thumbH: 196, width: 1680, height: 1344 })
  expect(waveformLayout(1, 70)).toMatchObject({
    cols: 10,
    rows: 7,
    width: 1680,
    height: 1372,
    bandH: 168,
    secPerCell: 1,
    peaksPerSecond: 84,
  })
  expect([undefined, 10, 0.1].map((scale) => clampScale(scale))).toEqual([1, 4, 0.25])
})

test("silences are runs of peaks that are long enough", () => {
  // A peak of 12 is still silent and 13 is not. The last run ends with the array itself.
  expect(silentRuns([0, 0, 0, 50, 12, 12, 13, 0, 0], 2)).toEqual([
    [0, 3],
    [4, 6],
    [7, 9],
  ])
  expect(silentRuns([0, 50, 0], 2)).toEqual([])
})
