/*
 * Checks sampling, the vector format, the grouping of frames into moments and the cutting of
 * squares on numbers that can be worked out by hand. It reads no footage and runs no model:
 * made-up vectors with chosen scores go through the same scoring and grouping as a search uses.
 */
import { expect, test } from "vitest"
import { samplePlan, sampleTime } from "../sample-plan"
import { decodeVectors, encodeVectors, type VectorFile } from "../vector-file"
import { cropRgb, cropsOf } from "./look-again"
import { dropRepeats, groupMoments, overFetch, scoreFrames } from "./moments"

// 5 s give samples at 1 and 3, as a third would fall on the very end; 6 s have room for one at 5.
// A file shorter than the spacing is a single slice, sampled at its middle.
test.each([
  [5, undefined, { first: 1, step: 2, count: 2 }],
  [6, undefined, { first: 1, step: 2, count: 3 }],
  [0.4, undefined, { first: 0.2, step: 0.4, count: 1 }],
  [2, 0.5, { first: 0.25, step: 0.5, count: 4 }],
  [0, undefined, { first: 0, step: 0, count: 1 }],
])("%d s are sampled every %s s", (duration, every, plan) => {
  expect(samplePlan(duration, every)).toEqual(plan)
})

test("a very long file is sampled more thinly, up to its end", () => {
  const plan = samplePlan(100_000)
  expect(plan.count).toBe(3600)
  // The step grows to 100000 / 3600, about 27.8 s, so the last sample stands half a step before
  // the end, near 99986.
  expect(sampleTime(plan, 3599)).toBeGreaterThan(99_970)
})

/** A file of frames 2 s apart, each of which fits the query (1, 0) as well as its number says. */
function film(...fits: number[]): VectorFile {
  // The second number brings each vector to length 1, so its dot product with the query is the fit
  // itself.
  const vectors = Float32Array.from(fits.flatMap((fit) => [fit, Math.sqrt(1 - fit * fit)]))
  const count = fits.length
  return { model: "m", dim: 2, duration: 2 * count, fps: 25, first: 1, step: 2, count, vectors }
}
const QUERY = Float32Array.of(1, 0)

test("vectors are read back as they were written, and damaged files not at all", () => {
  const file = { ...film(0.6, 1), duration: 4 }
  const bytes = encodeVectors(file)
  expect(bytes.length).toBe(100)
  expect(decodeVectors(bytes)).toEqual(file)
  const damaged = [
    bytes.subarray(0, 99),
    Buffer.concat([bytes, bytes]),
    Buffer.from("not a vector file at all"),
    Buffer.of(),
  ]
  expect(damaged.map(decodeVectors)).toEqual([undefined, undefined, undefined, undefined])
  expect(decodeVectors(encodeVectors({ ...film(), count: 0 }))).toBeUndefined()
})

// In the first case the best frame, 1, takes neighbours down to 0.94, and the 0 keeps 0.9 apart.
// In the second, 0.5 is too far below 1 but takes in 0.45. Each moment reaches half a step beyond
// its outer frames.
test.each([
  [
    [0.97, 1, 0.96, 0, 0.9],
    [
      [0, 6, 3],
      [8, 10, 9],
    ],
  ],
  [
    [1, 0.5, 0.45],
    [
      [0, 2, 1],
      [2, 6, 3],
    ],
  ],
])("frames that fit %j are these moments", async (fits, moments) => {
  const files = [film(...fits)]
  const hits = (await scoreFrames(files, QUERY)).filter(({ score }) => score > 0.4)
  expect([...groupMoments(files, hits)].map(({ start, end, time }) => [start, end, time])).toEqual(moments)
})

test("a long shot in which nothing changes is one result among others", async () => {
  const still = Array.from({ length: 300 }, (_, i) => 0.9 + (i % 3) / 1000)
  const files = [film(...still), film(0.8)]
  const found = overFetch(files, await scoreFrames(files, QUERY), 8)
  expect(found).toMatchObject([{ file: 0, start: 0, end: 600 }, { file: 1 }])
  // The two files' vectors are alike enough to count as one shot, about 0.98, but repeats are
  // dropped only within a file.
  expect(dropRepeats([found[0]!, found[1]!, found[0]!])).toEqual(found)
})

test("a wide picture is looked at in its middle and at both ends", () => {
  const corners = cropsOf({ width: 398, height: 224 })
  expect(corners.map(({ x }) => x)).toEqual([87, 0, 174])
  expect(cropsOf({ width: 224, height: 398 }).map(({ y }) => y)).toEqual([87, 0, 174])
  expect(cropsOf({ width: 250, height: 224 })).toHaveLength(1)
  // Each pixel tells its column.
  const frame = Uint8Array.from({ length: 398 * 224 * 3 }, (_, i) => (Math.floor(i / 3) % 398) % 256)
  // The last pixel of a square lies 223 columns right of its corner; columns wrap at 256 to fit a
  // byte.
  expect(corners.map((corner) => cropRgb(frame, 398, corner).slice(-3)[0])).toEqual([(87 + 223) % 256, 223, 397 % 256])
})
