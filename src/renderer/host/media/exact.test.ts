/*
 * Checks that exact frames and exports show the right picture at the right time, with the right
 * colours, size and orientation. Most tests make a small film or picture with ffmpeg, open a scene
 * with it in the one shared page, ask for frames at given times and compare sampled pixels with
 * values worked out by hand. Films whose grey tells the frame number turn timing questions into
 * comparisons of numbers. The scene in the page is what the latest `open` put there, so the order
 * of calls within a test matters. Some tests also open their scene live and check the preview.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest"
import { openReaders } from "../../../main/media/frames/frame-readers"
import { grabFrame } from "../../../main/media/frames/grab-frame"
import { probe } from "../../../main/media/probe"
import { frameNumber, testFolder, turnSideways } from "../../../main/media/test-media"
import { encodeMask } from "../../../shared/mask/mask-file"
import { type MediaPage, openMediaPage } from "./test-media-page"
import type { Rgb, Written } from "./test-page"

const folder = testFolder()
/**
 * Set before the first test and shared by them all, so each test opens its own scene before it
 * asks for frames.
 */
let page: MediaPage

beforeAll(async () => {
  page = await openMediaPage(folder)
})
// The page is missing here if opening it failed, and that error should be the one that is
// reported.
afterAll(() => page?.close())

/** Browsers decode films of the first kind; ffmpeg reads all others. */
describe.each([
  ["mp4", "aac"],
  ["mkv", "flac"],
])("films in %s", (kind, sound) => {
  /** A film in which each frame shows its number, with sound that goes on for another half second. */
  async function numbered(rate: string, seconds: number): Promise<string> {
    // A rate such as 30000/1001 has a slash, which would otherwise name a folder.
    const name = `${rate.replace("/", "-")}-${seconds}`
    const picture = await folder.numbered(`${name}.mp4`, rate, seconds)
    const longer = ["-f", "lavfi", "-i", `sine=d=${seconds + 0.5}`]
    // The picture is copied, not encoded again, so both kinds hold the very same frames and differ
    // only in container and sound.
    return folder.make(`${name}-sound.${kind}`, "-i", picture, ...longer, "-c:v", "copy", "-c:a", sound)
  }

  test.each([
    ["25", 25],
    ["30000/1001", 25],
    ["30", 60],
    ["60", 60],
    ["60", 24],
  ])("of %s frames a second show the right ones at %d, and the last one to their end", async (rate, fps) => {
    // A whole rate has no second part, so `b` falls back to 1; 30000/1001 gives both.
    const [a = 0, b = 1] = rate.split("/").map(Number)
    await page.run("open", [["video", { src: await numbered(rate, 2) }]])
    // Matroska rounds to the millisecond, so no frame of an odd rate is asked for at its very start.
    const start = b === 1 ? 0 : 0.01
    // Goes on to 2.4 seconds, past the 2 seconds of picture but within the 2.5 of sound, so the
    // tail has to hold the last frame.
    const times = Array.from({ length: 2.4 * fps }, (_, i) => start + i / fps)
    const frames = await page.run("exportFrames", times, fps)
    // The number of the last frame, counted from 0: 2 seconds at 30000/1001 are 59.94 frames, so
    // 60 are expected and the last is 59.
    const last = Math.ceil(2 * (a / b)) - 1
    // Half a millisecond is added because a time meant to be a frame's start may fall just short
    // of it. At 60 frames a second, time 2/24 is frame 5 and must not become 4. The greys repeat
    // after 50 numbers, so frame 119 is read as 19.
    const shown = times.map((time) => Math.min(last, Math.floor((time + 0.0005) * (a / b))) % 50)
    expect(frames.map(([grey]) => frameNumber(grey))).toEqual(shown)
  })

  test("show the frames of their cuts, in whatever order they are asked for", async () => {
    const src = await numbered("10", 24)
    const cut: Written = ["video", { src, keep: [[10, 12], [20, 21.5]] }] // biome-ignore format: one range a line says no more
    await page.run("open", [cut])
    // Times in the scene and the film's frames at 10 a second. The first range fills 0 to 2 and
    // the second 2 to 3.5, so 3 is one second into the second range: 21 seconds, frame 210. Time 2
    // already belongs to the second range. The order jumps back and forth, so reading only
    // forwards can't pass.
    const expected = [
      [3, 210],
      [0, 100],
      [1.9, 119],
      [2, 200],
      [0.15, 101],
      [3.4, 214],
    ] as const
    for (const [time, frame] of expected) {
      const [[grey]] = (await page.run("exactFrame", time)) as [Rgb]
      // The time is compared along with the number so that a failure names it.
      expect([time, frameNumber(grey)]).toEqual([time, frame % 50])
    }
  })

  test("are ready when a transition begins to show them, and slow ones hold each frame", async () => {
    const src = await numbered("30", 4)
    const [transition, sourceOut] = [{ type: "dissolve", duration: 2 }, 2]
    // The dissolve lies evenly about the cut at 2, from 1 to 3. The film is therefore seen a
    // second before its own start, and has to hold its first frame, number 30, until then.
    await page.run("open", [
      [
        "sequence",
        {},
        ["rect", { end: 2, width: 64, height: 36, fill: "#000", transition }],
        ["video", { src, start: 2, sourceIn: 1, sourceOut, playbackRate: 0.5 }],
      ],
    ])
    // At half speed, time 3 is 1.5 seconds into the film, frame 45. One frame later it is at 45.5,
    // still 45, and only the one after that shows 46.
    const times = [0.9, 1 + 1 / 30, 1.5, 3, 3 + 1 / 30, 3 + 2 / 30]
    const frames = await page.run("exportFrames", times, 30)
    // Each number is four steps of grey, and video has 219 steps from black to white, stretched
    // here to 255. Frame 30 is about 140; a quarter into the dissolve, over black, that leaves
    // about 35.
    const white = (frame: number) => (4 * frame * 255) / 219
    const expected = [0, white(30) / 60, white(30) / 4, white(45), white(45), white(46)]
    // Neighbouring numbers are more than 4 apart, so a tolerance of 2 still tells them from each
    // other once the film shows fully.
    for (const [i, [grey]] of frames.entries()) expect(Math.abs(grey - expected[i]!)).toBeLessThan(2)
  })

  test.each([24, 25, 60])("at %d frames a second hold the last one before their cut in a transition", async (fps) => {
    const src = await numbered(String(fps), 1)
    // The cut is at frame 10 and the dissolve reaches 4 frames to either side, so frames 10, 11
    // and 13 are asked for while the film is past its end but still seen.
    const [cut, transition] = [10 / fps, { type: "dissolve", duration: 8 / fps }]
    // A single pixel in the corner follows the film, so the dissolve has something to lead to
    // while the film's grey stays readable elsewhere.
    const corner: Written = ["rect", { start: cut, end: 1, width: 1, height: 1 }]
    await page.run("open", [["sequence", {}, ["video", { src, end: cut, transition }], corner]])
    // The file itself goes on for a whole second, so a reader that ran past the cut would give 10,
    // 11 and 13 instead of 9.
    const frames = await page.run("exportFrames", [8, 9, 10, 11, 13].map((frame) => frame / fps), fps) // biome-ignore format: one line reads better
    expect(frames.map(([grey]) => frameNumber(grey))).toEqual([8, 9, 9, 9, 9])
  })

  test("have the colours that they were made of, stand upright, and shrink without loss", async () => {
    const colours = ["C03020", "20A040", "3050F0", "E0E0E0"]
    const patches = colours.map((colour, i) => `color=0x${colour}:s=320x720:d=0.2[${i}]`).join(";")
    // The patches stay in red, green and blue until the one conversion whose matrix is named, so
    // the expected colours are known.
    const graph = `${patches};[0][1][2][3]hstack=4,format=gbrp,scale=out_color_matrix=bt709,format=yuv420p`
    const sharp = ["-c:v", "libx264", "-qp", "2"]
    const film = await folder.make(`colours.${kind}`, "-filter_complex", graph, ...sharp)
    const places = colours.map((_, i): [number, number] => [(i + 0.5) / 4, 0.5])
    // First at full size, then at a tenth of it, where the film is shrunk a lot.
    for (const width of [1280, 128]) {
      const size = { width, height: width * (9 / 16) }
      await page.run("open", [["video", { src: film, ...size }]], size)
      const shown = await page.run("exactFrame", 0, places)
      const made = colours.map((colour) => [0, 2, 4].map((at) => Number.parseInt(colour.slice(at, at + 2), 16)))
      // The largest error of any channel in any patch has to stay below 4.
      expect(
        Math.max(...shown.flatMap((rgb, i) => rgb.map((value, k) => Math.abs(value - made[i]![k]!)))),
      ).toBeLessThan(4)
    }
    if (kind !== "mp4") return
    await turnSideways(film)
    await page.run("open", [["video", { src: film, width: 72, height: 128 }]], { width: 72, height: 128 })
    const [top, bottom] = await page.run("exactFrame", 0, [
      [0.5, 0.1],
      [0.5, 0.9],
    ])
    // Turned, the left patch, C03020, is on top and the right one, E0E0E0, at the bottom. A turn
    // the other way would put the light grey on top, and its blue of 224 would fail the last
    // check.
    expect([top![0] > 180, bottom![2] > 180, top![2] < 100]).toEqual([true, true, true])
  })
})

test("a photo stands upright, however the camera was held", async () => {
  const quarter = (x: number, y: number, colour: string) => `drawbox=x=${x}:y=${y}:w=30:h=20:color=${colour}:t=fill`
  const quarters = ["color=red:s=60x40", quarter(30, 0, "lime"), quarter(0, 20, "blue"), quarter(30, 20, "yellow")]
  const still = ["-frames:v", "1", "-pix_fmt", "yuvj444p", "-q:v", "2"]
  const jpeg = await readFile(await folder.make("held.jpg", "-f", "lavfi", "-i", quarters.join(), ...still))
  // In reading order: top left, top right, bottom left, bottom right. An unturned photo thus
  // spells rgby.
  const corners = [0, 1, 2, 3].map((i): [number, number] => [i % 2 ? 0.9 : 0.1, i < 2 ? 0.1 : 0.9])
  // The order of the questions matters: blue is settled first, then green by its lack of red, and
  // what is left is red or yellow, which differ in green.
  const letter = ([red, green, blue]: Rgb) => (blue > 128 ? "b" : red < 128 ? "g" : green < 128 ? "r" : "y")
  const shown: string[] = []
  for (let held = 1; held <= 8; held++) {
    const src = join(folder.path, `held-${held}.jpg`)
    // The orientation is a single hex digit here, so `held` has to stay below 10 or the digits no
    // longer pair up into bytes.
    const exif = `ffe100224578696600004d4d002a0000000800010112000300000001000${held}000000000000`
    // A JPEG has to begin with its two-byte start marker, so the orientation goes in right behind
    // it.
    await writeFile(src, Buffer.concat([jpeg.subarray(0, 2), Buffer.from(exif, "hex"), jpeg.subarray(2)]))
    const grabbed = join(folder.path, `grabbed-${held}.png`)
    // The grabbed frame is opened as a picture of its own and has to come out upright just like
    // the photo.
    await writeFile(grabbed, await grabFrame(src, 0))
    const { width, height } = await probe(src)
    const drawn = []
    for (const picture of [src, grabbed]) {
      await page.run("open", [["image", { src: picture, width, height }]], { width, height })
      drawn.push((await page.run("exactFrame", 0, corners)).map(letter).join(""))
    }
    shown.push([`${width}x${height}`, ...drawn].join(" "))
  }
  // Each entry is the probed size, the corners of the photo and those of the grabbed frame. From
  // the fifth on, the photo lies on its side, so width and height change places: the sixth, turned
  // clockwise by a quarter, has blue at top left and red at top right.
  expect(shown).toEqual([
    ...["60x40 rgby rgby", "60x40 gryb gryb", "60x40 ybgr ybgr", "60x40 byrg byrg"],
    ...["40x60 rbgy rbgy", "40x60 bryg bryg", "40x60 ygbr ygbr", "40x60 gyrb gyrb"],
  ])
})

test("a film in wider colours looks as players show it", async () => {
  const tags = ["-color_trc", "bt709", "-color_primaries", "bt2020", "-colorspace", "bt2020nc", "-color_range", "tv"]
  // A strong red, as such a film writes it.
  const red = "color=0xA15445:s=64x36:d=0.2,format=gbrp,scale=out_color_matrix=bt2020,format=yuv420p"
  const src = await folder.make("wide-colours.mp4", "-f", "lavfi", "-i", red, "-c:v", "libx264", "-qp", "1", ...tags)
  await page.run("open", [["video", { src, width: 64, height: 36 }]])
  const [shown] = await page.run("exactFrame", 0)
  // Shown without conversion, the red would be 161, 84, 69, far outside the tolerance.
  for (const [i, value] of [192, 64, 64].entries()) expect(Math.abs(shown![i]! - value)).toBeLessThan(6)
})

test.each(["mp4", "mkv"])("a wide film in %s that names no colours has those of high definition", async (kind) => {
  const green = "color=0x20A040:s=1280x536:d=0.2,format=gbrp,scale=out_color_matrix=bt709,format=yuv420p"
  const src = await folder.make(`scope.${kind}`, "-f", "lavfi", "-i", green, "-c:v", "libx264", "-qp", "2")
  await page.run("open", [["video", { src, width: 64, height: 27 }]])
  const [shown] = await page.run("exactFrame", 0, [[0.5, 0.3]])
  // Read with the matrix of standard definition, the green channel would come out near 180 instead
  // of 160.
  for (const [i, value] of [0x20, 0xa0, 0x40].entries()) expect(Math.abs(shown![i]! - value)).toBeLessThan(4)
})

test("a film whose pixels aren't square is as wide as players show it", async () => {
  // 48 pixels, each 4/3 as wide as high, make a picture of 64 by 36. The red strip takes up the
  // top 4 rows.
  const strips = "color=blue:s=48x36:d=0.2,drawbox=h=4:color=red:t=fill,setsar=4/3"
  const film = await folder.make("wide.mp4", "-f", "lavfi", "-i", strips, "-pix_fmt", "yuv420p")
  // Some files say so only in the picture's own stream.
  const unboxed = join(folder.path, "wide-stream.mp4")
  // Latin-1 gives one character for each byte, so the film survives the round trip. The new name
  // is as long as the old one, so nothing in the file moves, and players skip a box called free.
  await writeFile(unboxed, Buffer.from((await readFile(film, "latin1")).replace("pasp", "free"), "latin1"))
  for (const src of [film, unboxed]) {
    await page.run("open", [["video", { src, width: 64, height: 36 }]])
    // Taken as 48 by 36 and enlarged to fill the width, the film would be 48 high and lose 6 rows
    // at the top, and with them the red strip.
    expect((await page.run("exactFrame", 0, [[0.5, 0.03]]))[0]![0], src).toBeGreaterThan(150)
  }
})

// For each transfer curve, the signal of white and of the middle grey, as a share of the full
// range.
test.each([
  ["arib-std-b67", 0.75, 0.44],
  ["smpte2084", 0.581, 0.408],
])("phone footage in %s shows white as white, in exports and in the preview", async (transfer, white, grey) => {
  // Left white, right the grey in the middle.
  const level = (signal: number) => Math.round(64 + signal * 876)
  // Colour channels at 512 are neutral in 10 bits, so only brightness is tested. For the first
  // curve, white is 64 + 0.75 × 876 = 721.
  const picture = `nullsrc=s=64x36:r=25:d=1,format=yuv420p10le,geq=lum='if(lt(X,32),${level(white)},${level(grey)})':cb=512:cr=512`
  const tags = ["-color_trc", transfer, "-color_primaries", "bt2020", "-colorspace", "bt2020nc", "-color_range", "tv"]
  // Lossless, so that the levels reach the decoder exactly as they were written.
  const vp9 = ["-c:v", "libvpx-vp9", "-lossless", "1"]
  const src = await folder.make(`${transfer}.webm`, "-f", "lavfi", "-i", picture, ...vp9, ...tags)
  const places: [number, number][] = [[0.25, 0.5], [0.75, 0.5]] // biome-ignore format: two places
  const looksRight = ([left, right]: Rgb[]) => {
    expect(Math.min(...left!)).toBeGreaterThanOrEqual(250)
    for (const value of right!) expect(Math.abs(value - 128)).toBeLessThan(8)
  }
  await page.run("open", [["video", { src, width: 64, height: 36 }]])
  looksRight(await page.run("exactFrame", 0.2, places))
  await page.run("open", [["video", { src, width: 64, height: 36 }]], { isLive: true })
  await page.run("settled")
  // The preview may not have its picture at the first draw, so it is drawn again until it looks
  // right or the time is up.
  await vi.waitFor(async () => looksRight(await page.run("draw", 0.2, places)))
})

test("a recording in plain red, green and blue shows them in the preview, too", async () => {
  const codec = ["-c:v", "libx264rgb", "-qp", "1"]
  const src = await folder.make("screen.mp4", "-f", "lavfi", "-i", "color=0xC03020:s=64x36:r=25:d=1", ...codec)
  await page.run("open", [["video", { src, width: 64, height: 36 }]], { isLive: true })
  await page.run("settled")
  await vi.waitFor(async () => {
    const [shown] = await page.run("draw", 0.2, [[0.5, 0.5]])
    for (const [i, value] of [0xc0, 0x30, 0x20].entries()) expect(Math.abs(shown![i]! - value)).toBeLessThan(4)
  })
})

test("a grade looks the same whether the processor or the graphics card works it out", async () => {
  const strips = "color=0x806040:s=32x36:d=0.2[a];color=0x2050A0:s=32x36:d=0.2[b];[a][b]hstack,format=yuv420p"
  const src = await folder.make("graded.mp4", "-filter_complex", strips)
  const places: [number, number][] = [[0.25, 0.5], [0.75, 0.5]] // biome-ignore format: two places
  const grade = { exposure: 0.7, contrast: 30, saturation: 150, look: "tealOrange", opacity: 0.8 }
  // `more` comes last, so it overrides the settings shared by all three runs.
  const graded = async (more: object): Promise<number[]> => {
    await page.run("open", [["video", { src, width: 64, height: 36 }, ["colorGrade", { ...grade, ...more }]]])
    return (await page.run("exactFrame", 0, places)).flat()
  }
  const plain = await graded({ basic: false, creative: false })
  const here = await graded({})
  // Only a shader knows where a pixel stands, and nobody sees so slight a vignette.
  for (const [i, value] of (await graded({ vignetteAmount: 0.01 })).entries()) {
    expect(Math.abs(value - here[i]!)).toBeLessThan(3)
  }
  // Makes sure that the grade does something at all; otherwise two ungraded pictures would pass as
  // equal.
  expect(Math.max(...here.map((value, i) => Math.abs(value - plain[i]!)))).toBeGreaterThan(20)
})

test("an export's graded frames are those that are drawn one by one, also while the grade changes", async () => {
  const src = await folder.numbered("to-grade.mp4", "30", 1)
  // Exposure is steady up to frame 9, changes until frame 18 and is steady again, so the export
  // passes through both cases and both changes between them.
  const keys = ([[0.3, 0.2], [0.6, 1]] as const).map(([time, value]): Written => ["keyframe", { time, value }]) // biome-ignore format: two keys
  const grade: Written = ["colorGrade", { look: "tealOrange" }, ["keyframeTrack", { property: "exposure" }, ...keys]]
  await page.run("open", [["video", { src, width: 64, height: 36 }, grade]])
  const times = Array.from({ length: 30 }, (_, i) => i / 30)
  const frames = await page.run("exportFrames", times, 30)
  // A round corner far from the middle has each frame read back from where it was drawn.
  await page.run("open", [["video", { src, width: 64, height: 36, cornerRadius: 2 }, grade]])
  for (const [i, time] of times.entries()) expect([i, frames[i]]).toEqual([i, (await page.run("exactFrame", time))[0]])
})

test("an export holds only the readers of the clips around it, and closes them", async () => {
  const src = await folder.numbered("clip.mkv", "30", 2)
  const clips = Array.from({ length: 12 }, (_, i): Written => ["video", { src, start: i, sourceOut: 1 }])
  await page.run("open", [["sequence", {}, ...clips]])
  const open: number[] = []
  // Counts the open readers every 2 milliseconds while the export runs, since the limit has to
  // hold throughout and not just at the end.
  const watch = setInterval(() => open.push(openReaders("job:")), 2)
  const times = Array.from({ length: 360 }, (_, i) => i / 30)
  const frames = await page.run("exportFrames", times, 30)
  clearInterval(watch)
  // Each clip lasts a second and begins at the start of the film, so the numbers begin anew every
  // 30 frames.
  expect(frames.map(([grey]) => frameNumber(grey))).toEqual(times.map((_, i) => i % 30))
  expect(Math.max(...open)).toBeLessThanOrEqual(3)
  // The last clip's reader stays open after the export until the page closes its scene.
  expect(openReaders("job:")).toBe(1)
  await page.run("close")
  // Readers close a little after the page says so, so the count is asked for until it is 0.
  await expect.poll(() => openReaders("job:")).toBe(0)
})

test("pictures, numbered pictures and masks show as they are at that time", async () => {
  const still = await folder.make("still.png", ..."-f lavfi -i color=lime:s=64x36 -frames:v 1".split(" "))
  await mkdir(join(folder.path, "frames"))
  // Picture N has a grey of 20 × N, so at 10 a second time 0.5 shows 100.
  const greys = "nullsrc=s=64x36:r=10:d=1,format=gray,geq=lum='20*N'"
  await folder.make("frames/%d.png", "-f", "lavfi", "-i", greys, "-start_number", "1")
  const header = { gridWidth: 4, gridHeight: 4, width: 64, height: 36, frameRate: 10 }
  // Positive values are inside the mask: columns 0 and 1 of the four, the left half.
  const left = { field: Int8Array.from({ length: 16 }, (_, i) => (i % 4 < 2 ? 127 : -127)), score: 1, iou: 1 }
  await writeFile(join(folder.path, "left.mask"), encodeMask(header, [left, null]))
  const dark: Written = ["effect", { type: "brightness", value: 0 }, ["mask", { src: "left.mask" }]]
  await page.run("open", [
    ["image", { src: still, width: 32, height: 36, end: 5 }, dark],
    ["image", { src: "./frames", frameRate: 10, x: 32, width: 32, height: 36 }],
  ])
  const shown: number[][] = []
  for (const time of [0, 0.1, 0.5, 0.9, 1.2]) {
    // Left half of the still, right half of the still, and the numbered pictures beside it. At 1.2
    // the ten numbered pictures are over, and nothing is left there.
    const places = [0.1, 0.4, 0.75].map((x): [number, number] => [x, 0.5])
    shown.push((await page.run("exactFrame", time, places)).map(([, green]) => Math.round(green / 10) * 10))
  }
  // The mask covers the left half in its first frame and nothing after it.
  expect(shown).toEqual([
    [0, 250, 0],
    [250, 250, 20],
    [250, 250, 100],
    [250, 250, 180],
    [250, 250, 0],
  ])

  // The mask is in the alpha channel: opaque on the left, clear on the right, so only the left
  // half turns black.
  const hole = "nullsrc=s=64x36,format=rgba,geq=r=0:g=0:b=0:a='255*lt(X,32)'"
  const mask = await folder.make("hole.png", "-f", "lavfi", "-i", hole, "-frames:v", "1")
  const black: Written = ["effect", { type: "brightness", value: 0 }, ["mask", { src: mask }]]
  await page.run("open", [black, ["rect", { width: 64, height: 36, fill: "#0f0" }]])
  const halves = [0.25, 0.75].map((x): [number, number] => [x, 0.5])
  expect((await page.run("exactFrame", 0, halves)).map(([, green]) => green)).toEqual([0, 255])
})

test("photos of more than 64 megapixels show beside each other", async () => {
  // 8200 × 8200 is about 67 million pixels for each photo.
  const photo = (colour: string) =>
    folder.make(`${colour}.jpg`, "-f", "lavfi", "-i", `color=${colour}:s=8200x8200`, "-frames:v", "1")
  const [left, right] = [await photo("red"), await photo("blue")]
  await page.run("open", [
    ["image", { src: left, width: 32, height: 36, end: 2 }],
    ["image", { src: right, x: 32, width: 32, height: 36, end: 2 }],
  ])
  const halves = [0.25, 0.75].map((x): [number, number] => [x, 0.5])
  const [red, blue] = await page.run("exactFrame", 0, halves)
  expect([red![0] > 200, blue![2] > 200]).toEqual([true, true])
  await page.run("close")
})

test("a drawing that names no size of its own fits its box", async () => {
  const halves = `<path fill="red" d="M0 0h16v18H0z"/><path fill="blue" d="M16 0h16v18H16z"/>`
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 18">${halves}</svg>`
  await writeFile(join(folder.path, "halves.svg"), drawing)
  await page.run("open", [["image", { src: "halves.svg", width: 64, height: 36, end: 2 }]])
  // Close to both outer edges and to either side of the middle: a drawing that is too small, too
  // large or shifted would miss one of them.
  const places = [0.02, 0.48, 0.52, 0.98].map((x): [number, number] => [x, 0.5])
  const [red, blue] = [
    [255, 0, 0],
    [0, 0, 255],
  ]
  expect(await page.run("exactFrame", 0, places)).toEqual([red, red, blue, blue])
})

test("words, pages, animations and shaders are there in the first frame, and what can't be is said", async () => {
  const box = { width: 16, height: 36, end: 2 }
  await writeFile(join(folder.path, "red.json"), JSON.stringify(RED_LOTTIE))
  await writeFile(join(folder.path, "words.srt"), "1\n00:00:00,000 --> 00:00:02,000\nHHHHHHHHHHHH\n")
  await page.run("open", [
    ["html", { ...box }, ["div", { style: "height: 36px; background: #00f" }]],
    ["lottie", { ...box, x: 16, src: "red.json", objectFit: "fill" }],
    ["rect", { ...box, x: 32, fill: "#fff" }, ["shaderPaint", { wgsl: shader("vec4f(0, 1, 0, 1)") }]],
  ])
  const places = [0.1, 0.35, 0.6].map((x): [number, number] => [x, 0.5])
  expect(await page.run("exactFrame", 0.5, places)).toEqual([
    [0, 0, 255],
    [255, 0, 0],
    [0, 255, 0],
  ])
  await page.run("open", [["lottie", { ...box, src: "words.srt" }]])
  // An animation that can't be read doesn't fail the frame; a dark red stands in its place.
  expect(await page.run("exactFrame", 0.5, [[0.1, 0.5]])).toEqual([[0x5c, 0x28, 0x28]])
  await page.run("open", [["captions", { src: "words.srt", end: 2 }]], { width: 640, height: 360 })
  // Where the words stand is left open, so a grid of points over the whole frame is searched for a
  // bright one.
  expect((await page.run("exactFrame", 0.5, everywhere)).some(([red]) => red > 200)).toBe(true)

  // The page is laid out in the box of the words: a stripe of it is as wide there as it says.
  const stripe: Written = ["div", { style: "width: 60px; height: 200px; background: #f00" }]
  // Solid blocks instead of letters, so that the page shows through without gaps at the sampled
  // points.
  const text: Written = ["text", { fontSize: 100, end: 2 }, "████████", ["htmlPaint", {}, stripe]]
  await page.run("open", [text], { width: 640, height: 360 })
  // 10 pixels to either side of the stripe's edge at 60: red within it, and no longer red beyond,
  // as green at 255 shows.
  const beside = [50, 70].map((x): [number, number] => [x / 640, 60 / 360])
  expect((await page.run("exactFrame", 0.5, beside)).map(([, green]) => green)).toEqual([0, 255])

  const broken = ["shaderPaint", { __source: "index.tsx:glow", wgsl: shader("nonsense") }] as Written
  await page.run("open", [["rect", { ...box }, broken]])
  // Unlike the unreadable animation, a broken shader fails the frame, and the message names the
  // element by its `__source`.
  await expect(page.run("exactFrame", 0)).rejects.toThrow(/<shaderPaint> index\.tsx:glow: The shader does not compile/)
})

/**
 * 40 columns by 10 rows as shares of the frame: point 41 is at 0.025, 0.1.
 */
const everywhere = Array.from({ length: 400 }, (_, i): [number, number] => [(i % 40) / 40, Math.floor(i / 40) / 10])
/**
 * The text goes into the shader as it is, so a word that WGSL doesn't know keeps it from
 * compiling.
 */
const shader = (color: string) => `@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f { return ${color}; }`

/** A second of a red square that fills its frame. */
const RED_LOTTIE = {
  ...{ v: "5.7.0", fr: 30, ip: 0, op: 30, w: 100, h: 100, assets: [] },
  layers: [{ ty: 1, ip: 0, op: 30, st: 0, sw: 100, sh: 100, sc: "#ff0000", ks: {} }],
}
