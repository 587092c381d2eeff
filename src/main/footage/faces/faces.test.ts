import { expect, test } from "vitest"
import { type Face, letterbox } from "../../model-process/frames/yunet"
import { placement, planCrop } from "./crop-plan"
import { follow } from "./follow"
import { deadZone, simplify, smooth } from "./steady"

const HD = { width: 1920, height: 1080 }
const VERTICAL = { width: 1080, height: 1920 }

const face = (x: number, size = 200): Face => ({ x, y: 300, width: size, height: size, score: 0.9 })

/** One face that is at these places, four times a second. */
const walk = (count: number, xAt: (i: number) => number) =>
  Array.from({ length: count }, (_, i) => ({ time: i / 4, faces: [face(xAt(i))] }))

const plan = (samples: ReturnType<typeof walk>, smoothS?: number) => planCrop(samples, HD, 9 / 16, smoothS)!

test("one face is followed, past others and across gaps", () => {
  const frames = [[face(800, 220)], [face(810, 220), face(100, 260)], [], [face(1600, 300), face(820, 220)]]
  const followed = follow(frames.map((faces, time) => ({ time, faces })))
  expect(followed.map((face) => face?.x)).toEqual([800, 810, undefined, 820])
})

test("movements get calm", () => {
  expect(smooth([undefined, 2, undefined, 8, 8], 3)).toEqual([2, 2, 4, 6, 8])
  expect(smooth([undefined], 3)).toBeUndefined()
  expect(deadZone([0, 5, 12, 8, -9, -20], 10)).toEqual([0, 0, 2, 2, 1, -10])
  const bend = [0, 0, 0, 100, 200].map((value, time) => ({ time, value }))
  expect(simplify(bend, 5).map(({ time }) => time)).toEqual([0, 2, 4])
})

test("a speaker who sits still is held by a still crop", () => {
  const { crop, path, still } = plan(walk(40, (i) => (i % 2 ? 866 : 860)))
  expect(crop).toEqual({ width: 608, height: 1080 })
  expect(still.inside).toBe(1)
  expect(path.length).toBeLessThanOrEqual(3)
  const swaying = plan(walk(200, (i) => 860 + 30 * Math.sin(i / 5)))
  expect(swaying).toMatchObject({ inside: 1, path: { length: 2 } })
})

test("a speaker who walks stays in a crop that moves evenly", () => {
  const walking = plan(walk(41, (i) => 300 + 30 * i))
  expect(walking.inside).toBeGreaterThanOrEqual(0.9)
  expect(walking.still.inside).toBeLessThan(0.5)
  expect(walking.path.length).toBeLessThan(41)
  const { width, height, keyframes } = placement(walking, HD, VERTICAL)
  expect([width, height]).toEqual([3413, 1920])
  const xs = keyframes.map(({ x }) => x)
  expect(xs).toEqual(xs.toSorted((a, b) => b - a))
  expect(xs.at(-1)).toBeGreaterThanOrEqual(-2332)
  expect(keyframes.every(({ y }) => y === 0)).toBe(true)
})

test("a wide crop of a tall picture moves up and down, and without a face there is none", () => {
  const tall = planCrop(
    walk(4, () => 400),
    VERTICAL,
    16 / 9,
  )!
  expect(tall).toMatchObject({ crop: { width: 1080, height: 608 }, path: [{ x: 0, y: 197 }, { x: 0 }], seen: 1 })
  expect(planCrop([{ time: 0, faces: [] }], HD, 1)).toBeUndefined()
})

test("a frame is fitted whole into the detector's square", () => {
  expect(letterbox(1920, 1080)).toEqual({ scale: 1 / 3, vf: "scale=640:360:flags=bilinear,pad=640:640:0:0:black" })
})
