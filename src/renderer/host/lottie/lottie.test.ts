/*
 * Draws small Lottie files in a real page and judges the frames by their size, hash and share of
 * covered pixels. The files are written to a temporary folder first, then one page is opened on it
 * and shared by all tests. Because the page keeps its clips and its raster between tests, a file
 * has to be opened before a frame of it is asked for, and the first test has to stay first.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { HTTPRequest } from "puppeteer-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { type AppPage, openAppPage } from "../test-host/app-page"
import { FILES } from "./test-files"
import type * as testPage from "./test-page"

/**
 * Types only: the callbacks given to `evaluate` run in the page, so they can't reach variables
 * here and get paths as arguments.
 */
declare const script: typeof testPage

const GREEN = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAGQAAAAyCAYAAACqNX6+AAAAX0lEQVR42u3RMQ0AAAzDsPIn3VLYucMKgzipXmUBEAEBIiBABASIgAAREAEBIiBABASIgAAREAEBIiBABASIgAAREAEBIiBABASIgAAREAEBIiBABASIgAAREAEBomsDBCzrKzaPBQAAAAAASUVORK5CYII=",
  "base64",
)

let folder: string
let app: AppPage
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-lottie-"))
  await mkdir(join(folder, "images"))
  await writeFile(join(folder, "images", "green.png"), GREEN)
  for (const [name, text] of Object.entries(FILES)) await writeFile(join(folder, name), text)
  app = await openAppPage("src/renderer/host/lottie/test-page.ts", folder)
})
afterAll(async () => {
  await app?.close()
  await rm(folder, { recursive: true, force: true })
})

const open = (name: string) => app.page.evaluate((abs) => script.open(abs), join(folder, name))
const frame = (name: string, ...how: [time: number, width?: number, height?: number, mode?: "exact"]) =>
  app.page.evaluate((abs, how) => script.frame(abs, ...how), join(folder, name), how)

// Once the library has loaded, nothing asks for canvaskit.js again, so after any other animation
// the block would have no effect.
test("a player that didn't start is started again by the next animation", async () => {
  // While interception is on, a request hangs until it is answered, so all others are continued.
  const { page } = app
  const block = (request: HTTPRequest) =>
    request.url().endsWith("canvaskit.js") ? request.abort() : request.continue()
  await page.setRequestInterception(true)
  page.on("request", block)
  expect(await open("full.json")).toMatch("The Lottie renderer is missing from the app")
  page.off("request", block)
  await page.setRequestInterception(false)
  expect(await open("full.json")).toEqual([])
})

test("a frame depends on its time alone", async () => {
  await open("sliding.json")
  const first = await frame("sliding.json", 0.5)
  const next = await frame("sliding.json", 0.5 + 1 / 30)
  // Half a frame on at 30 fps: the box stands at x 25, 25.83 and 26.67, which makes three
  // pictures.
  const between = await frame("sliding.json", 0.5 + 1 / 60)
  expect(new Set([first.hash, next.hash, between.hash]).size).toBe(3)
  // A late, larger frame moves the animation on and grows the shared surface; neither may show in
  // the small frame that follows.
  await frame("sliding.json", 1.9, 900, 700)
  expect(await frame("sliding.json", 0.5)).toEqual(first)
  await open("sliding.json")
  expect(await frame("sliding.json", 0.5)).toEqual(first)
})

test("a frame fills the size that is asked for, up to what a preview or a file needs", async () => {
  await open("full.json")
  // The longer side stops at 2048 live and at 4096 when exact, and 2:1 is kept.
  const sizes = [
    await frame("full.json", 0, 5000, 2500),
    await frame("full.json", 0, 5000, 2500, "exact"),
    await frame("full.json", 2, 80, 80),
  ]
  expect(sizes.map(({ width, height, cover }) => [width, height, cover])).toEqual([
    [2048, 1024, 1],
    [4096, 2048, 1],
    [80, 80, 1],
  ])
})

test.each([
  ["masks", "masked.json", 0.45, 0.55, []],
  ["pictures beside the file", "pictured.json", 1, 1, []],
  ["text in a font of the app", "titled.json", 0.05, 0.4, []],
  [
    "text in a font that nobody has",
    "titled-strangely.json",
    0.05,
    0.4,
    ["The font Title was not found; the animation's text is set in Inter instead."],
  ],
])("%s show", async (_what, name, least, most, warnings) => {
  // A failed open gives its message as a string, which never equals these lists.
  expect(await open(name)).toEqual(warnings)
  const { cover } = await frame(name, 1)
  expect(cover).toBeGreaterThanOrEqual(least)
  expect(cover).toBeLessThanOrEqual(most)
})

test.each([
  ["broken.json", "not valid JSON"],
  ["endless.json", "could not build this animation"],
  ["missing.json", "could not be read"],
])("%s says what is wrong", async (name, sentence) => {
  expect(await open(name)).toMatch(sentence)
})
