/*
 * Runs previews in a real page against films made on the spot and reads back from drawn pixels
 * which frame is showing. The film's grey gives its frame number, which starts over after 50, so
 * at 25 frames a second each check works modulo two seconds. Tests open a scene, let it settle,
 * then draw single times or play a stretch and compare frame numbers or the state of the video
 * elements. One page, film and sound are made before the tests and shared by them, and opening a
 * scene is each test's first step on a page.
 */
import { copyFile, writeFile } from "node:fs/promises"
import { availableParallelism, loadavg } from "node:os"
import { extname, join } from "node:path"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { frameNumber, testFolder } from "../../../../main/media/test-media"
import { encodeMask } from "../../../../shared/mask/mask-file"
import type { SoundBlock } from "../../../../shared/media/sound-block"
import { type MediaPage, openMediaPage } from "../test-media-page"
import type { PlayedFrame, Written } from "../test-page"

const folder = testFolder()
let page: MediaPage
let film: string
let sound: string

beforeAll(async () => {
  page = await openMediaPage(folder)
  // Without a graphics card the browser's players would soon give way.
  await page.page.evaluate(() => {
    const gpu = { requestAdapter: async () => ({ info: { isFallbackAdapter: false } }) }
    // The browser defines this property with a getter alone, so a plain assignment would not take.
    // The stub lives in this one page: the last test opens a page of its own to do without it.
    Object.defineProperty(navigator, "gpu", { value: gpu })
  })
  // 8 seconds at 25 frames make 200 frames, numbered 0 to 49 four times over. The tests below
  // count on this length and rate.
  const picture = await folder.numbered("picture.mp4", "25", 8)
  film = await folder.make("film.mp4", "-i", picture, "-f", "lavfi", "-i", "sine=d=8", "-c:v", "copy")
  sound = await folder.make("sound.wav", "-f", "lavfi", "-i", "sine=d=8")
})
// The page is undefined if the setup failed before it opened.
afterAll(() => page?.close())

/** For what plays in real time: a busy machine can be late once, a fault is there each time. */
const IN_REAL_TIME = { retry: 3 }
/**
 * The load average of the last minute, against the number of cores. Windows reports 0 there, so it
 * never counts as busy.
 */
const isBusy = () => loadavg()[0]! > availableParallelism()

const open = (...elements: Written[]) => page.run("open", elements, { isLive: true })

/** The number of the frame that a preview draws now. */
const shown = async (time: number) => frameNumber((await page.run("draw", time))[0]![0])

test("a paused preview shows the frame at the playhead, and the last one until that is there", async () => {
  await open(["video", { src: film }])
  await page.run("settle")
  // Each second value is the frame that the round before ended on: 1 s ends on 25, 1.2 s on 30,
  // 1.04 s on 26. The last time, 6 s, is frame 150 and reads as 0.
  for (const [time, atOnce] of [
    [1, 0],
    [1.2, 25],
    [1.04, 30],
    [6, 26],
  ] as const) {
    // This draw is the one that starts the seek, so it can only give what was held before. Polling
    // here would hide a picture that goes dark for a moment.
    expect(await shown(time)).toBe(atOnce)
    await expect.poll(() => shown(time)).toBe((time * 25) % 50)
  }
})

test("a film that is closed as it loads leaves no player, also where somebody still draws it", async () => {
  await open(["video", { src: film }])
  await page.run("settle")
  await page.run("draw", 0)
  expect(await page.run("loaded")).toHaveLength(1)
  await page.run("close")
  // Drawing and standing by are the calls that would otherwise bring elements into being, so both
  // are tried after the close.
  await page.run("draw", 1)
  await page.run("standBy", 1)
  expect(await page.run("loaded")).toEqual([])
})

test.each([
  ["whose sound begins late", ["-t", "2"]],
  ["whose clock ran before it", ["-t", "2", "-output_ts_offset", "60"]],
])("a film %s shows its picture from the start", async (_name, options) => {
  const late = ["-itsoffset", "1", "-f", "lavfi", "-i", "sine=d=1"]
  const picture = join(folder.path, "picture.mp4")
  // The count of options, 2 or 4, keeps the two files apart by name. The offset of 60 moves the
  // film's own clock, so a seek has to add the clock's start to the second asked for.
  const src = await folder.make(`late-${options.length}.mkv`, "-i", picture, ...late, "-c:v", "copy", ...options)
  await open(["video", { src }])
  await page.run("settle")
  for (const frame of [3, 10, 30]) await expect.poll(() => shown(frame / 25)).toBe(frame)
})

test("a paused film that only ffmpeg reads shows the frame at the playhead, also where frames come unevenly", async () => {
  // Every other frame is late by a bit.
  const uneven = ["-vf", "settb=1/600,setpts='24*N+10*mod(N,2)'", "-fps_mode", "passthrough", "-enc_time_base", "1/600"]
  const sharp = ["-c:v", "ffv1", "-t", "1"]
  // The codec is one the browser has no decoder for, so the element never gives a picture and the
  // frames have to be read in another way.
  const src = await folder.make("uneven.mkv", "-i", join(folder.path, "picture.mp4"), ...uneven, ...sharp)
  await open(["video", { src }])
  await page.run("settle")
  // Odd frames begin 10/600 s late, about 17 ms, and half a frame is 20 ms, so the time asked for
  // lies within the right frame. Frame 3 begins at 82/600 = 0.137 s and is asked for at 0.14 s.
  for (const frame of [3, 8, 15]) await expect.poll(() => shown((frame + 0.5) / 25)).toBe(frame)
})

test("a paused film shows the frame at the playhead, also where its times are rounded to milliseconds", async () => {
  await open([
    "video",
    { src: await folder.numbered("rounded.webm", "24000/1001", 1, "-c:v", "libvpx", "-qmax", "4", "-b:v", "2M") },
  ])
  await page.run("settle")
  // The exact start of these frames lies just before the rounded one: frame 1 starts at 41.708 ms
  // but is stored as 42 ms. Without the small addition in withinFrame the seek would end on the
  // frame before.
  for (const frame of [1, 5, 8, 11]) await expect.poll(() => shown((frame * 1001) / 24000)).toBe(frame)
})

test("a mask stays on its frame, also while a film is behind the playhead", async () => {
  const src = await folder.make("masked.mov", "-i", film, "-an", "-c:v", "prores_ks")
  // It covers the left half of even frames, and the right one of odd ones.
  const half = (frame: number) => ({ field: Int8Array.of(127, -127).map((cell) => (frame % 2 ? -cell : cell)), score: 1, iou: 1 }) // biome-ignore format: a record
  const header = { gridWidth: 2, gridHeight: 1, width: 64, height: 36, frameRate: 25 }
  const masks = encodeMask(
    header,
    Array.from({ length: 200 }, (_, frame) => half(frame)),
  )
  await writeFile(join(folder.path, "halves.mask"), masks)
  await open([
    "video",
    { src, width: 64, height: 36 },
    ["effect", { type: "brightness", value: 0 }, ["mask", { src: "halves.mask" }]],
  ])
  await page.run("settle")
  const both = async (time: number) => {
    const halves = await page.run("draw", time, [[0.2, 0.5], [0.8, 0.5]]) // biome-ignore format: two places
    const [left, right] = halves.map(([grey]) => frameNumber(grey)) as [number, number]
    // The covered half goes black and reads as 0, so the larger number is the frame and the darker
    // side tells which mask was laid on it.
    return { frame: Math.max(left, right), masked: left < right ? "even" : "odd" }
  }
  const seen: { frame: number; masked: string }[] = []
  // Even and odd take turns, so a mask that followed the playhead while the old frame still stood
  // would be on the wrong side.
  for (const frame of [25, 30, 27, 44]) {
    // Every draw is kept, also those that came too early, since push returns the new length and
    // the entry before it is the one just added.
    await expect.poll(async () => seen[seen.push(await both(frame / 25)) - 1]!.frame).toBe(frame)
  }
  // Frame 0 is black in both halves, as is a picture not there yet, so neither tells anything
  // about the mask.
  const drawn = seen.filter(({ frame }) => frame > 0)
  expect(drawn).toEqual(drawn.map(({ frame }) => ({ frame, masked: frame % 2 ? "odd" : "even" })))
})

test("a clip that outlasts its film holds the last frame", IN_REAL_TIME, async () => {
  await open(["rect", { width: 64, height: 36 }, ["videoPaint", { src: film }]])
  await page.run("settle")
  // The film's last frame is 199, which reads as 49. The seek stops at the element's duration, or
  // each draw at 15 s would start another one.
  await expect.poll(() => shown(15)).toBe(49)
  // It has come to rest: nothing is sought for anew.
  for (let i = 0; i < 5; i++) expect(await shown(15)).toBe(49)

  const frames = await page.run("play", 7.5, 10)
  const behind = frames.filter(({ time }) => time > 8.5).map(({ colour }) => frameNumber(colour[0]))
  expect([...new Set(behind)]).toEqual([49])
})

/** By how many seconds what a frame shows is behind the playhead. */
const lag = ({ time, colour }: PlayedFrame, offset = 0) => {
  // Frame numbers come round every 2 s, so a difference above 1 s is taken as being ahead: at 1.96
  // s a picture numbered 0 gives 1.96, which becomes -0.04. A true lag beyond 1 s can't be told
  // from a lead.
  const behind = (((time + offset) * 25 - frameNumber(colour[0])) % 50) / 25
  return behind > 1 ? behind - 2 : behind
}
/**
 * The median lets single late frames pass. Of an empty list it is undefined, which turns into NaN
 * in the checks below and fails them. It sorts in place, so it is given fresh arrays.
 */
const middle = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

test("playback keeps step with the playhead, also behind a cut", IN_REAL_TIME, async () => {
  await open(["video", { src: film, end: 1 }], ["video", { src: film, start: 1, sourceIn: 4.4 }])
  await page.run("settle")
  // As in the editor, playback starts from a frame that is there.
  await expect.poll(() => shown(0.2)).toBe(5)
  const frames = await page.run("play", 0.2, 2)
  const before = frames.filter(({ time }) => time > 0.4 && time < 0.95)
  const behind = frames.filter(({ time }) => time > 1.2)
  expect(Math.abs(middle(before.map((frame) => lag(frame))))).toBeLessThan(0.25)
  // Behind the cut the film runs 4.4 - 1 = 3.4 s ahead of the scene's clock.
  expect(Math.abs(middle(behind.map((frame) => lag(frame, 3.4))))).toBeLessThan(0.25)

  // Shortly before the cut the second element has to be loaded already and stand paused where it
  // will begin, or the cut would wait for its seek.
  const waiting = frames.findLast(({ time }) => time < 0.8)!.elements
  expect(waiting.map(({ paused }) => paused)).toEqual([false, true])
  expect(waiting.map(({ currentTime }) => Math.round(currentTime * 10) / 10)).toEqual([expect.any(Number), 4.4])
  // What is heard comes from elsewhere.
  expect(frames.at(-1)!.elements.map(({ paused, muted }) => [paused, muted])).toEqual([
    [true, true],
    [false, true],
  ])
  expect((await page.run("loaded")).every(({ paused }) => paused)).toBe(true)
})

test("what plays from the playhead on is there before it plays", async () => {
  // Nothing of it is known yet.
  const [ownFilm, ownSound] = await Promise.all(
    [film, sound].map((path, i) =>
      folder.make(`own ${performance.now()}-${i}${extname(path)}`, "-i", path, "-c", "copy"),
    ),
  )
  await open(
    ["audio", { src: ownSound, sourceIn: 2 }],
    ["audio", { src: ownSound, start: 1.5, sourceIn: 5 }],
    ["video", { src: ownFilm, start: 1.8, sourceIn: 7 }],
    ["audio", { src: ownSound, start: 4 }],
  )
  await page.run("settle")
  // What was asked for while the scene settled doesn't count.
  const before = page.asked.length
  const seconds = () => {
    const blocks = page.asked.slice(before).filter(([channel]) => channel === "media:sound")
    return blocks.map(([, , path, block]) => [path, (block as SoundBlock).number])
  }
  await page.run("standBy", 1)
  // From the playhead at 1 s the first clip is at second 3 of its sound, as it begins at 2. The
  // clips at 1.5 s and 1.8 s start with 5 and 7. The one at 4 s is too far off and must not be
  // asked for.
  await expect.poll(seconds).toEqual([
    [ownSound, 3],
    [ownSound, 4],
    [ownSound, 5],
    [ownSound, 6],
    [ownFilm, 7],
    [ownFilm, 8],
  ])
  expect((await page.run("loaded")).map(({ currentTime }) => Math.round(currentTime))).toEqual([7])
})

// With sound left in, the element loads but has no picture size; with none, it has nothing to
// play. Both have to end in frames that are read instead.
test.each([
  ["the pictures", ["-c:a", "pcm_s16le"]],
  ["anything", ["-an"]],
])("a film of which the browser can't play %s shows all the same", IN_REAL_TIME, async (what, sound) => {
  const src = await folder.make(`${what}.mov`, "-i", film, "-c:v", "prores_ks", ...sound)
  await open(["video", { src }])
  await page.run("settle")
  for (const time of [1, 6.52, 0]) await expect.poll(() => shown(time)).toBe((time * 25) % 50)
  const frames = await page.run("play", 0, 2.5)
  const lately = frames.filter(({ time }) => time > 1.5)
  expect(Math.abs(middle(lately.map((frame) => lag(frame))))).toBeLessThan(0.25)
  // Once frames are read the element has lost its source, so none may be left.
  expect(lately.at(-1)!.elements).toEqual([])
})

test("a film in a box plays at the speed of all that hold it", IN_REAL_TIME, async () => {
  const box: Written = ["rect", { width: 64, height: 36, end: 8 }, ["video", { src: film, playbackRate: 1.5 }]]
  await open(["group", { playbackRate: 2 }, box])
  // The rates multiply: 1.5 of the film times 2 of the group makes 3.
  const frames = await page.run("play", 0, 1)
  // A little more or less keeps it in step.
  expect(Math.abs(frames.at(-1)!.elements[0]!.playbackRate - 3)).toBeLessThan(0.5)
})

test("a clip that a transition holds stands still, also where playback begins in it", async () => {
  const dissolve = { type: "dissolve", duration: 1 }
  const row: Written[] = [
    ["video", { src: film, end: 2, transition: dissolve }],
    ["rect", { start: 2, end: 5, fill: "#000" }],
  ]
  await open(["sequence", {}, ...row])
  await page.run("settle")
  await vi.waitFor(async () => expect(await shown(0.2)).toBe(5))
  // The film's clip ended at 2 s, so here it is there only for the dissolve, and no element may
  // run in any frame.
  const frames = await page.run("play", 2.1, 2.3)
  expect(frames.filter(({ elements }) => elements.some(({ paused }) => !paused))).toEqual([])
})

test("a film that plays in a loop never goes dark", IN_REAL_TIME, async () => {
  const red = await folder.make("red.mp4", "-f", "lavfi", "-i", "color=red:s=1280x720:d=8")
  await open(["video", { src: red }])
  await page.run("settle")
  await expect.poll(async () => (await page.run("draw", 1))[0]![0]).toBeGreaterThan(200)
  // The jump from 2 s back to 1 s comes several times, and each needs a picture while the element
  // is on its way.
  const frames = await page.run("play", 1, 6, [1, 2])
  expect(frames.filter(({ colour }) => colour[0] < 200)).toEqual([])
})

test("a film that is replaced shows its old picture until the new one is there", async () => {
  const make = (colour: string, name: string) => folder.make(name, "-f", "lavfi", "-i", `color=${colour}:s=64x36:d=2`)
  const [shown, next] = [await make("red", "shown.mp4"), await make("blue", "next.mp4")]
  await open(["video", { src: "shown.mp4" }])
  await page.run("settle")
  await expect.poll(async () => (await page.run("draw", 1))[0]![0]).toBeGreaterThan(200)
  // The path stays the same and only the content changes, so the film has to be recognised as new
  // by something other than its name.
  await copyFile(next, shown)
  // Exactly two colours may turn up: a black one between them would mean that the old element was
  // let go too early.
  const colours = await page.run("watchRefresh", 1)
  expect(colours.map((rgb) => rgb.map((value) => Math.round(value / 255)))).toEqual([
    [1, 0, 0],
    [0, 0, 1],
  ])
})

test("the media of nodes that left is let go", async () => {
  await open(["video", { src: film }], ["video", { src: film, start: 0.1 }])
  await page.run("play", 0, 0.3)
  expect(await page.run("loaded")).toHaveLength(2)
  await page.run("removeFirst")
  expect(await page.run("loaded")).toHaveLength(1)
  await page.run("close")
  expect(await page.run("loaded")).toEqual([])
})

test("a long scene keeps the media of a few clips only", async () => {
  await open(...Array.from({ length: 16 }, (_, i): Written => ["video", { src: film, start: i, sourceOut: 1 }]))
  await page.run("settle")
  for (let i = 0; i < 16; i++) {
    // Each clip is drawn once in its middle, so all 16 have needed an element by the end.
    await page.run("draw", i + 0.5)
    await new Promise((later) => setTimeout(later, 300))
  }
  await expect.poll(async () => (await page.run("loaded")).length).toBe(8)
})

test("a step of a paused preview keeps every picture, however many videos it shows", async () => {
  const places = Array.from({ length: 12 }, (_, i): [number, number] => [(i + 0.5) / 12, 0.5])
  const wall = places.map((_, i): Written => ["video", { src: film, x: i * 64, width: 64, height: 36 }])
  await page.run("open", wall, { isLive: true, width: 12 * 64 })
  await page.run("settle")
  const numbers = async (time: number) => (await page.run("draw", time, places)).map(([grey]) => frameNumber(grey))
  const all = (frame: number) => places.map(() => frame)
  await expect.poll(() => numbers(1)).toEqual(all(25))
  // Longer than videos are kept that nobody looks at.
  await new Promise((later) => setTimeout(later, 2500))
  // Asked once, without polling: all twelve seeks begin in this draw, and every video has to give
  // its own old frame.
  expect(await numbers(1.04)).toEqual(all(25))
  await expect.poll(() => numbers(1.04)).toEqual(all(26))
})

test(
  "without a graphics card each frame is drawn at its time, and few of a film are in memory",
  IN_REAL_TIME,
  async ({ skip }) => {
    const plain = await openMediaPage(folder)
    try {
      const clips: Written[] = [
        ["video", { src: film, end: 1 }],
        ["video", { src: film, start: 1, sourceIn: 4.4 }],
      ]
      await plain.run("open", clips, { isLive: true })
      await plain.run("settle")
      const shows = async (time: number) => frameNumber((await plain.run("draw", time))[0]![0])
      await expect.poll(() => shows(0.2)).toBe(5)
      // Without a card the element does give a first picture, but then hands over to the reader
      // and is unloaded. Playing before that would test the wrong source.
      await expect.poll(async () => (await plain.run("loaded")).length).toBe(0)
      const frames = await plain.run("play", 0.2, 2)
      const late = frames.filter(({ time, colour }) => {
        const second = time < 1 ? time : time + 3.4
        // Stricter than the lag above: each frame has to be the exact one. The 0.01 keeps a time
        // right on a frame's start from being rounded down to the frame before.
        return time > 0.4 && Math.floor(second * 25 + 0.01) % 50 !== frameNumber(colour[0])
      })
      // Late frames are excused on a busy machine only; on an idle one the check below fails.
      skip(late.length > 0 && isBusy(), "The machine has too much to do to play a film.")
      expect(late).toEqual([])
      // A step back is there as well.
      await expect.poll(() => shows(0.4)).toBe(10)
    } finally {
      // The shared teardown knows only the other page, so this one is closed here, also after a
      // failure or a skip.
      await plain.close()
    }
  },
)
