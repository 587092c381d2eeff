/*
 * Checks which seconds of a scene an export covers, how many frames may be unanswered at once, and
 * how missing media is put into words. Messages are matched too, so rewording one in the code
 * breaks a case here.
 */
import { expect, test } from "vitest"
import { FrameWindow, framesInFlight } from "./frame-window"
import { lackOf, offlineSentence } from "./offline"
import { type ExportRange, exportSpan } from "./plan"

// The scene lasts 10 s and its work area runs from 1 to 4. An end of -3 becomes 10 - 3 = 7. For 12
// to 14 the end is already cut to 10, so the start has to be tested before emptiness to get this
// message.
test.each<[range: ExportRange | undefined, fps: number, span: [number, number] | RegExp]>([
  [undefined, 30, [1, 4]],
  [[2, -3], 30, [2, 7]],
  [[2, 99], 30, [2, 10]],
  [["60f", "120f"], 60, [1, 2]],
  [["25f", -1], 25, [1, 9]],
  [[1.033, 2.067], 30, [31 / 30, 62 / 30]],
  [[12, 14], 30, /^The range starts at 12 s, but the scene lasts only 10 s/],
  [["120f", 1], 60, /^The range from 2 s to 1 s is empty/],
])("an export of %j at %s frames a second", (range, fps, span) => {
  const read = () => exportSpan([1, 4], 10, range, fps)
  if (Array.isArray(span)) return expect(read()).toEqual(span)
  expect(read).toThrow(span)
})

test("a few frames are on their way at once, and a refusal ends it", async () => {
  const window = new FrameWindow(3)
  let landed = (_taken: true) => {}
  await window.push(new Promise((resolve) => (landed = resolve)))
  await window.push(Promise.resolve({ error: "ffmpeg: exit 1" }))
  // The third reply fills the window, so this push waits for the first. Its rejection is never
  // awaited, as the drain stops at the second reply; the empty handler in `push` keeps it from
  // counting as unhandled.
  const third = window.push(Promise.reject(new Error("never heard of")))
  expect(await Promise.race([third, "waits"])).toBe("waits")
  landed(true)
  await third
  await expect(window.drain()).rejects.toThrow("ffmpeg: exit 1")
  await expect(new FrameWindow(1).push(Promise.resolve({ canceled: true }))).rejects.toMatchObject({ code: "canceled" })
  // Of the 96 MiB, a 3840x2160 frame takes 33,177,600 bytes, so 3 fit. Not even one of the largest
  // fits, but the lower bound still gives 2.
  expect([960 * 540, 1920 * 1080, 3840 * 2160, 7680 * 4320].map((pixels) => framesInFlight(pixels * 4))).toEqual([
    4, 4, 3, 2,
  ])
})

test("offline media is counted by its clips and named by its files", () => {
  const media = (name: string, ...clips: string[]) => ({ src: name, name, clips, reason: "" })
  expect(offlineSentence([media("a.mp4")])).toBe("1 clip is offline: a.mp4")
  expect(offlineSentence([media("a.mp4", "x", "y"), media("b.wav", "z")])).toBe("3 clips are offline: a.mp4 and b.wav")
  const four = ["a", "b", "c", "d"].map((name) => media(name))
  expect(offlineSentence(four)).toBe("4 clips are offline: a, b and 2 more")
  const captions = { kind: "captions" as const, src: "", name: "captions", clips: [], reason: "No network." }
  expect([offlineSentence([captions]), lackOf([captions])]).toEqual([
    "The captions can't be made: No network",
    "without captions",
  ])
  const font = { kind: "font" as const, src: "", name: "Title", clips: [], reason: "The font Title isn't installed." }
  // Files lead the sentence whatever their place in the list.
  expect(offlineSentence([font, media("a.mp4")])).toBe("1 clip is offline: a.mp4. The font Title isn't installed")
  expect(lackOf([media("a.mp4"), captions, font, font])).toBe(
    "with a Media Offline slate, without captions and in another font",
  )
})
