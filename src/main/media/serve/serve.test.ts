/*
 * Follows media from the address a project uses to the bytes a window gets. The first half asks
 * serveMedia for files by path, with "project" as the one root and "elsewhere" outside it, then
 * plays a film in a browser. The second half gives resolveMedia and mediaStamps a Sources over the
 * same folder and checks the place, stamp and info they find, also for media that has gone. The
 * tree from beforeAll is shared, and later tests add to its "project/assets", so names there must
 * not clash.
 */
import { mkdir, rm, symlink, utimes, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { text } from "node:stream/consumers"
import { beforeAll, expect, onTestFinished, test, vi } from "vitest"
import type {} from "../../../preload/bridge"
import { startTestBrowser } from "../../../shell/loopback/test-browser"
import type { SchemeRequest } from "../../../shell/shell"
import { mediaStamps, resolveMedia } from "../../library/resolve-media"
import { Sources } from "../../library/sources"
import { testFolder } from "../test-media"
import { installMediaProtocol, serveMedia } from "./media-scheme"

const files = testFolder()
const inFiles = (path: string) => join(files.path, path)
/**
 * The parent folders are made first, since writeFile makes none. Tests that care about content
 * pass their own.
 */
const write = async (path: string, text = "0123456789") => {
  await mkdir(dirname(inFiles(path)), { recursive: true })
  await writeFile(inFiles(path), text)
}

async function get(address: string, headers: Record<string, string> = {}) {
  const request: SchemeRequest = { address, method: "GET", headers, signal: new AbortController().signal }
  // What lies in "elsewhere" has to earn its answer by its type, what lies in "project" by its
  // place or its type.
  const access = { roots: () => [inFiles("project")], origins: ["file://"] }
  const { body, ...answer } = await serveMedia(request, access)
  return { ...answer, text: typeof body === "string" ? body : await text(body as AsyncIterable<Uint8Array>) }
}
const getFile = (path: string, headers?: Record<string, string>) =>
  get(`pelmor-media://file/${encodeURIComponent(inFiles(path))}?v=1-2`, headers)

/**
 * A ".json" name tells nothing, so this has to be recognised by its content, unlike secrets.json.
 */
const LOTTIE = '{"v":"5.7.0","fr":30,"ip":0,"op":60,"w":100,"h":50,"assets":[],"layers":[]}'

beforeAll(async () => {
  for (const name of ["id_rsa", "take.mov", "font.woff2", "Häuser & Co/50% #1?.mp4"]) await write(`elsewhere/${name}`)
  for (const name of ["model.onnx", "assets/clip.mp4"]) await write(`project/${name}`)
  await write("elsewhere/secrets.json", '{"key":"0123456789"}')
  await write("elsewhere/logo.json", LOTTIE)
  // The link leads out of the root, yet is served: its target is a Lottie file wherever it lies.
  await symlink(inFiles("elsewhere/logo.json"), inFiles("project/logo.json"))
  await symlink(inFiles("elsewhere/secrets.json"), inFiles("project/secrets.json"))
  await symlink(inFiles("elsewhere/id_rsa"), inFiles("elsewhere/innocent.mp4"))
  await symlink(inFiles("elsewhere/id_rsa"), inFiles("project/notes.txt"))
  await symlink(inFiles("elsewhere/take.mov"), inFiles("project/linked.mov"))
  // Makes files outside reachable by a path that begins in the root, as "project/folder/id_rsa"
  // below.
  await symlink(inFiles("elsewhere"), inFiles("project/folder"))
  await mkdir(inFiles("project/folder.mp4"))
})

// A row without a third entry expects the ten digits. Both 404 rows have media names, so they pass
// the check of the path and fail later: one can't be opened, the other is a folder.
test.each([
  ["elsewhere/take.mov", 200],
  ["elsewhere/font.woff2", 200],
  ["elsewhere/Häuser & Co/50% #1?.mp4", 200],
  ["elsewhere/id_rsa", 403],
  ["elsewhere/innocent.mp4", 403],
  ["project/model.onnx", 200],
  ["project/linked.mov", 200],
  ["project/notes.txt", 403],
  ["project/folder/id_rsa", 403],
  ["project/assets/../../elsewhere/id_rsa", 403],
  ["project/missing.mp4", 404],
  ["project/folder.mp4", 404],
  ["project/logo.json", 200, LOTTIE],
  ["project/secrets.json", 403],
])("%s is answered with %i", async (path, status, content = "0123456789") => {
  const text = { 200: content, 403: "Forbidden", 404: "Not found" }[status]
  expect(await getFile(path)).toMatchObject({ status, text })
})

// None of these yields a path, so the answer is 403 before a file is opened.
test.each(["pelmor-media://file/take.mov", "pelmor-media://other/%2Fa.mp4", "pelmor-media://file/%", "file:///a.mp4"])(
  "%s names no file",
  async (address) => expect(await get(address)).toMatchObject({ status: 403 }),
)

// For ten bytes "7-99" is cut to min(99, 9) = 9, and "-3" starts at 10 - 3 = 7. With "lines" the
// header is ignored and the whole file comes with 200.
test.each([
  ["bytes=2-5", 206, "2345", "bytes 2-5/10"],
  ["bytes=7-", 206, "789", "bytes 7-9/10"],
  ["bytes=7-99", 206, "789", "bytes 7-9/10"],
  ["bytes=-3", 206, "789", "bytes 7-9/10"],
  ["bytes=-30", 206, "0123456789", "bytes 0-9/10"],
  ["bytes=20-", 416, "Range not satisfiable", "bytes */10"],
  ["lines=1-2", 200, "0123456789", undefined],
])("a request for %s is answered with %i", async (range, status, text, contentRange) => {
  const answer = await getFile("elsewhere/take.mov", { range })
  expect(answer).toMatchObject({ status, text })
  expect(answer.headers["content-range"]).toBe(contentRange)
  // Digits take one byte each, so the text's length is the byte count: "2-5" gives 5 - 2 + 1 = 4.
  if (status < 300) expect(answer.headers["content-length"]).toBe(String(text.length))
})

test("only the app's own pages may read what they are served", async () => {
  const headersFor = async (origin: string) => (await getFile("elsewhere/take.mov", { origin })).headers
  expect(await headersFor("file://")).toMatchObject({
    "content-type": "video/quicktime",
    "access-control-allow-origin": "file://",
    vary: "Origin",
  })
  // "null" is what browsers send for pages with an opaque origin; it must not be taken for one of
  // the app's.
  for (const origin of ["null", "https://example.com"]) {
    expect(await headersFor(origin)).not.toHaveProperty("access-control-allow-origin")
  }
})

test("a window seeks in a film and reads its pixels", async () => {
  const film = await files.recording("elsewhere/screen.mp4")
  const browser = await startTestBrowser()
  onTestFinished(() => browser.close())
  // With no roots, the film is served for its type alone.
  installMediaProtocol(browser.loopback.schemes, { roots: () => [], origins: ["file://"] })
  const { page } = await browser.open()
  // The handle keeps the element in the page, so later calls seek and draw the same video. The
  // function runs there too and sees nothing of this scope, hence the path as an argument.
  const video = await page.evaluateHandle((path) => {
    const video = document.createElement("video")
    video.crossOrigin = "anonymous"
    video.src = globalThis.pelmorAddress(`pelmor-media://file/${encodeURIComponent(path)}`)
    return video
  }, film)
  const colour = () =>
    video.evaluate((video) => {
      // Otherwise a film that fails to load would show up merely as a wrong colour.
      if (video.error) throw new Error(video.error.message)
      const context = new OffscreenCanvas(1, 1).getContext("2d")!
      context.drawImage(video, 0, 0, 1, 1)
      return [...context.getImageData(0, 0, 1, 1).data].map((value) => Math.round(value / 255))
    })
  for (const [time, shown] of [
    [6, [0, 0, 1, 1]],
    [9, [0, 1, 0, 1]],
    [1, [1, 0, 0, 1]],
  ] as const) {
    await video.evaluate((video, time) => {
      video.currentTime = time
    }, time)
    // Setting the time returns before the frame is there, so the colour is asked for until it
    // fits.
    await vi.waitFor(async () => expect(await colour()).toEqual(shown))
  }
})

/**
 * The same project folder for whatever id is asked. A new one for each call, so a test can show
 * what is known without the earlier object.
 */
const newSources = () =>
  new Sources({
    rootDir: inFiles("root"),
    get: () => ({ dir: inFiles("project") }),
    workspaceOf: () => ({ name: "Cooking", dir: inFiles("cooking") }),
  })

test("a src is known by what it is, and its stamp by the file", async () => {
  const sources = newSources()
  const film = ["-f", "lavfi", "-i", "testsrc=s=64x36:r=25:d=1", "-f", "lavfi", "-i", "sine=d=1", "-ac", "2"]
  const abs = await files.make("project/assets/film.mp4", ...film)
  // Given in seconds; the stamp ends in milliseconds, so 5 becomes 5000.
  await utimes(abs, 5, 5)
  const { stamp, info } = await resolveMedia(sources, "p", "film.mp4")
  expect(stamp).toMatch(/^\d+-5000$/)
  expect(info).toMatchObject({
    type: "video",
    width: 64,
    height: 36,
    hasAudio: true,
    audioChannels: 2,
    hasVideo: true,
    fps: 25,
  })

  // Frames go by number: 9 comes before 10, where sorting as text would put "f10" first. The
  // ending may be in capitals, and the text file is not counted.
  for (const name of ["f10.png", "f9.PNG", "notes.txt"]) await write(`project/assets/frames/${name}`)
  expect((await resolveMedia(sources, "p", "frames")).info).toEqual({
    type: "sequence",
    frames: 2,
    frameFiles: [inFiles("project/assets/frames/f9.PNG"), inFiles("project/assets/frames/f10.png")],
  })
  await mkdir(inFiles("project/assets/empty"))
  await expect(resolveMedia(sources, "p", "empty")).rejects.toThrow("empty is a folder with no numbered frames")
  const remote = "https://example.com/a.mp4"
  // A remote address needs no project, is its own place and has no stamp.
  expect(await resolveMedia(sources, undefined, remote)).toEqual({ abs: remote, info: { type: "remote" } })
  // A missing file is listed with null, a remote one is left out altogether.
  expect(await mediaStamps(sources, "p", ["film.mp4", "gone.mp4", remote])).toEqual({
    "film.mp4": stamp,
    "gone.mp4": null,
  })
})

test("a linked Lottie file is where its pictures are", async () => {
  // Lets this test run without the one before it, and does no harm after it.
  await mkdir(inFiles("project/assets"), { recursive: true })
  await symlink(inFiles("elsewhere/logo.json"), inFiles("project/assets/logo.json"))
  const { abs, info } = await resolveMedia(newSources(), "p", "logo.json")
  // The place is the link's target, not the link in the project.
  expect([abs, info.type]).toEqual([inFiles("elsewhere/logo.json"), "lottie"])
})

test("media that went away keeps its length and sound for the project that used it", async () => {
  const address = "workspace:intro.mp4"
  const path = "cooking/.pelmor/assets/intro.mp4"
  await mkdir(dirname(inFiles(path)), { recursive: true })
  const film = ["-f", "lavfi", "-i", "testsrc=s=64x36:r=25:d=1", "-f", "lavfi", "-i", "sine=d=1"]
  const abs = await files.make(path, ...film)
  // Has to come before the file is removed: what is learned here is what the later answers give
  // back.
  await resolveMedia(newSources(), "p", address)
  await rm(abs)
  // New Sources, so the info can't come from the object that saw the file.
  const { info, offline } = await resolveMedia(newSources(), "p", address)
  expect(offline).toMatch(/^workspace:intro\.mp4 is offline: there is no such file in the Cooking workspace's assets/)
  expect(info).toMatchObject({ type: "video", width: 64, height: 36, hasAudio: true, hasVideo: true })
  // Within 0.05 of a second, as an encoded film needn't last exactly one.
  expect(info.duration).toBeCloseTo(1, 1)
  // This one was never resolved, so there is nothing to fall back on and it fails.
  await expect(resolveMedia(newSources(), "p", "workspace:other.mp4")).rejects.toThrow("Put the file back")
  // A link to nowhere takes the removed file's place: the message differs, the remembered info
  // stays.
  await symlink("/unplugged/intro.mp4", abs)
  expect(await resolveMedia(newSources(), "p", address)).toMatchObject({
    offline: "workspace:intro.mp4 is a link whose file has gone. Import the file again.",
    info,
  })

  const sources = newSources()
  await symlink("/unplugged/cut.wav", inFiles("project/assets/cut.wav"))
  const missing = `File not found: ${inFiles("project/assets/cut.wav")}`
  // Without a record a dangling link is an error; the same src resolves below once the records
  // know it.
  await expect(resolveMedia(sources, "p", "cut.wav")).rejects.toThrow(missing)
  // Only a length is kept, so the type and which tracks there are have to follow from the kind.
  const record = { path: "cut.wav", source: "/unplugged/cut.wav", kind: "audio", probed: { duration: 7 } } as const
  sources.records = {
    sourceOf: async () => undefined,
    offline: async (_project, src) => (src === "cut.wav" ? record : undefined),
  }
  expect(await resolveMedia(sources, "p", "cut.wav")).toMatchObject({
    offline: expect.stringMatching(/^cut\.wav is offline: \/unplugged\/cut\.wav was moved/),
    info: { type: "audio", duration: 7, hasAudio: true, hasVideo: false },
  })
})
