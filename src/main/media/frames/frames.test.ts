/*
 * Checks that frames read from films are those a player would have on screen, with real ffmpeg
 * runs on small films made for each test. The films carry their answer in the picture: a frame
 * number that is read back from one colour value, or plain colours that change at known times.
 * Reads go through the handlers of `frameHandlers`, so the key, the owning page and the reader's
 * reuse of its stream are tested along with the decoding. Readers outlive a single read and are
 * shared by key, so every test closes its own at the end. Grabbed PNGs, raw batches and the
 * picking of moments are checked in the same way.
 */
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { afterEach, describe, expect, test, vi } from "vitest"
import type { Page } from "../../../shell/shell"
import { ffmpeg } from "../ffmpeg"
import { probe } from "../probe"
import { frameNumber, testFolder, turnSideways } from "../test-media"
import { pickAutoFrames } from "./auto-frames"
import { type FrameRequest, RESTS_AFTER_MS } from "./frame-reader"
import { closeReaders, type FrameReply, frameHandlers, openReaders, readersHeld } from "./frame-readers"
import { grabFrame, grabFrames } from "./grab-frame"
import { framesAt } from "./picture-input"
import { colorPrints, fingerprints } from "./prints"
import { readRawFrames } from "./raw-frames"

const files = testFolder()

/**
 * The handlers take different values, so they are cast to one loose signature to be looked up by
 * channel name.
 */
type Handler = (caller: { page: Page }, ...values: unknown[]) => unknown
const channels = new Map(Object.entries(frameHandlers) as [string, Handler][])

/**
 * Keeps one listener for each event, which is enough because a page is watched only once, however
 * many readers it owns. Emitting an event that nobody listens to does nothing.
 */
function fakePage() {
  const listeners = new Map<string, () => void>()
  const page = { on: (event: string, listener: () => void) => listeners.set(event, listener) } as unknown as Page
  return { page, emit: (event: string) => listeners.get(event)?.() }
}
const worker = fakePage().page

/**
 * Asks as a page would. A key's first read makes its reader and later ones go on with it, so a
 * test that wants a fresh stream needs another key. Values in `request` replace the defaults.
 */
const read = (key: string, request: Partial<FrameRequest>, page = worker) =>
  channels.get("media:frame")!({ page }, key, {
    fps: 30,
    width: 64,
    height: 36,
    ...request,
  }) as Promise<FrameReply | null>

// Takes every reader whose key is "job" or starts with "job:". Keys in these tests have to begin
// that way, or their ffmpeg would stay open and count in the next test.
afterEach(() => closeReaders("job"))

describe("the frame on screen", () => {
  // Hardly any loss, since the frame's number is read from a colour value.
  const H264 = ["-c:v", "libx264", "-qp", "1"]
  const VP9 = ["-c:v", "libvpx-vp9", "-lossless", "1", "-deadline", "realtime", "-cpu-used", "8"]

  // Each case reads half a second from `start` on, at the rate of an export.
  test.each([
    { name: "25.mp4", fps: 25, at: 30, start: 0.1 },
    { name: "25.mov", fps: 25, at: 25, start: 0.48 },
    { name: "29.97.mp4", fps: 30000 / 1001, at: 30000 / 1001, start: (1001 / 30000) * 7 },
    { name: "29.97.mov", fps: 30000 / 1001, at: 25, start: 0.2 },
    { name: "30.webm", codec: VP9, fps: 30, at: 30, start: 1 / 15 },
    { name: "30.mkv", fps: 30, at: 60, start: 0.5 },
    { name: "25.ts", fps: 25, at: 25, start: 12.6 },
    // These count time in whole frames.
    { name: "25.mxf", codec: ["-c:v", "mpeg2video", "-qscale:v", "1"], fps: 25, at: 25, start: 1.2 },
    { name: "25.avi", codec: ["-c:v", "ffv1"], fps: 25, at: 30, start: 1.2 },
    { name: "29.97.avi", codec: ["-c:v", "ffv1"], fps: 30000 / 1001, at: 25, start: 2.501 },
    // Frames that refer to later ones begin two later in it, and it is opened at its very start.
    { name: "h264.avi", codec: [...H264, "-g", "25"], fps: 25, at: 25, start: 0.2, delay: 2 },
  ])("of $name from $start s, $at times a second", async ({ name, codec = [], fps, at, start, delay = 0 }) => {
    const path = await files.numbered(name, String(fps), start + 0.7, ...codec)
    // Half a second of output times. For "25.mp4" they are 0.1, 0.133, 0.167, 0.2 and 0.233 and so
    // on, which show frames 2, 3, 4, 5 and 5: at 30 a second, some frames of a 25 fps film come
    // twice.
    const times = Array.from({ length: Math.ceil(at / 2) }, (_, k) => start + k / at)
    const shown = []
    // One after the other on one key, so that the stream reads on as in an export. Numbers start
    // again after 50 frames: at 12.6 s of a 25 fps film, frame 315 shows 15.
    for (const time of times) shown.push(frameNumber((await read("job:clip", { path, time, fps: at }))!.data[0]!))
    // Half a millisecond late is in time: some containers round that much.
    expect(shown).toEqual(times.map((time) => (Math.floor((time + 0.0005) * fps) - delay) % 50))
  })

  test("of a film whose sound is stored with a run-up", async () => {
    const picture = await files.numbered("silent.webm", "30", 1, ...VP9)
    // The picture is copied unchanged, so only the added sound can shift where the film begins.
    const path = await files.make("heard.webm", "-i", picture, ...source("sine=d=1"), "-c:v", "copy", "-c:a", "libopus")
    const times = [0, 1, 2, 15, 29].map((frame) => frame / 30)
    const shown = []
    for (const time of times) shown.push(frameNumber((await read("job:clip", { path, time }))!.data[0]!))
    expect(shown).toEqual([0, 1, 2, 15, 29])
  })

  test("of a broadcast that was cut anywhere is in time with its sound", async () => {
    const picture = await files.numbered("sent.mp4", "25", 2, ...H264, "-g", "25")
    const sound = source("sine=r=48000:d=2")
    const whole = await files.make("sent.ts", "-i", picture, ...sound, "-c:v", "copy", "-c:a", "aac")
    const packets = await readFile(whole)
    const cut = join(files.path, "cut.ts")
    // A transport stream consists of packets of 188 bytes. Cutting at a multiple of that keeps the
    // packets whole, while the picture may start between two key frames.
    await writeFile(cut, packets.subarray(188 * Math.floor((packets.length * 0.3) / 188)))
    const starts = async (path: string) => (await probe(path)).tracks.map(({ firstTimestamp }) => firstTimestamp)
    // The cut file's time counts from its earliest track, be it sound or picture. If that lay 0.6
    // s after the first picture of the whole film, 0.9 s would show frame 37, from 1.5 × 25 =
    // 37.5.
    const [[first = 0], begin] = [await starts(whole), Math.min(...(await starts(cut)))]
    for (const time of [0.9, 1, 1.1]) {
      const { data } = (await read(`job:${time}`, { path: cut, time, fps: 25 }))!
      expect(frameNumber(data[0]!)).toBe(Math.floor((begin + time - first) * 25))
    }
  })

  test("stays until the next one begins, and the last one for ever", async () => {
    const path = await files.recording("screen.mp4")
    // Red stands until 5 s, blue until 8 s and green to the end. The first two times lie just
    // before a change, the third far behind the end.
    const cases = [
      [4.96, "red"],
      [7.96, "blue"],
      [60, "green"],
    ] as const
    for (const [time, shown] of cases) {
      expect(colour((await read(`job:${time}`, { path, time }))!.data), `read at ${time}`).toBe(shown)
      expect(colour(await pixels(await grabFrame(path, time))), `grabbed at ${time}`).toBe(shown)
    }
    // 240 reads at 30 a second cover 2 s to 10 s: three seconds of red, three of blue and two of
    // green.
    const film = []
    for (let k = 0; k < 240; k++) film.push(colour((await read("job:on", { path, time: 2 + k / 30 }))!.data))
    expect(film).toEqual([...Array(90).fill("red"), ...Array(90).fill("blue"), ...Array(60).fill("green")])
    const prints = await colorPrints(path, 2, 9, 1, 1)
    expect(prints.map(({ time, cells }) => [time, colour(cells, 1)])).toEqual([
      [2, "red"],
      [3, "red"],
      [4, "red"],
      [5, "blue"],
      [6, "blue"],
      [7, "blue"],
      [8, "green"],
    ])
  })
})

test("a picture is read upright, with its transparency, and in the colours that players show", async () => {
  const phone = await files.make(
    "phone.mp4",
    ...source("color=red:s=64x36:d=0.2[a];color=blue:s=64x36:d=0.2[b];[a][b]vstack"),
  )
  await turnSideways(phone)
  // Two pictures of 64x36 on top of each other make 64x72, and turned sideways 72x64.
  const { data } = (await read("job:phone", { path: phone, time: 0, width: 72, height: 64 }))!
  // A pixel has four bytes, so 71 × 4 is where the top row's last pixel begins. Red was on top and
  // is now on the right.
  expect([colour(data), colour(data.subarray(71 * 4))]).toEqual(["blue", "red"])

  const glass = await files.make(
    "glass.webm",
    ...source("color=red@0.5:s=64x36:d=0.2,format=yuva420p"),
    "-c:v",
    "libvpx-vp9",
  )
  // Half of 255 is 127.5. A precision of -0.5 allows a distance below 1.58, so 126 to 128 pass.
  expect((await read("job:glass", { path: glass, time: 0 }))!.data[3]).toBeCloseTo(127, -0.5)
  expect((await pixels(await grabFrame(glass, 0)))[3]).toBeCloseTo(127, -0.5)

  for (const [name, matrix, ...codec] of [
    ["hd.mp4", "bt709", "-c:v", "libx264", "-qp", "1"],
    ["photo.webp", "bt601", "-quality", "95"],
    ["photo.tif", "bt601"],
  ] as const) {
    const graph = `color=0xC03020:s=1280x720:d=0.04,format=rgb24,scale=out_color_matrix=${matrix},format=yuv420p`
    const path = await files.make(name, ...source(graph), ...codec)
    const [red, green, blue] = (await read(`job:${name}`, { path, time: 0 }))!.data
    // Reading with the wrong matrix would shift the channels by more than this allows: red, for
    // one, has to lie between 190 and 194.
    const furthest = Math.max(Math.abs(red! - 0xc0), Math.abs(green! - 0x30), Math.abs(blue! - 0x20))
    expect(furthest, name).toBeLessThanOrEqual(2)
  }
})

test("a grabbed frame shows its film's colours in a browser, too", async () => {
  const tags = ["-color_trc", "bt709", "-color_primaries", "bt709", "-colorspace", "bt709"]
  const film = await files.make("tagged.mp4", ...source("color=red:s=64x36:d=0.1"), "-pix_fmt", "yuv420p", ...tags)
  // What would tell of another screen.
  expect((await grabFrame(film, 0)).toString("latin1")).not.toMatch(/gAMA|cHRM|cICP/)
})

test("a grabbed frame fits inside its limits, covers a size exactly, and is read of stills too", async () => {
  const still = await files.make("still.jpg", ...source("color=lime:s=320x180"), "-frames:v", "1")
  const size = async (options: object) => {
    const png = await grabFrame(still, 3, options)
    // In a PNG, width and height follow the signature of 8 bytes and the length and name of the
    // first part, 4 bytes each.
    return [png.readUInt32BE(16), png.readUInt32BE(20)]
  }
  expect(await size({})).toEqual([320, 180])
  // 48 × 320 / 180 is 85.3. With both sides limited to 160, the width decides and the height
  // becomes 90.
  expect(await size({ maxHeight: 48 })).toEqual([85, 48])
  expect(await size({ maxWidth: 160, maxHeight: 160 })).toEqual([160, 90])
  expect(await size({ maxWidth: 999 })).toEqual([320, 180])
  expect(await size({ cover: { width: 50, height: 50 } })).toEqual([50, 50])
  const sound = await files.make("sound.wav", ...source("sine=d=0.1"))
  await expect(grabFrame(sound, 0)).rejects.toThrow(/^ffmpeg failed: /)
})

test("frames that are grabbed together are those that each time shows by itself", async () => {
  const path = await files.numbered("together.mp4", "30000/1001", 4)
  // Out of order, with one time twice, one exactly where frame 1 begins and one past the end. The
  // results have to come back in this order.
  const times = [0.48, 0, 1001 / 30_000, 0.48, 0.51, 3.1, 3.98, 9]
  const pngs = await grabFrames(path, times)
  const shown = await Promise.all(pngs.map(async (png) => frameNumber((await pixels(png as Buffer))[0]!)))
  // Four seconds at 29.97 fps hold frames 0 to 119, so 9 s gives the last one, which shows 19.
  const last = 119
  expect(shown).toEqual(times.map((time) => Math.min(last, Math.floor(((time + 0.0005) * 30_000) / 1001)) % 50))

  const sound = await files.make("no-picture.wav", ...source("sine=d=0.1"))
  // A failure takes the place of its frame, and the call itself doesn't reject.
  expect(await grabFrames(sound, [0, 0.05])).toEqual([expect.any(Error), expect.any(Error)])
})

describe("readers", () => {
  // A frame of 1920x1080 has 8,294,400 bytes, so 8 fit into 64 MB. One of 5000x4000 has 80 million
  // and none would fit, but two are allowed all the same. Small ones are limited by the 30 of a
  // second.
  test.each([
    { width: 64, height: 36, most: 30 },
    { width: 1920, height: 1080, most: 8 },
    { width: 5000, height: 4000, most: 2 },
  ])("work ahead by a second, or by what fits in memory: $width x $height", async ({ width, height, most }) => {
    const path = await files.numbered("ahead.mp4", "30", 3)
    await read("job:ahead", { path, time: 0, width, height })
    const frame = width * height * 4
    await vi.waitFor(() => expect(readersHeld().bytes).toBeGreaterThanOrEqual(most * frame))
    await new Promise((later) => setTimeout(later, 100))
    // The pipe is paused only after a piece was taken in, so one piece may go beyond the limit.
    expect(readersHeld().bytes).toBeLessThanOrEqual(most * frame + 64 * 1024)
  })

  test("go on from where they are, and start anew for a step back or another size", async () => {
    const path = await files.numbered("steps.mp4", "25", 2)
    const number = async (time: number, request = {}) =>
      frameNumber((await read("job:steps", { path, time, fps: 25, ...request }))!.data[0]!)
    const pids = new Set<number>()
    // Each frame to read, and how many ffmpegs have run by then. Frame 1 is asked for twice and
    // kept, 9 is reached by reading on, and 4 lies behind, which takes a second process.
    for (const [frame, opened] of [
      [0, 1],
      [1, 1],
      [1, 1],
      [9, 1],
      [4, 2],
      [5, 2],
    ] as const) {
      expect(await number(frame / 25)).toBe(frame)
      expect(pids.add(readersHeld().pids[0]!).size).toBe(opened)
    }
    expect((await read("job:steps", { path, time: 0.2, fps: 25, width: 32, height: 18 }))!.data).toHaveLength(
      32 * 18 * 4,
    )
    // Asked for without waiting, these run in turn. The first opens the file again for the former
    // size, and the others go on from there.
    const together = await Promise.all([6, 7, 8].map((frame) => number(frame / 25)))
    expect(together).toEqual([6, 7, 8])
  })

  test("hold no file open for somebody who has gone, and go on when they are back", async () => {
    const path = await files.numbered("left.mp4", "25", 2)
    // Only these two are faked, so that ffmpeg's output still arrives.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
    try {
      const number = async (frame: number) =>
        frameNumber((await read("job:left", { path, time: frame / 25, fps: 25 }))!.data[0]!)
      expect(await number(3)).toBe(3)
      vi.advanceTimersByTime(RESTS_AFTER_MS - 1)
      expect(readersHeld().pids).toHaveLength(1)
      vi.advanceTimersByTime(1)
      expect(readersHeld()).toEqual({ bytes: 0, pids: [] })
      // The reader itself stays under its key and opens the file again at the time asked for.
      expect([await number(4), await number(5)]).toEqual([4, 5])
    } finally {
      vi.useRealTimers()
    }
  })

  test("are closed by whole parts of their key, and with the page that reads", async () => {
    const path = await files.numbered("keys.mp4", "25", 1)
    const [page, other] = [fakePage(), fakePage()]
    for (const key of ["job:1", "job:1:back", "job:12"]) await read(key, { path, time: 0 }, page.page)
    await read("job:other", { path, time: 0 }, other.page)
    // Another page than the owner may close readers. This takes "job:1" and "job:1:back" and
    // leaves "job:12" and "job:other".
    channels.get("media:frames-close")!({ page: worker }, "job:1")
    expect(openReaders("job:")).toBe(2)
    // Readers are listed in the order they were opened, so the first id is that of "job:12", which
    // goes with its page.
    const { pids } = readersHeld()
    page.emit("crashed")
    expect(openReaders()).toBe(1)
    // Signal 0 only asks whether the process exists, and throws once it is gone.
    await vi.waitFor(() => expect(() => process.kill(pids[0]!, 0)).toThrow())
  })

  test("fail where their ffmpeg does, after what it decoded", async () => {
    const path = await files.numbered("killed.mp4", "25", 2)
    // So large that only 8 of the 50 frames are decoded ahead, and ffmpeg is still at work when it
    // is killed.
    const request = { path, fps: 25, width: 1920, height: 1080 }
    await read("job:killed", { ...request, time: 0 })
    process.kill(readersHeld().pids[0]!, "SIGKILL")
    // Frames that were decoded before the kill are still handed out, so the failure comes some
    // reads later.
    const readOn = async () => {
      for (let k = 1; k < 50; k++) await read("job:killed", { ...request, time: k / 25 })
    }
    await expect(readOn()).rejects.toThrow(`Reading frames from ${path} failed: ffmpeg was stopped (SIGKILL)`)

    const broken = join(files.path, "broken.mp4")
    await writeFile(broken, "not a film")
    const failure = read("job:broken", { path: broken, time: 0 })
    await expect(failure).rejects.toThrow(
      /ffmpeg exited with code \d+: .+\. Check that the file plays, or replace it\.$/,
    )

    vi.stubEnv("PELMOR_FFMPEG", "/nowhere/ffmpeg")
    await expect(read("job:none", { path, time: 0 })).rejects.toThrow(
      "ffmpeg could not start: /nowhere/ffmpeg is missing.",
    )
    vi.unstubAllEnvs()
  })
})

test("raw frames come in whole batches, and none after a failure of whoever takes them", async () => {
  const path = await files.numbered("batches.mp4", "25", 2)
  // Starts at frame 10, as 0.4 × 25 is 10, and ends after ten frames: two batches of four and a
  // rest of two. Three bytes make a pixel here, without opacity.
  const request = { start: 0.4, vf: `${framesAt(25)},scale=8:8`, frameBytes: 8 * 8 * 3, batchFrames: 4, maxFrames: 10 }
  const batches: number[][] = []
  await readRawFrames(path, request, (frames, count) => {
    expect(frames).toHaveLength(count * request.frameBytes)
    batches.push(Array.from({ length: count }, (_, i) => frameNumber(frames[i * request.frameBytes]!)))
  })
  expect(batches).toEqual([
    [10, 11, 12, 13],
    [14, 15, 16, 17],
    [18, 19],
  ])
  const full = () => Promise.reject(new Error("disk full"))
  await expect(readRawFrames(path, request, full)).rejects.toThrow("disk full")
  await expect(readRawFrames(path, { ...request, signal: AbortSignal.abort() }, () => {})).rejects.toThrow("Canceled")
})

test("moments are picked where the picture stands still and is new, and within long movements", async () => {
  // A grey, from 2 s on a cut that takes a second to settle, from 5 s on five seconds of steady movement.
  const levels = (i: number) => (i < 4 ? 0.2 : i < 6 ? 0.2 + (i - 3) * 0.2 : i < 10 ? 0.8 : 0.8 - (i - 9) * 0.05)
  const samples = Array.from({ length: 20 }, (_, i) => ({ time: i / 2, cells: new Float32Array(1024).fill(levels(i)) }))
  const picks = pickAutoFrames(samples, 30)
  // The grey reaches 0.8 at 3 s, and 3.5 s is the first sample that finds it unchanged.
  expect(picks.slice(0, 2)).toEqual([0, 3.5])
  expect(picks.at(-1)).toBeGreaterThanOrEqual(5)
  expect(pickAutoFrames(samples, 1)).toHaveLength(1)

  const path = await files.recording("moments.mp4")
  // The colours change at 5 s and 8 s, and each is picked half a second later.
  expect(pickAutoFrames(await fingerprints(path, 0, 10), 30)).toEqual([0, 5.5, 8.5])
})

/** The name of a plain colour. */
function colour(cells: ArrayLike<number>, full = 255): string {
  // Looks at the first pixel or cell only. Rounding forgives small losses, so 254, 0, 1 is still
  // "100"; a mixed colour comes back as its digits, which a failed test then shows.
  const bits = [0, 1, 2].map((i) => Math.round(cells[i]! / full)).join("")
  return { "100": "red", "010": "green", "001": "blue" }[bits] ?? bits
}

const source = (graph: string) => ["-f", "lavfi", "-i", graph]

/**
 * Decodes a PNG to RGBA, so that grabbed frames can be compared like those that are read.
 */
const pixels = (png: Uint8Array) =>
  ffmpeg(["-f", "png_pipe", "-i", "pipe:0", "-f", "rawvideo", "-pix_fmt", "rgba", "pipe:1"], { input: png })
