/*
 * Checks that written times become seconds, that seconds land on the frame grid, and that labels
 * and seek arguments made from them stay on the right frame. Several tests walk through hundreds
 * of frames, since rounding errors of fractions such as 1/30 show at some frames and not at
 * others.
 */
import { expect, test } from "vitest"
import {
  frameTime,
  nonNegativeTime,
  parseTime,
  parseTimeFromEnd,
  seekArg,
  smpte,
  snapToFrame,
  timecode,
  timeProp,
  writtenFrame,
} from "./time"

const NTSC = 30000 / 1001

test.each([
  [2.5, 2.5],
  [-1, -1],
  ["45f", 1.5],
  [" -30F ", -1],
  ["02:30", 150],
  ["01:02:30", 3750],
  ["00:90", 90],
  ["1:30.5", 90.5],
  ["-01:00", -60],
  ["1.25", 1.25],
  ["2.2s", 2.2],
  ["10ms", 0.01],
  ["2.5MS", 0.0025],
  [undefined, undefined],
  [null, undefined],
  ["", undefined],
])("%j reads as %j seconds", (written, seconds) => {
  expect(parseTime(written)).toBe(seconds)
})

// Blanks are trimmed after the check for absent values, so "  " is no time although "" counts as
// absent. "1e999" overflows to Infinity, which is refused like NaN.
test.each([["abc"], ["1:2:3:4"], ["01:"], ["-01:-02"], ["  "], ["1e999"], [NaN], [true], [[1]], [{}]])(
  "%j is no time",
  (written) => {
    expect(() => parseTime(written)).toThrow(`(got ${JSON.stringify(written)})`)
    expect(timeProp(written, 30)).toBeUndefined()
  },
)

test("readers for tools count from the end, and refuse negative times", () => {
  expect([parseTimeFromEnd("-2", 10), parseTimeFromEnd(-12, 10), parseTimeFromEnd(3, 10)]).toEqual([8, 0, 3])
  expect(() => nonNegativeTime("-1")).toThrow(/^expected a non-negative time/)
  expect(nonNegativeTime(undefined)).toBeUndefined()
})

test("time props lie on frames of their scene", () => {
  expect([0.51, "16f", 1.3].map((written) => timeProp(written, 30))).toEqual([0.5, 16 / 30, 39 / 30])
  // "45f" is read at 30 frames per second even in a scene of 25: 1.5 s are 37.5 frames there, and
  // the half goes to the later one, 38 / 25 = 1.52.
  expect([0.51, "45f"].map((written) => timeProp(written, 25))).toEqual([0.52, 1.52])
})

test.each([24000 / 1001, 24, 25, NTSC, 30, 50, 60, 240])("at %d fps a written frame is read as the same one", (fps) => {
  for (const first of [0, 3 * 3600 * Math.round(fps)]) {
    for (let frame = first; frame < first + 500; frame++) {
      // Four tenths of a frame late must still give this frame. At 240 fps `snapToFrame` adds its
      // cap of 0.05, and 0.45 rounds down; the uncapped 0.00051 * 240 = 0.12 would tip it over.
      const written = writtenFrame(frame / fps + 0.4 / fps, fps)
      expect(snapToFrame(written, fps)).toBe(frame / fps)
      expect(String(written)).toMatch(/^\d+(\.\d{1,3})?$/)
    }
  }
})

// 59.99 s are 1799.7 frames, rounded to 1800 before they are split, so the label carries over to a
// full minute.
test.each([
  [0, 30, "0f", "00:00:00:00"],
  [-3, 30, "0f", "00:00:00:00"],
  [8 + 10 / 30, 30, "08s10f", "00:00:08:10"],
  [59.99, 30, "01m", "00:01:00:00"],
  [61.5, 30, "01m01s15f", "00:01:01:15"],
  [3600, 30, "01h", "01:00:00:00"],
  [360000, 30, "100h", "100:00:00:00"],
  [8.719, NTSC, "08s21f", "00:00:08:21"],
  [728 / NTSC, NTSC, "24s08f", "00:00:24:08"],
])("%d s at %d frames per second is labelled %s and %s", (seconds, fps, short, long) => {
  expect([timecode(seconds, fps), smpte(seconds, fps)]).toEqual([short, long])
})

test("frames lie exactly on the grid, and off it where the start is", () => {
  for (let start = 0; start < 300; start++) {
    for (let frame = 0; frame < 60; frame++) expect(frameTime(start / 30, frame, 30)).toBe((start + frame) / 30)
  }
  expect(frameTime(1 / 30, 1, 24)).toBe(1 / 30 + 1 / 24)
})

test("a seek never lands behind the frame that it looks for", () => {
  // 1/15 is cut to 0.0666, since 0.0667 would already lie behind the frame.
  expect([seekArg(0), seekArg(-1), seekArg(1 / 15), seekArg(7 / 15)]).toEqual(["0.0000", "0.0000", "0.0666", "0.4666"])
  for (const rate of [15, 24, 30, 60]) {
    for (let frame = 0; frame < 600; frame++) expect(Number(seekArg(frame / rate))).toBeLessThanOrEqual(frame / rate)
  }
})
