/*
 * Checks the pure helpers of the new-project dialog: reading remembered choices, fitting footage
 * to a rate and a shape, and naming a project after its files.
 */
import { expect, test } from "vitest"
import { aspectOf, nearestRate, rateOptions, readDefaults } from "./formats"
import { nameForFiles } from "./name-for-files"

/**
 * What is expected wherever nothing stored can be used: the first shape, its first size, and the
 * rate of the footage.
 */
const FIRST = { aspect: "16:9", w: 1920, h: 1080, rate: "footage" }

// Choices are judged one by one: 1:1 is kept although 1920 × 1080 isn't a square size, which
// becomes 1080 × 1080, and the rate 31 becomes "footage".
test.each([
  [null, FIRST],
  ["not json", FIRST],
  ['"text"', FIRST],
  [
    { aspect: "1:1", w: 1920, h: 1080, rate: 31 },
    { ...FIRST, aspect: "1:1", w: 1080 },
  ],
  [
    { aspect: "9:16", w: 720, h: 1280, rate: 25, parent: "/films" },
    { aspect: "9:16", w: 720, h: 1280, rate: 25, parent: "/films" },
  ],
  [
    { rate: 30, parent: "" },
    { ...FIRST, rate: 30 },
  ],
  // 30 was written for everyone once, and so was nobody's choice.
  [{ fps: 30 }, FIRST],
  [{ fps: 24 }, { ...FIRST, rate: 24 }],
])("the remembered choices %j are read as far as they are offered", (stored, defaults) => {
  // Strings and null go in as they are, so that broken JSON can be tried too.
  expect(readDefaults(typeof stored === "object" && stored ? JSON.stringify(stored) : stored)).toEqual(defaults)
})

test("footage brings its rate and its shape", () => {
  expect([29.97002997, 25, 23.98, 59.94005994, 0, Number.NaN].map(nearestRate)).toEqual([
    29.97,
    25,
    23.976,
    59.94,
    undefined,
    undefined,
  ])
  expect(rateOptions(29.97)[0]).toEqual({ value: "footage", label: "Match footage (29.97 fps)" })
  // 2560 × 1080 is near none of the usual shapes, so both sides are divided by 40, which gives
  // 64:27.
  expect([aspectOf(3840, 2160), aspectOf(1080, 1350), aspectOf(2560, 1080)]).toEqual(["16:9", "4:5", "64:27"])
})

test.each([
  [[], "Untitled"],
  [["/shoot/day1/A001.take 2.mov"], "A001.take 2"],
  [["/shoot/.mov"], "Untitled"],
  [["/shoot/day1/A001.mov", "/shoot/day1/A002.mov"], "day1"],
  [["D:\\shoot\\day2\\a.mov", "D:\\shoot\\day2\\b.mov"], "day2"],
  [["/shoot/day1/a.mov", "/shoot/day2/b.mov"], "Untitled"],
])("a project made of %j is called %s", (files, name) => {
  expect(nameForFiles(files)).toBe(name)
})
