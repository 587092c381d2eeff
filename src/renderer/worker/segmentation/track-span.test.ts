import { expect, test } from "vitest"
import type { MaskFrame } from "../../../shared/mask/mask-file"
import { sampleIndices, trackSpan } from "./track-span"

/**
 * The single cell holds the index of the frame that the mask was made for, so a reused mask gives
 * itself away.
 */
const mask = (name: number) => ({ field: Int8Array.of(name), score: 1, iou: 1 }) satisfies MaskFrame

/** Follows something through frames of which each shows a number. */
async function follow(shown: number[], seed: number, signal = new AbortController().signal) {
  const log: string[] = []
  const frames = await trackSpan({
    ...{ seed, count: shown.length, signal },
    async read(index, isBackward) {
      log.push(`${isBackward ? "back" : "read"} ${index}`)
      return Uint8Array.of(shown[index]!)
    },
    async begin() {
      log.push("begin")
      return mask(seed)
    },
    async follow(_rgba, index) {
      log.push(`follow ${index}`)
      return mask(index)
    },
    async rewind() {
      log.push("rewind")
    },
    onFrame() {},
  })
  return { log, masks: frames.map(({ field }) => field[0]) }
}

test("an object is followed to the end, and from its points back to the start", async () => {
  // Frames 0 and 1 are read in rising order but followed in falling order, after the rewind.
  const { log, masks } = await follow([0, 1, 2, 3, 4], 2)
  expect(masks).toEqual([0, 1, 2, 3, 4])
  expect(log.join(", ")).toBe(
    "read 2, begin, read 3, follow 3, read 4, follow 4, rewind, back 0, back 1, follow 1, follow 0",
  )
})

test("on the way back, frames are read forward in pieces", async () => {
  // The 13 frames before the seed come as 1 to 12, the piece nearest to it, and then 0.
  const { log } = await follow([...Array(15).keys()], 13)
  const read = log.filter((step) => step.startsWith("back"))
  expect([read.slice(0, 2), read.at(-1), read.length]).toEqual([["back 1", "back 2"], "back 0", 13])
})

test("a still picture is looked at once, from either side", async () => {
  // Frames 3 to 5 equal the seed's and take over its mask, 2, without a call to `follow`.
  const { log, masks } = await follow([0, 1, 2, 2, 2, 2, 3], 2)
  expect(masks).toEqual([0, 1, 2, 2, 2, 2, 6])
  expect(log.filter((step) => step.startsWith("follow"))).toEqual(["follow 6", "follow 1", "follow 0"])
  expect((await follow([0, 1, 3, 3], 3)).masks).toEqual([0, 1, 3, 3])
})

test("a track that was called off ends before its next frame", async () => {
  await expect(follow([0, 1, 2], 0, AbortSignal.abort())).rejects.toMatchObject({ code: "canceled" })
})

// At most six are shown, evenly spread with both ends: 10 frames give steps of 9/5, rounded.
test.each([
  [3, [0, 1, 2]],
  [7, [0, 1, 2, 4, 5, 6]],
  [10, [0, 2, 4, 5, 7, 9]],
])("of %i frames some are shown", (count, indices) => expect(sampleIndices(count)).toEqual(indices))
