/*
 * Checks which frames `frameSpan` picks and where `maskTarget` puts a mask. The spans are worked
 * out for a video of 2 seconds at 30 frames per second, so its frames run from 0 to 59. The
 * targets use a real temporary folder, because existing files and links decide the outcome.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test } from "vitest"
import { madeFiles } from "../files/project/made-files"
import { frameSpan } from "./frame-span"
import { maskTarget } from "./mask-target"

// Time 0.53 falls at 15.9 frames, where frame 15 is still on screen. An end of 9 is cut to the
// total of 60, which leaves 30 frames from frame 30 on.
test.each([
  ["the whole video", { time: 0.5 }, { seedFrame: 15, first: 0, count: 60 }],
  ["from the frame that is on screen then", { time: 0.53, start: 0.53 }, { seedFrame: 15, first: 15, count: 45 }],
  ["from a start to the end", { time: 1.5, start: 1 }, { seedFrame: 45, first: 30, count: 30 }],
  ["no further than the end", { time: 1, start: 1, end: 9 }, { seedFrame: 30, first: 30, count: 30 }],
  ["at least one frame", { time: 1, start: 1, end: 1.001 }, { seedFrame: 30, first: 30, count: 1 }],
  ["with the points on its first frame where they are before it", { time: 0, start: 1 }, { seedFrame: 30, first: 30 }],
  ["one frame for a preview", { time: 1.5, preview: true }, { seedFrame: 45, first: 45, count: 1 }],
  ["the last frame for a preview of the end", { time: 2, preview: true }, { seedFrame: 59, first: 59, count: 1 }],
])("an object is followed %s", (_what, wanted, span) => {
  expect(frameSpan(wanted, 2, 30)).toMatchObject(span)
})

test("what is past the end of the video is refused", () => {
  expect(() => frameSpan({ time: 3 }, 2, 30)).toThrow("time 3s is past the video's end (2.00s).")
  // A start at 2 is frame 60, which doesn't exist, so it is refused. A time of exactly 2 is let
  // through and moved to the last frame.
  expect(() => frameSpan({ time: 0, start: 2 }, 2, 30)).toThrow("start 2s is past the video's end (2.00s).")
})

let dir: string
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-masks-"))
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => rm(dir, { recursive: true })
})
/**
 * `place` is spread last, so a test can take the project away or share one reserved set between
 * calls.
 */
const target = (output?: string, place = {}) =>
  maskTarget(output, { dir, video: "talks/clip.mp4", reserved: new Set(), ...place })

test("masks without a name get the next free one, also while others are on their way", async () => {
  const folder = join(dir, "assets", "masks", "clip")
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, "Tracking 2.mask"), "")
  const reserved = new Set<string>()
  // Neither call writes a file, so only the shared set keeps them apart. The first takes 1; the
  // second passes over 1 as reserved and 2 as on disk, and gets 3.
  const targets = await Promise.all([target(undefined, { reserved }), target(undefined, { reserved })])
  expect(targets.map(({ src }) => src)).toEqual(["masks/clip/Tracking 1.mask", "masks/clip/Tracking 3.mask"])
})

// A string in the second column is the refusal expected. Absolute paths keep the extension they
// have, while library paths must end in .mask or have none.
test.each([
  ["shots/hero", { src: "shots/hero.mask" }],
  ["./shots//hero.MASK", { src: "shots/hero.MASK" }],
  ["/tmp/hero", { file: "/tmp/hero.mask" }],
  ["/tmp/hero.bin", { file: "/tmp/hero.bin" }],
  ["shots/hero.png", "A mask file ends in .mask"],
  ["../hero", "output must stay inside the project's library: ../hero"],
  ["out/hero", "is a link to"],
  ["https://example.com/hero.mask", "The mask cannot be written to a URL"],
])("a mask for %s", async (output, wanted) => {
  await mkdir(join(dir, "assets"))
  await symlink(tmpdir(), join(dir, "assets", "out"))
  if (typeof wanted === "string") await expect(target(output)).rejects.toThrow(wanted)
  else expect(await target(output)).toMatchObject(wanted)
})

test("a mask takes the place of a link to one that was made before, and of nobody else's", async () => {
  await mkdir(join(dir, "assets"))
  await writeFile(join(dir, "kept.mask"), "")
  await symlink("../kept.mask", join(dir, "assets", "hero.mask"))
  expect((await target("hero")).src).toBe("hero 2.mask")
  // Once the link's target is noted as made, the same request gets the name it was denied before.
  await (await madeFiles(dir)).add(join(dir, "kept.mask"))
  expect((await target("hero")).src).toBe("hero.mask")
})

test("a path in the library needs a project", async () => {
  await expect(target("hero", { dir: undefined })).rejects.toMatchObject({ code: "no-project" })
  expect((await target(undefined, { dir: undefined })).src).toBeUndefined()
})
