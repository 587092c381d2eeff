/*
 * Checks how the media provider reads, rereads and shares the files of a composition, with real
 * files made in one folder and a page that draws them. Tests put files there, have the page `open`
 * a few elements, then ask it for errors, info or pixels. One page and one folder serve all the
 * tests, so file names, the list of asked calls and replaced handlers outlive the test that made
 * them. `open` builds a new provider each time, which inherits from the last one if `isNextBuild`
 * is set.
 */
import { mkdir, readFile, stat, truncate, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { Sources } from "../../../main/library/sources"
import { testFolder } from "../../../main/media/test-media"
import { sourceKey } from "./source-key"
import { type MediaPage, openMediaPage } from "./test-media-page"
import type { Written } from "./test-page"

const folder = testFolder()
let page: MediaPage

beforeAll(async () => {
  page = await openMediaPage(folder)
})
// The page is still undefined here if opening it failed.
afterAll(() => page?.close())

const write = (name: string, content: string | Uint8Array) => writeFile(join(folder.path, name), content)
/**
 * One frame of 64x36 in plain RGB, so red and lime come back as nearly 255 in channel 0 or 1.
 * Gives the path of the file.
 */
const still = (colour: string, name: string) =>
  folder.make(name, "-f", "lavfi", "-i", `color=${colour}:s=64x36`, "-frames:v", "1", "-pix_fmt", "rgb24")

// Of "a/../../b.mp4" the first ".." takes away "a" and the second finds nothing left, so the whole
// `src` comes back as it was written.
test.each([
  ["./clips//a.mp4", "clips/a.mp4"],
  ["clips/../a.mp4", "a.mp4"],
  ["../a.mp4", "../a.mp4"],
  ["a/../../b.mp4", "a/../../b.mp4"],
  ["/films/../a.mp4", "/films/../a.mp4"],
  ["workspace:./a.png", "workspace:./a.png"],
  ["https://example.com/a/../b.png", "https://example.com/a/../b.png"],
])("%s is looked up as %s", (src, key) => {
  expect(sourceKey(src)).toBe(key)
})

test("what is wrong with a file is said under each name that the composition gives it", async () => {
  await mkdir(join(folder.path, "art"))
  await write("art/broken.json", '{"fr": 30')
  await write("art/old.mask", "not a mask, whatever its name says")
  const effect = (src: string): Written => ["effect", { type: "blur", value: 2 }, ["mask", { src }]]
  // Both spellings share one source, and its outcome has to be noted under each of them, since
  // elements look errors up by the `src` they were given.
  await page.run("open", [
    ["lottie", { src: "art/broken.json" }],
    ["lottie", { src: "./art/broken.json" }],
    ["rect", {}, effect("art/old.mask"), effect("art//old.mask")],
    ["video", { src: "none.mp4" }],
  ])
  const { errors } = await page.run("settled")
  const notJson = expect.stringContaining("not valid JSON")
  const notMask = expect.stringMatching(/^Not a mask file .*regenerate it with media_segment\.$/)
  expect(Object.fromEntries(errors)).toEqual({
    "art/broken.json": notJson,
    "./art/broken.json": notJson,
    "art/old.mask": notMask,
    "art//old.mask": notMask,
    "none.mp4": expect.stringMatching(/^No asset "none\.mp4"/),
  })
  expect(await page.run("info", "none.mp4")).toMatchObject({ error: expect.stringMatching(/^No asset/) })
})

test("a file that is replaced shows its new content, and nothing of what is half written", async () => {
  const picture = await still("red", "poster.png")
  const film = await still("lime", "next.png")
  await page.run("open", [["image", { src: "poster.png", end: 2 }]])
  expect((await page.run("exactFrame", 0))[0]![0]).toBeGreaterThan(250)
  expect(await page.run("refresh")).toEqual([])

  const next = await readFile(film)
  // Half a PNG fails the check for wholeness. Because the file counts as being replaced, that
  // failure leads to another try after 150 ms and not to an error.
  await writeFile(picture, next.subarray(0, next.length / 2))
  expect(await page.run("refresh")).toEqual(["poster.png"])
  await new Promise((later) => setTimeout(later, 100))
  expect(await page.run("info", "poster.png")).toMatchObject({ type: "image", width: 64 })
  // `draw` takes what is there now. `exactFrame` would first wait for the files to settle, and
  // this one is still being read.
  expect((await page.run("draw", 0))[0]![0]).toBeGreaterThan(250)
  await writeFile(picture, next)
  await page.run("refresh")
  expect((await page.run("exactFrame", 0))[0]![1]).toBeGreaterThan(250)
  expect((await page.run("settled")).errors).toEqual([])
})

test("the next build of a project hears only of files that are others than in the last one", async () => {
  await still("red", "kept.png")
  const changed = await still("red", "changed.png")
  const next = await still("lime", "other.png")
  // `open` sets the count of changes to 0, so what comes back is how often this build was told to
  // draw anew.
  const build = async (names: string[], isNextBuild = true) => {
    const images = names.map((src): Written => ["image", { src }])
    await page.run("open", images, { isNextBuild })
    await page.run("takeOver")
    return (await page.run("settled")).changes
  }
  const both = ["kept.png", "changed.png"]
  expect(await build(both, false)).toBeGreaterThan(0)
  // The answers equal what was taken over from the last build, so nobody is told.
  expect(await build(both)).toBe(0)
  await writeFile(changed, await readFile(next))
  // The replaced file isn't in this build. The next one inherits from this build alone, so to it
  // `changed.png` is a file heard of for the first time.
  expect(await build(["kept.png"])).toBe(0)
  expect(await build(both)).toBeGreaterThan(0)
  expect((await page.run("exactFrame", 0))[0]![1]).toBeGreaterThan(250)
})

test("a build knows what the last one heard of a file until it took over", async () => {
  await still("red", "late.png")
  const answers: (() => void)[] = []
  // Taken before the spy is set, or the held version would call itself.
  const { resolveSrc } = Sources.prototype
  // The main side runs in the process of the test, so its prototype can be patched here. Each
  // request waits until the test calls its entry in `answers`, which are in the order of asking.
  const held = vi.spyOn(Sources.prototype, "resolveSrc").mockImplementation(async function (this: Sources, ...asked) {
    await new Promise<void>((answer) => answers.push(answer))
    return resolveSrc.apply(this, asked)
  })
  onTestFinished(() => held.mockRestore())
  const image: Written = ["image", { src: "late.png" }]
  await page.run("open", [image])
  expect(await page.run("info", "late.png")).toBeUndefined()
  await page.run("open", [image], { isNextBuild: true })
  expect(await page.run("info", "late.png")).toBeUndefined()
  // One request from each build: asking for `info` again while a file is being read sends no
  // other. Both must have arrived before one is let go, so that index 0 is the older build's.
  await expect.poll(() => answers.length).toBe(2)
  answers[0]!()
  await expect.poll(() => page.run("lastInfo", "late.png")).toMatchObject({ width: 64 })
  await page.run("takeOver")
  // The request of this build is still held, so the width can only come from the last one.
  expect(await page.run("info", "late.png")).toMatchObject({ width: 64 })
  // Lets the second request end too, so that none is left waiting.
  answers[1]!()
})

test("clips that follow a recording wait for their place, measured once", async () => {
  const talk = await folder.make("talk.wav", "-f", "lavfi", "-i", "anoisesrc=d=12:r=16000:seed=3,tremolo=f=0.3")
  // Cut from second 4 of the recording, which itself starts at 1, so the part belongs at 1 + 4 =
  // 5.
  await folder.make("part.wav", "-ss", "4", "-i", talk, "-t", "6")
  const part: Written = ["audio", { src: "part.wav", syncTo: "talk" }]
  await page.run("open", [["audio", { id: "talk", src: "talk.wav", start: 1 }], part, part])
  await page.run("settled")
  // Rounded to steps of 0.02 s, as a measured place is not exact: 5.007 becomes 5.
  const starts = (await page.run("playTimes")).map(([start]) => Math.round(start! * 50) / 50)
  expect(starts).toEqual([1, 5, 5])
  // Two equal parts make one pair of files and so one measurement. The list reaches back to when
  // the page was opened, so a `syncTo` in an earlier test would count here as well.
  expect(page.asked.filter(([channel]) => channel === "media:sync")).toHaveLength(1)
})

test("files that are damaged are named, and never pass for whole ones", async () => {
  const picture = ["-f", "lavfi", "-i", "testsrc2=s=320x180:d=1", "-frames:v", "1"]
  // The index is moved to the front of the file, so a film that has lost its end can still be
  // opened and played up to the cut.
  const film = ["-f", "lavfi", "-i", "color=white:s=64x36:r=25:d=4", "-g", "25", "-qp", "0", "-movflags", "+faststart"]
  const kinds = {
    "a.png": picture,
    "a.jpg": picture,
    "a.webp": picture,
    "a.tiff": picture,
    "a.mp4": film,
    "b.mp4": film,
  }
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9"/></svg>`
  await Promise.all(Object.entries(kinds).map(([name, args]) => folder.make(name, ...args)))
  await write("a.svg", drawing)
  await write("a.srt", "1\n00:00:00,000 --> 00:00:01,000\nHello\n")
  const names = [...Object.keys(kinds), "a.svg", "a.srt"]
  const show = () =>
    page.run("open", [
      ["rect", { width: 8, height: 8 }, ["imagePaint", { src: "a.png" }]],
      ...["a.jpg", "a.webp", "a.tiff", "a.svg"].map((src): Written => ["image", { src, width: 8, height: 8 }]),
      ["captions", { src: "a.srt" }],
      ["video", { src: "b.mp4", width: 8, height: 8 }],
      ["video", { src: "a.mp4", width: 64, height: 36 }],
    ])
  // Whole files come first, to show that the problems found later are due to the cutting.
  await show()
  expect(await page.run("problems")).toEqual({})

  for (const name of names) {
    const path = join(folder.path, name)
    const { size } = await stat(path)
    // Ten bytes of `a.srt` are "1", a line break and "00:00:00", which ends inside the first cue's
    // time.
    await truncate(path, name === "a.srt" ? 10 : Math.floor(size * (name === "b.mp4" ? 0.1 : 0.6)))
  }
  // A new provider doesn't take the files for ones being replaced, so their failures count at
  // once.
  await show()
  expect(Object.keys(await page.run("problems")).sort()).toEqual([...names].sort())
  // At 0.5 s the film is intact and white. At 3.9 s its data is gone, and the pixel has to be
  // mostly red, so an earlier white frame can't pass for the missing one.
  const [[early], [late]] = [await page.run("exactFrame", 0.5), await page.run("exactFrame", 3.9)]
  expect([early, late![0] > 180, late![1] < 60]).toEqual([[255, 255, 255], true, true])
})

test("captions show the words of their file, or of what their scene says", async () => {
  await write("words.vtt", "WEBVTT\n\n00:00.000 --> 00:01.000\nHello there\n")
  const asked: unknown[][] = []
  // The third value of a question is the seed, and 7 stands for a scene in which nothing can be
  // heard.
  page.calls.handle("media:transcribe-scene", async (_caller, ...question: unknown[]) => {
    asked.push(question)
    if (question[2] === 7) throw new Error("The scene has no unmuted audio or video source to transcribe")
    return { transcript: { segments: [{ text: "General Kenobi", words: [] }] }, src: "words.vtt" }
  })
  await page.run("open", [
    ["captions", { src: "words.vtt" }],
    ["captions", { __source: "a.tsx:own" }],
    ["captions", {}],
    ["captions", { __source: "a.tsx:new", seed: 7 }],
  ])
  expect(await page.run("words")).toEqual(["Hello there", "General Kenobi", "General Kenobi", null])
  // The captions with a `src` ask nothing, and the two without a seed share one question with seed
  // 0.
  expect(asked).toEqual([
    ["test", "main", 0],
    ["test", "main", 7],
  ])
  // The third captions got their words too, but have no `__source` and so no entry.
  expect((await page.run("settled")).generations).toEqual([
    { element: "a.tsx:own", state: "done" },
    {
      element: "a.tsx:new",
      state: "failed",
      isNothingSaid: false,
      error: expect.stringMatching(/^The scene has no unmuted/),
    },
  ])

  // While somebody cuts, the last words show, and only the last build asks for new ones.
  page.calls.handle("media:scene-words", async () => ({ segments: [{ text: "As before", words: [] }] }))
  // Emptied in place, because the handler above goes on pushing to this same array.
  asked.length = 0
  for (let cut = 0; cut < 3; cut++) {
    await page.run("open", [["captions", {}]], { isLive: true })
    await vi.waitFor(async () => expect(await page.run("wordsNow")).toEqual(["As before"]))
  }
  // `words` waits for the transcript, and the count is taken after it: three cuts, one question.
  expect([await page.run("words"), asked.length]).toEqual([["General Kenobi"], 1])
})
