/*
 * Checks that `readPlanes` hands an encoder the film's own bytes only where drawing isn't needed,
 * and otherwise what the two separate steps give: `read` into pixels, then `planar`. A made-up
 * frame serves both ways, so their results can be compared byte by byte.
 */
import { expect, test } from "vitest"
import { PlanarFrames } from "../../../../../shared/export/planar"
import { DecodedPixels } from "./decoded-pixels"

/**
 * `readPlanes` needs even sides and a width in whole steps of 8, as it takes two rows as one
 * block.
 */
const [WIDTH, HEIGHT] = [64, 6]

/** A decoded frame whose planes hold all that a byte can, also what no pixel shows. */
function frameOf(matrix: VideoMatrixCoefficients, fullRange: boolean) {
  const planes = Uint8Array.from({ length: (WIDTH * HEIGHT * 3) / 2 }, (_, i) => {
    return ((i + 1) * 2_654_435_761) >>> 8
  })
  const [size, stride] = [WIDTH * HEIGHT, WIDTH / 2]
  const frame: Partial<VideoFrame> = {
    format: "I420",
    visibleRect: { width: WIDTH, height: HEIGHT } as DOMRectReadOnly,
    colorSpace: { matrix, fullRange } as VideoColorSpace,
    allocationSize: () => planes.length,
    copyTo: async (to) => {
      ;(to as Uint8Array).set(planes)
      // Blue starts at 384 and red at 480, of 576 bytes.
      return [
        { offset: 0, stride: WIDTH },
        { offset: size, stride },
        { offset: (size * 5) / 4, stride },
      ]
    },
  }
  return { frame: frame as VideoFrame, planes }
}

test.each([
  ["in the encoder's colours as it is", "bt709", false, "filmed"],
  ["in the colours of small films as if it had been drawn", "smpte170m", false, "drawn"],
  ["in the range of computers as if it had been drawn", "bt709", true, "drawn"],
] as const)("the encoder gets a frame %s", async (_, matrix, fullRange, expected) => {
  const { frame, planes: filmed } = frameOf(matrix, fullRange)
  const decoded = new DecodedPixels()
  const picture = new PlanarFrames(WIDTH, HEIGHT)
  // Blue comes first, as `readPlanes` orders it too.
  const { data } = await decoded.read(frame, false, (size) => new Int32Array(size), true)
  picture.pixels.set(new Uint8Array(data.buffer))
  const drawn = picture.planar()
  // Were both alike, the cases couldn't tell a copy from a drawn picture.
  expect(drawn).not.toEqual(filmed)
  const planes = new Uint8Array(filmed.length)
  await decoded.readPlanes(frame, false, planes)
  expect(planes).toEqual({ filmed, drawn }[expected])
})
