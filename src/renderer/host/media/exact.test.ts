import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { frameNumber, testFolder } from "../../../main/media/test-media"
import { type MediaPage, openMediaPage } from "./open-media-page"

const folder = testFolder()
let page: MediaPage

beforeAll(async () => {
  page = await openMediaPage(folder)
})
afterAll(() => page?.close())

/** Browsers decode films of this kind; ffmpeg reads all others. */
const WAYS = ["mp4", "mkv"] as const
/** Neither holds the picture back. */
const SOUND = { mp4: "aac", mkv: "flac" }

describe.each(WAYS)("films in %s", (kind) => {
  test.each([
    ["25", 25],
    ["30000/1001", 25],
    ["30", 60],
    ["60", 60],
    ["60", 24],
  ])("of %s frames a second show the right ones at %d, and the last one to their end", async (rate, fps) => {
    const [a = 0, b = 1] = rate.split("/").map(Number)
    const picture = await folder.numbered(`${a}-${b}.mp4`, rate, 2)
    const film = await folder.make(
      `${a}-${b}-long.${kind}`,
      "-i",
      picture,
      ...LONGER_SOUND,
      "-c:v",
      "copy",
      "-c:a",
      SOUND[kind],
    )
    await page.run("open", [["video", { src: film }]])
    // Matroska rounds to the millisecond, so no frame of an odd rate is asked for at its very start.
    const start = b === 1 ? 0 : 0.01
    const times = Array.from({ length: 2.4 * fps }, (_, i) => start + i / fps)
    const frames = await page.run("exportFrames", times, fps)
    const last = Math.ceil(2 * (a / b)) - 1
    const shown = times.map((time) => Math.min(last, Math.floor((time + 0.0005) * (a / b))) % 50)
    expect(frames.map(([grey]) => frameNumber(grey))).toEqual(shown)
  })
})

const LONGER_SOUND = ["-f", "lavfi", "-i", "sine=d=2.5"]
