/*
 * Pins the format names, the limits of a side and the first sentence of the reframe note.
 */
import { expect, test } from "vitest"
import { formatOf, reframeNote, validSide } from "./frame-formats"

// Sizes compare strictly, so the text "1920" matches no format.
test.each([
  [1080, 1350, "Portrait 4:5"],
  [1000, 1000, ""],
  ["1920", 1080, ""],
])("a frame of %j × %j has the format %j", (width, height, name) => {
  expect(formatOf(width, height)).toBe(name)
})

test.each([
  [16, true],
  [8192, true],
  [15, false],
  [1080.5, false],
  [9000, false],
  [Number.NaN, false],
])("a side of %d pixels is allowed: %s", (side, expected) => {
  expect(validSide(side)).toBe(expected)
})

const frame = (width: number, height: number) => ({ width, height })

// A side of 0, as an emptied box gives, yields no note. From 16:9 to 21:9 the shape changes but
// stays landscape, so no turn is named.
test.each([
  [frame(1920, 1080), frame(3840, 2160), undefined],
  [frame(1920, 1080), frame(0, 1080), undefined],
  [frame(1920, 1080), frame(1080, 1920), "The shape changes (landscape to vertical)."],
  [frame(1080, 1080), frame(1080, 1350), "The shape changes (square to vertical)."],
  [frame(1920, 1080), frame(2560, 1080), "The shape changes."],
])("from %j to %j people hear: %s", (old, next, expected) => {
  expect(reframeNote(old, next)?.match(/^.*?\./)?.[0]).toBe(expected)
})
