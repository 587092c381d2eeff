/*
 * Compares the planes that `PlanarFrames` writes with the same conversion done in plain
 * arithmetic, and checks that the stored pass modules match what their sources assemble to.
 */
import { readFile } from "node:fs/promises"
import { expect, test } from "vitest"
import { assembled, moduleOf, PASSES } from "../../../scripts/assemble.mjs"
import { PlanarFrames } from "./planar"

test.each([
  [2, 2],
  [6, 4],
  [38, 10],
  [64, 36],
])("a frame of %d x %d keeps its brightness, and the mean colour of every four pixels", (width, height) => {
  const frames = new PlanarFrames(width, height)
  // Repeatable noise with full opacity: the first pixel is 0, 158, 60, 255. `map` copies, so the
  // frame's own pixels stay blank until they are set below.
  const pixels = frames.pixels.map((_, i) => (i % 4 === 3 ? 255 : (i * 2_654_435_761) >>> 24))
  const light = ([b = 0, g = 0, r = 0]: Iterable<number>) => 0.2126 * r + 0.7152 * g + 0.0722 * b
  const at = (x: number, y: number) => pixels.subarray(4 * (y * width + x))
  const expected: number[][] = [[], [], []]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      expected[0]!.push(16 + (light(at(x, y)) * 219) / 255)
      if (x % 2 || y % 2) continue
      const four = [at(x, y), at(x + 1, y), at(x, y + 1), at(x + 1, y + 1)]
      const mean = [0, 1, 2].map((channel) => four.reduce((sum, pixel) => sum + pixel[channel]!, 0) / 4)
      // The divisor is 2 * (1 - 0.0722), blue's weight in `light`, which keeps the result within
      // 112 of 128. Red's is 2 * (1 - 0.2126).
      expected[1]!.push(128 + ((mean[0]! - light(mean)) * 224) / 255 / 1.8556)
      expected[2]!.push(128 + ((mean[2]! - light(mean)) * 224) / 255 / 1.5748)
    }
  }
  // The second frame lands in the memory of the first.
  const first = frames.planar()
  frames.pixels.set(pixels)
  const planar = frames.planar(first)
  expect(planar).toHaveLength(expected.flat().length)
  // Rounding to whole bytes alone can be off by 0.5.
  for (const [i, value] of expected.flat().entries()) expect(Math.abs(planar[i]! - value)).toBeLessThan(0.6)
})

test.each(PASSES)("what is loaded is what %s says", async (source) => {
  expect(await assembled(source)).toBe(await readFile(moduleOf(source), "utf8"))
})
