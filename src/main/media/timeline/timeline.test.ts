/*
 * Runs the waveforms, thumbnails and their shared queue against real films and sounds that ffmpeg
 * makes in a test folder. Several tests reach into the cache folder on disk, to tell a kept answer
 * from a new one by changing, cutting or counting its files. Others compare requests made one by
 * one with the same ones made at once, or look at how the cache is trimmed, measured and cleared.
 * The tests share one folder and the queues of the modules, so names of files and counts in the
 * cache depend on what ran before.
 */
import { subscribe, unsubscribe } from "node:diagnostics_channel"
import { utimesSync, writeFileSync } from "node:fs"
import { chmod, copyFile, mkdir, mkdtemp, readdir, readFile, rm, stat, utimes, writeFile } from "node:fs/promises"
import { basename, join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { readLogs } from "../../log/log"
import { ffmpeg } from "../ffmpeg"
import { clearMediaCache, mediaCacheSize } from "../media-cache"
import { frameNumber, testFolder } from "../test-media"
import { clipPeaks } from "./clip-peaks"
import { clipThumbnail } from "./clip-pictures"
import { type Piece, Together } from "./together"

const files = testFolder()

test("a clip's waveform is made once, and none for a clip without sound", async () => {
  // The tone begins at 0.5 s, which is byte 25 at 50 a second. 1.01 s are 8080 samples, or 50
  // windows of 160 and a half one: 51 bytes. An amplitude of 0.25 shows as its square root, 0.5.
  const tone = "aevalsrc='0.25*between(t,0.5,0.6)':s=8000:d=1.01"
  const path = await files.make("tone.wav", "-f", "lavfi", "-i", tone)
  const peaks = await clipPeaks(files.path, path)
  expect(peaks).toHaveLength(51)
  expect([...peaks!].findIndex((byte) => byte > 100)).toBe(25)
  expect(peaks![26]).toBe(Math.round(255 * 0.5))

  const cache = join(files.path, ".pelmor", "cache", "peaks")
  const [kept = ""] = await readdir(cache)
  // Bytes that no sound would give: if they come back, the second call read the cache and decoded
  // nothing.
  await writeFile(join(cache, kept), Uint8Array.of(1, 2, 3))
  expect([...(await clipPeaks(files.path, path))!]).toEqual([1, 2, 3])
  const silent = await files.make("silent.mp4", "-f", "lavfi", "-i", "color=s=64x36:d=0.2")
  expect(await clipPeaks(files.path, silent)).toBeNull()
  // The clip without sound left no file behind, so only that of the tone is there.
  expect(await readdir(cache)).toHaveLength(1)
})

test("another take that is as large and as old shows its own waveform, also after the next start", async () => {
  const take = (name: string, volume: number) =>
    files.make(name, "-f", "lavfi", "-i", `aevalsrc='${volume}*sin(9*t)':s=8000:d=2`)
  const [quiet, loud] = [await take("track 1.wav", 0.1), await take("track 2.wav", 1)]
  const loudest = async () => Math.max(...(await clipPeaks(files.path, quiet))!)
  const { atime, mtime } = await stat(quiet)
  const before = await loudest()
  await copyFile(loud, quiet)
  // With size and times put back, only something else about the file can tell the takes apart.
  // Square roots make the peaks about 81 and 255, so more than twice as high is a fair bound.
  await utimes(quiet, atime, mtime)
  expect(await loudest()).toBeGreaterThan(2 * before)
  // What a saved version does to a file.
  await chmod(quiet, 0o444)
  // Listed before the next call: if the new mode changed the cache key, that call would add a file
  // under a second name.
  const kept = await readdir(join(files.path, ".pelmor", "cache", "peaks"))
  await loudest()
  expect(await readdir(join(files.path, ".pelmor", "cache", "peaks"))).toEqual(kept)
})

test("thumbnails share a grid of half seconds, and a cut-short one is made again", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {})
  const path = await files.numbered("film.mp4", "25", 2)
  const at = (time: number) => clipThumbnail(files.path, path, time, 18)
  const cache = join(files.path, ".pelmor", "cache", "thumbs")
  const first = await at(1.1)
  expect(first).toMatch(/^data:image\/png;base64,/)
  // 1.1 and 1.2 both round to 1, but 1.4 rounds to 1.5, and -1 is raised to 0. That makes three
  // files in the cache.
  expect(await at(1.2)).toBe(first)
  expect(await at(1.4)).not.toBe(first)
  expect(await at(-1)).toBe(await at(0))
  const names = await readdir(cache)
  expect(names).toHaveLength(3)
  // 60 bytes keep the beginning of a PNG but not its end, by which a whole one is known.
  for (const name of names) await writeFile(join(cache, name), (await readFile(join(cache, name))).subarray(0, 60))
  expect(await at(1)).toBe(first)

  expect(await clipThumbnail(files.path, "/gone.mp4", 3)).toBeNull()
  expect(readLogs({ tail: 1 })[0]?.message).toMatch(/^\[thumb\] .*gone\.mp4 @3: ffmpeg failed: /)
})

test("what is asked for together comes as by itself, with few starts, and beside files that can't be read", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {})
  const sound = ["-f", "lavfi", "-i", "aevalsrc='t/4':s=8000:d=4", "-c:a", "aac"]
  const long = await files.numbered("long.mp4", "12", 4)
  const films = await Promise.all(
    ["one.mp4", "two.mov", "three.mkv"].map((name) => files.make(name, "-i", long, ...sound, "-c:v", "copy")),
  )
  const broken = join(files.path, "broken.mp4")
  await writeFile(broken, (await readFile(films[0]!)).subarray(0, 9000))
  // Two video tracks make this film take a whole start, and as only video is mapped it has no
  // waveform.
  const two = await files.make("tracks.mkv", "-i", long, "-i", films[0]!, ..."-map 0:v -map 1:v -c copy".split(" "))
  // Gives functions and not promises, so that the same requests can run first one after the other
  // and then all at once.
  const everything = async () => {
    const all = [...films, broken, long, two]
    const pictures = all.flatMap((path) =>
      [3, 0, 0.5, 1].map((time) => () => clipThumbnail(files.path, path, time, 18)),
    )
    const waveforms = all.map((path) => async () => (await clipPeaks(files.path, path))?.join() ?? null)
    return [...pictures, ...waveforms]
  }
  const alone: (string | null)[] = []
  for (const ask of await everything()) alone.push(await ask())
  // Without this the second round would be answered from the cache and start next to nothing.
  await clearMediaCache([files.path])

  let starts = 0
  const count = () => void starts++
  // Node reports each new child process on this channel, so probes count as well as reads.
  subscribe("child_process", count)
  expect(await Promise.all((await everything()).map((ask) => ask()))).toEqual(alone)
  unsubscribe("child_process", count)
  // Five of the six files give four pictures each, and the three films with sound a waveform; the
  // broken one gives null throughout. That is 23 of 30 answers, and fewer than 15 starts are
  // allowed for them.
  expect(alone.filter(Boolean)).toHaveLength(5 * 4 + 3)
  expect(starts).toBeLessThan(alone.length / 2)
})

test.each([
  ["film.mp4", "libx264", "-bf", "3"],
  ["open.mov", "libx264", "-x264-params", "open-gop=1:scenecut=0"],
  ["phone.mp4", "libx265", "-x265-params", "log-level=none"],
  ["camera.mov", "mpeg4", "-q:v", "1"],
  ["web.mp4", "libvpx-vp9", "-crf", "4"],
  ["no-index.mkv", "libx264", "-bf", "3"],
])("a key frame shows for the moments that it will do for: %s", async (name, ...codec) => {
  const path = await files.numbered(name, "25", 4, "-g", "25", "-c:v", ...codec)
  const at = async (time: number, ...spare: [number, number]) => {
    const png = Buffer.from((await clipThumbnail(files.path, path, time, 36, spare))!.split(",")[1]!, "base64")
    // Decoded to raw grey, the first pixel is enough to read the frame's number from.
    const grey = await ffmpeg([..."-f png_pipe -i pipe:0 -f rawvideo -pix_fmt gray pipe:1".split(" ")], { input: png })
    return frameNumber(grey[0]!)
  }
  const shown = await Promise.all([at(0.5, 0, 0.5), at(1.5, 0.4, 0.4), at(3.5, 0.5, 0), at(0, 0, 0)])
  // The first and third moments have a key frame within their spare seconds, the second has none
  // and needs its own frame. In the .mkv each moment is expected to show its own. The numbers lie
  // at least 12 apart, so a tolerance of 3 can't mix them up.
  const expected = name.endsWith(".mkv") ? [12, 37, 37, 0] : [25, 37, 25, 0]
  // Frames that no other builds on are left out, and one beside them shows.
  for (const [i, frame] of expected.entries()) expect(Math.abs(frame - shown[i]!)).toBeLessThanOrEqual(3)
})

test("whoever waits for a slow disk holds up no other one", async () => {
  // Queues are parted by the device number of a path, so this folder has to lie on another file
  // system than the test folder.
  const slow = await mkdtemp(["/dev/shm/", "/var/tmp/"].find((place) => !files.path.startsWith(place))!)
  onTestFinished(() => rm(slow, { recursive: true }))
  const together = new Together<string, string, Piece<string, string>>({
    atOnce: 1,
    // A share of 0 lets everything into one start: on one common queue the second request would
    // hang with the first.
    plan: async (asked) => asked.map((one) => ({ share: 0, asked: [one] })),
    read: async (pieces) => {
      const asked = pieces.flatMap((piece) => piece.asked)
      if (asked.some(({ path }) => path === slow)) await new Promise(() => {})
      for (const { answer, what } of asked) answer(what)
    },
  })
  // This promise never settles, and with one start at a time it holds its disk's only turn for
  // good.
  void together.ask(slow, "never")
  expect(await together.ask(files.path, "at once")).toBe("at once")
})

test("of all that was ever made of a project's films, the oldest goes", async () => {
  const dir = join(files.path, "rendered often")
  const thumbs = join(dir, ".pelmor/cache/thumbs")
  await mkdir(thumbs, { recursive: true })
  const old = Array.from({ length: 20_100 }, (_, i) => join(thumbs, `${i}.png`))
  for (const path of old) writeFileSync(path, "")
  // A hundred files from the middle get a time in 1970, so neither names nor order of writing tell
  // which are oldest.
  for (const path of old.slice(500, 600)) utimesSync(path, 1000, 1000)
  const film = await files.numbered("often.mp4", "25", 1)
  const shown = await clipThumbnail(dir, film, 0)
  // The answer may come before the trimming is done, so the test waits for the count.
  await vi.waitUntil(async () => (await readdir(thumbs)).length === 20_000, { timeout: 20_000 })
  const left = new Set(await readdir(thumbs))
  // 20,100 files and the new picture are 101 too many. As all 101 are missing from the old ones,
  // the new picture was kept.
  expect(old.filter((path) => !left.has(basename(path))).length).toBe(101)
  expect(old.slice(500, 600).some((path) => left.has(basename(path)))).toBe(false)
  expect(await clipThumbnail(dir, film, 0)).toBe(shown)
})

test("the cache of several projects is measured and cleared, and nothing else is", async () => {
  const dirs = ["one", "two", "missing"].map((name) => join(files.path, name))
  // The nested picture counts, as folders are read to their depths. The 9 bytes of footage don't,
  // since that is none of the cache's kinds, and the project "missing" adds 0.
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
