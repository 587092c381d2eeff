/*
 * Checks that planes taken straight from a decoded frame equal, byte for byte, those made by the
 * longer way: decoding the same frame to pixels and turning these back into planes. Made-up I420
 * frames feed both ways, so no real decoder is needed.
 */
import { expect, test } from "vitest"
import { bytesOfFrame, PlanarFrames } from "../../../../shared/export/planar"
import { DecodedPixels } from "./decoded-pixels"

const HEIGHT = 6

/** A decoded frame in whose planes each value is one of those between. */
function frameOf(width: number, colorSpace: object, [low, high]: readonly [number, number]): VideoFrame {
  const planes = Uint8Array.from({ length: bytesOfFrame(width, HEIGHT, "yuv420p") }, (_, i) => {
    // The product scatters neighbouring indices, yet is the same on each run, so a failure
    // repeats. Both ends are included: for [110, 140] the remainder is by 31, and the first byte
    // is 110 + 9 = 119.
    return low + ((((i + 1) * 2_654_435_761) >>> 8) % (high - low + 1))
  })
  const size = width * HEIGHT
  const frame: Partial<VideoFrame> = {
    format: "I420",
    visibleRect: { width, height: HEIGHT } as DOMRectReadOnly,
    colorSpace: colorSpace as VideoColorSpace,
    allocationSize: () => planes.length,
    copyTo: async (to) => {
      ;(to as Uint8Array).set(planes)
      // At a width of 64, brightness takes 384 bytes, so the colour planes of 32 × 3 start at 384
      // and 480.
      return [
        { offset: 0, stride: width },
        { offset: size, stride: width / 2 },
        { offset: (size * 5) / 4, stride: width / 2 },
      ]
    },
  }
  return frame as VideoFrame
}

const HD = { matrix: "bt709", fullRange: false }

test.each([
  ["all that there is", 64, HD, [0, 255]],
  ["what pixels can have", 64, HD, [110, 140]],
  ["a bit of both, in rows that end in half a step", 40, HD, [70, 190]],
  ["the colours of small films", 24, { matrix: "smpte170m", fullRange: false }, [40, 200]],
  ["the range of computers", 16, { matrix: "bt709", fullRange: true }, [0, 255]],
] as const)("planes are read as if they had been drawn: %s", async (_, width, colorSpace, values) => {
  const decoded = new DecodedPixels()
  const frame = frameOf(width, colorSpace, values)
  const drawn = new PlanarFrames(width, HEIGHT)
  const { data } = await decoded.read(frame, false, (size) => new Int32Array(size), true)
  // Copies the bytes behind the 32-bit pixels as they are, without converting values.
  drawn.pixels.set(new Uint8Array(data.buffer))
  const planes = new Uint8Array(bytesOfFrame(width, HEIGHT, "yuv420p"))
  await decoded.readPlanes(frame, false, planes)
  expect(planes).toEqual(drawn.planar())
})
