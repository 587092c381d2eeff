import { mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { readLogs } from "../../log/log"
import { testFolder } from "../test-media"
import { clipPeaks, clipThumbnail } from "./clip-media"
import { clearMediaCache, mediaCacheSize } from "./media-cache"

const files = testFolder()

test("a clip's waveform is made once, and none for a clip without sound", async () => {
  const tone = "aevalsrc='0.25*between(t,0.5,0.6)':s=8000:d=1.01"
  const path = await files.make("tone.wav", "-f", "lavfi", "-i", tone)
  const peaks = await clipPeaks(files.path, path)
  expect(peaks).toHaveLength(51)
  expect([...peaks!].findIndex((byte) => byte > 100)).toBe(25)
  expect(peaks![26]).toBe(Math.round(255 * 0.5))

  const cache = join(files.path, ".pelmor", "cache", "peaks")
  const [kept = ""] = await readdir(cache)
  await writeFile(join(cache, kept), Uint8Array.of(1, 2, 3))
  expect([...(await clipPeaks(files.path, path))!]).toEqual([1, 2, 3])
  const silent = await files.make("silent.mp4", "-f", "lavfi", "-i", "color=s=64x36:d=0.2")
  expect(await clipPeaks(files.path, silent)).toBeNull()
  expect(await readdir(cache)).toHaveLength(1)
})

test("thumbnails share a grid of half seconds, and a cut-short one is made again", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {})
  const path = await files.numbered("film.mp4", "25", 2)
  const at = (time: number) => clipThumbnail(files.path, path, time, 18)
  const cache = join(files.path, ".pelmor", "cache", "thumbs")
  const first = await at(1.1)
  expect(first).toMatch(/^data:image\/png;base64,/)
  expect(await at(1.2)).toBe(first)
  expect(await at(1.4)).not.toBe(first)
  expect(await at(-1)).toBe(await at(0))
  const names = await readdir(cache)
  expect(names).toHaveLength(3)
  for (const name of names) await writeFile(join(cache, name), (await readFile(join(cache, name))).subarray(0, 60))
  expect(await at(1)).toBe(first)

  expect(await clipThumbnail(files.path, "/gone.mp4", 3)).toBeNull()
  expect(readLogs({ tail: 1 })[0]?.message).toMatch(/^\[thumb\] .*gone\.mp4 @3: ffmpeg failed: /)
})

test("thumbnails that are asked for together come each for its own time", async () => {
  const path = await files.numbered("long.mp4", "12", 4)
  const times = [3, 0, 0.5, 1, 1.5, 2, 2.5]
  const at = (time: number) => clipThumbnail(files.path, path, time, 18)
  const together = await Promise.all(times.map(at))
  await clearMediaCache([files.path])
  for (const [i, time] of times.entries()) expect(await at(time)).toBe(together[i])
  expect(new Set(together).size).toBe(times.length)
})

test("the cache of several projects is measured and cleared, and nothing else is", async () => {
  const dirs = ["one", "two", "missing"].map((name) => join(files.path, name))
  for (const [path, size] of [
    ["one/.pelmor/cache/peaks/a.u8", 1000],
    ["two/.pelmor/cache/thumbs/old/b.png", 500],
    ["two/.pelmor/cache/footage/index", 9],
  ] as const) {
    await mkdir(join(files.path, path, ".."), { recursive: true })
    await writeFile(join(files.path, path), Buffer.alloc(size))
  }
  expect(await mediaCacheSize(dirs)).toBe(1500)
  expect(await clearMediaCache(dirs)).toBe(1500)
  expect(await mediaCacheSize(dirs)).toBe(0)
  expect(await readdir(join(files.path, "two/.pelmor/cache"))).toEqual(["footage"])
})
