/*
 * Checks where dropped files land: `placeMedia` gives the box in the frame, and `inARow` the start
 * times of several files in a row.
 */
import { expect, test } from "vitest"
import { inARow, placeMedia } from "./place-media"

const frame = { width: 1920, height: 1080 }

// The upright one is scaled by 1080 / 1920 to a width of 607.5, rounded to 608, which leaves 656
// on its left.
test.each([
  ["upright footage fits into the frame", "video", [1080, 1920], undefined, [656, 0, 608, 1080]],
  ["footage fills it wherever it is dropped", "video", [3840, 2160], [9, 9], [0, 0, 1920, 1080]],
  ["a small still lies where it is dropped", "image", [400, 200], [500, 300], [300, 200, 400, 200]],
  ["and stays inside of the frame", "image", [400, 200], [1900, 5], [1520, 0, 400, 200]],
  ["or in its middle", "lottie", [400, 200], undefined, [760, 440, 400, 200]],
  ["a size that nobody knows is the frame's", "video", [undefined, undefined], undefined, [0, 0, 1920, 1080]],
] as const)("%s", (_name, kind, [width, height], at, [x, y, w, h]) => {
  const point = at && { x: at[0], y: at[1] }
  expect(placeMedia(frame, kind, { width, height }, point)).toEqual({ x, y, width: w, height: h })
})

test("files that come together follow one another, stills for five seconds", () => {
  const files = [{ probed: { duration: 4 } }, {}, { probed: { duration: 2 } }]
  expect(inARow(files, 10, 25).map(({ start }) => start)).toEqual([10, 14, 19])
  // Films end between frames, and the next one starts on one all the same.
  const ragged = [1.02, 2.002, 1.02, 1.018, 1].map((duration) => ({ probed: { duration } }))
  // 1.24 + 1.02 ends at frame 56.5 and goes up to 57, at 2.28; 5.32 + 1.018 ends at frame 158.45
  // and goes down to 158, at 6.32.
  expect(inARow(ragged, 1.24, 25).map(({ start }) => start)).toEqual([1.24, 2.28, 4.28, 5.32, 6.32])
})
