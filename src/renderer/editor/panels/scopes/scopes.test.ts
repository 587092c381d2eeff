/*
 * Checks the arithmetic behind the scopes on tiny frames made by hand: where pixels land in the
 * counts, how counts turn into light, how far a frame is scaled down, and where scopes and colour
 * names are placed. No canvas is needed, as the tested functions work on plain arrays and numbers.
 */
import { expect, test } from "vitest"
import { brightness, type Color, countedSize, countVectors, countWaveform, paint, vectorCell, ycbcr } from "./counting"
import { scopePlaces } from "./draw-scopes"
import { colorTargets, FULL_BOX, nameSpots, TARGET_BOX } from "./targets"

/** A row of pixels. */
function frame(...pixels: readonly (readonly number[])[]): ImageData {
  return { data: new Uint8ClampedArray(pixels.flat()), width: pixels.length, height: 1 } as unknown as ImageData
}

/**
 * The cells that were hit, as pairs of index and count.
 */
const lit = (data: ArrayLike<number>) =>
  Array.from(data).flatMap((count, i) => (count > 0 ? [[i, count] as const] : []))

const BLACK = [0, 0, 0, 255]
const WHITE = [255, 255, 255, 255]
const GREY = [128, 128, 128, 255]
const CLEAR = [0, 0, 0, 0]

test("the waveform has black at the foot and white at the top, and leaves out what is transparent", () => {
  // With three columns, white lands in column 1 of the top row, at index 1, and black in column 0
  // of row 255, at index 765. The clear pixel counts nowhere.
  const { data } = countWaveform(frame(BLACK, WHITE, CLEAR))
  expect(lit(data)).toEqual([
    [1, 1],
    [255 * 3, 1],
  ]) // prettier-ignore
})

test("the vectorscope has grey in the middle, red up and to the left, and blue at the right", () => {
  const cell = (x: number, y: number) => y * 255 + x
  expect(lit(countVectors(frame(GREY, GREY, CLEAR)).data)).toEqual([[cell(127, 127), 2]])
  const bars = colorTargets(1)
  const found = bars.map(({ color }) => lit(countVectors(frame([...color.map((c) => c * 255), 255])).data)[0]![0])
  expect(found).toEqual(bars.map(({ cb, cr }) => vectorCell(cb, cr)))
  // Red has a Cb of about -0.115 and a Cr of 0.5, which fall at 102.75 and 21.17 on the grid and
  // round to 103 and 21.
  expect([found[0], found[2]]).toEqual([cell(103, 21), cell(233, 137)])
  // Past the extent of 0.6, the column would be 275 of 255.
  expect(vectorCell(0.7, 0)).toBeUndefined()
  expect(ycbcr(0, 1, 0).y).toBe(0.7152)
})

test("a single hit shows, and more add less and less", () => {
  const found = [0, 1, 5, 1e6].map((count) => brightness(count, 10))
  // One hit of a full 10 gives 0.12 + 0.88 * ln 2 / ln 11, about 0.374. A million would go beyond
  // 1 and is capped.
  expect(found).toEqual([0, expect.closeTo(0.374, 3), expect.closeTo(0.778, 3), 1])

  const white: Color = [1, 1, 1]
  const counts = { columns: 3, rows: 1, data: new Uint32Array([0, 0, 10]), full: 10 }
  const alphas = (glows: boolean) => [...paint(counts, white, glows)].filter((_, i) => i % 4 === 3)
  // With glow, the direct neighbour gets 0.6 of 255, which is 153, and the cell two away stays
  // dark.
  expect([alphas(false), alphas(true)]).toEqual([
    [0, 0, 255],
    [0, 153, 255],
  ]) // prettier-ignore
})

test.each([
  [1920, 1080, 480, 270],
  [100, 50, 100, 50],
  [1080, 1920, 152, 270],
])("a frame of %i by %i is counted at %i by %i", (width, height, ...counted) => {
  // The tall frame is bound by its height: 270 / 1920 of 1080 is 151.875, so 152. The small one
  // isn't enlarged.
  expect(Object.values(countedSize(width, height))).toEqual(counted)
})

test("the names of the colours cover no box, whatever the size", () => {
  const targets = colorTargets(0.75)
  const names = [7, 15, 7, 13, 8, 11].map((width) => ({ width, height: 8 }))
  for (let radius = 25; radius <= 220; radius++) {
    const scale = radius / 0.6
    const spots = nameSpots(targets, scale, names)
    const boxes = [0.75, 1].flatMap((amplitude) =>
      colorTargets(amplitude).map(({ cb, cr }) => ({
        x: cb * scale,
        y: -cr * scale,
        side: amplitude === 1 ? FULL_BOX : TARGET_BOX,
      })),
    )
    // Two rectangles overlap when their middles are closer than half their summed sizes both ways.
    // The tiny allowance lets a name touch a box despite rounding.
    const covered = spots.some(({ x, y }, i) =>
      boxes.some(
        (box) =>
          Math.abs(x - box.x) < (names[i]!.width + box.side) / 2 && Math.abs(y - box.y) < (8 + box.side) / 2 - 1e-9,
      ),
    )
    // Whether each name is farther out than its target. A set of size 1 means that all names are
    // on the same side, outside or inside, at this radius.
    const sides = spots.map(({ x, y }, i) => Math.hypot(x, y) > Math.hypot(targets[i]!.cb, targets[i]!.cr) * scale)
    expect([radius, covered, new Set(sides).size]).toEqual([radius, false, 1])
    if (radius === 200) expect(sides[0]).toBe(true)
  }
})

test("the scopes stand side by side where there is the width for it", () => {
  const isSideBySide = ([width, height]: readonly [number, number]) => {
    const [waveform, vectorscope] = scopePlaces(width, height)
    return vectorscope.x > waveform.x && vectorscope.y === waveform.y
  }
  // 400 by 300 is just above the ratio of 1.33, and 399 by 300 no longer is.
  const sizes = [
    [800, 300],
    [400, 300],
    [399, 300],
    [300, 800],
  ] as const // prettier-ignore
  expect(sizes.map(isSideBySide)).toEqual([true, true, false, false])
})
