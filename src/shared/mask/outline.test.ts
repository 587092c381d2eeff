/*
 * Draws small fields into a sink that only records points, then measures what came out. Fields are
 * built from a rule for each cell. The results are judged by how many paths there are, how far
 * they reach and the sign of their area, so no exact curve is fixed here.
 */
import { expect, test } from "vitest"
import { INSIDE, OUTSIDE } from "./field"
import { maskOutline } from "./outline"

type Point = [x: number, y: number]

/** The points that each closed path goes through or bends toward. */
function outlined(field: Int8Array, width: number, height: number, smoothing?: number): Point[][] {
  const paths: Point[][] = []
  // Needs a path opened by `moveTo`, which the drawing calls first for each contour.
  const go = (...point: Point) => paths.at(-1)!.push(point)
  const sink = {
    moveTo: (...point: Point) => paths.push([point]),
    lineTo: go,
    // Control points are recorded too, so what gets measured is the polygon through them, not the
    // curve.
    quadraticCurveTo(controlX: number, controlY: number, x: number, y: number) {
      go(controlX, controlY)
      go(x, y)
    },
    closePath() {},
  }
  maskOutline(field, width, height, sink, smoothing)
  return paths
}

/**
 * Sums half the cross product of each point and its successor, the last joining the first. With y
 * pointing down, a path with its inside on the left is negative: (0,0), (0,1), (1,1), (1,0) gives
 * -1.
 */
const area = (path: Point[]) =>
  path.reduce((sum, [x, y], i) => {
    const [nextX, nextY] = path[(i + 1) % path.length]!
    return sum + (x * nextY - nextX * y) / 2
  }, 0)

/** A field of that size, inside where the test says so. */
function field(width: number, height: number, isInside: (x: number, y: number) => boolean): Int8Array {
  return Int8Array.from({ length: width * height }, (_, i) =>
    isInside(i % width, Math.floor(i / width)) ? INSIDE : OUTSIDE,
  )
}

/**
 * Both bounds count: 4 to 11 is eight cells, with edges at 4 and 12.
 */
const within = (low: number, high: number) => (x: number, y: number) => Math.min(x, y) >= low && Math.max(x, y) <= high

test("a square is one path with the inside on its left", () => {
  const [path, ...others] = outlined(field(16, 16, within(4, 11)), 16, 16)
  expect(others).toEqual([])
  // The square covers 64 cells, and rounding its corners takes a little away.
  expect(area(path!)).toBeLessThan(-50)
  for (const axis of [0, 1] as const) {
    const places = path!.map((point) => point[axis])
    expect(Math.min(...places)).toBeCloseTo(4, 0)
    expect(Math.max(...places)).toBeCloseTo(12, 0)
  }
})

test("a hole winds the other way", () => {
  const ring = field(16, 16, (x, y) => within(4, 11)(x, y) && !within(7, 8)(x, y))
  const [one, other, ...none] = outlined(ring, 16, 16).map((path) => Math.sign(area(path)))
  expect(none).toEqual([])
  expect(one).toBe(-other!)
})

test("what is inside everywhere is outlined by exactly its frame", () => {
  for (const smoothing of [undefined, 0, 1]) {
    const [path, ...others] = outlined(
      field(6, 4, () => true),
      6,
      4,
      smoothing,
    )
    expect(others).toEqual([])
    // All 6 × 4 cells: blurring leaves level ground exact, and pinned vertices don't move.
    expect(Math.abs(area(path!))).toBe(24)
    for (const [x, y] of path!) expect(x === 0 || x === 6 || y === 0 || y === 4).toBe(true)
  }
})

test("two corners that touch are one region only where the middle is inside", () => {
  // Unsmoothed, the four values add up to 214 here and to -214 in the next case.
  expect(outlined(Int8Array.of(127, -20, -20, 127), 2, 2, 0)).toHaveLength(1)
  expect(outlined(Int8Array.of(20, -127, -127, 20), 2, 2, 0)).toHaveLength(2)
})

test("nothing is drawn where there is nothing, and smoothing stays in its range", () => {
  expect(outlined(new Int8Array(16).fill(OUTSIDE), 4, 4)).toEqual([])
  expect(outlined(new Int8Array(0), 0, 4)).toEqual([])
  const square = field(16, 16, within(4, 11))
  expect(outlined(square, 16, 16, 5)).toEqual(outlined(square, 16, 16, 1))
  expect(outlined(square, 16, 16, -5)).toEqual(outlined(square, 16, 16, 0))
})
