/*
 * Checks the read and write rules of single props on plain objects, without a project or a tree.
 * Each write gets the new value and the props that are there, and returns just the props to
 * change, where undefined takes one away.
 */
import { expect, test } from "vitest"
import { END, FILL, SCALE, SCALE_X, START } from "./element-props"

test.each([
  ["plain", SCALE, {}, undefined, { scale: 3 }],
  ["flipped", SCALE, { scaleX: -2, scaleY: 2 }, 2, { scaleX: -3, scaleY: 3 }],
  ["stretched", SCALE, { scaleX: 2 }, undefined, { scale: 3 }],
  // The scale of both sides would win over that of one.
  ["scaled as a whole", SCALE_X, { scale: 2 }, 2, { scaleX: 3, scaleY: 2, scale: undefined }],
  ["filled by another name", FILL, { color: "red" }, "red", { fill: 3 }],
])(
  "of a %s element a field shows what the picture has, and writes what changes it",
  (_name, prop, props, shown, written) => {
    expect(prop.read!(props)).toBe(shown)
    expect(prop.write!(3, props)).toEqual(written)
  },
)

test.each([
  ["starts within itself", START, 5, { start: 5 }],
  ["starts behind its end", START, 7, { start: 7, end: 9 }],
  ["starts where it ended", START, 6, { start: 6, end: 8 }],
  ["ends before its start", END, 3, { start: 1, end: 3 }],
  ["ends before the scene has room for it", END, 1, { start: 0, end: 1 }],
  ["ends later", END, 7, { end: 7 }],
  ["starts where nothing says", START, undefined, { start: undefined }],
])("a clip from 4 to 6 that %s is never turned round", (_name, prop, typed, written) => {
  // The clip is 2 long. A start of 7 moves the end to 9; an end of 1 would put the start at -1, so
  // it stops at 0.
  expect(prop.write!(typed, { start: 4, end: 6 })).toEqual(written)
})
