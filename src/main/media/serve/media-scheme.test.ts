/*
 * Checks which files serveMedia hands out and how, with requests built by hand and at the end
 * through a real browser. The tree holds "project", the one root, and "elsewhere", which lies
 * outside it, with links between the two. It is made once before the tests, which then ask for
 * paths in it through getFile and get. Most files hold the same ten digits, so a status, a text
 * and a byte range can be told from known content.
 */
import { mkdir, symlink, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { text } from "node:stream/consumers"
import { beforeAll, expect, onTestFinished, test, vi } from "vitest"
import type {} from "../../../preload/bridge"
import { startTestBrowser } from "../../../shell/loopback/test-browser"
import type { SchemeRequest } from "../../../shell/shell"
import { testFolder } from "../test-media"
import { installMediaProtocol, serveMedia } from "./media-scheme"

const files = testFolder()
const inFiles = (path: string) => join(files.path, path)
/**
 * Ten one-byte characters, so the last byte is number 9: the range answers below count on it.
 */
const write = async (path: string, text = "0123456789") => {
  await mkdir(dirname(inFiles(path)), { recursive: true })
  await writeFile(inFiles(path), text)
}

async function get(address: string, headers: Record<string, string> = {}) {
  const request: SchemeRequest = { address, method: "GET", headers, signal: new AbortController().signal }
  const access = { roots: () => [inFiles("project")], origins: ["file://"] }
  const { body, ...answer } = await serveMedia(request, access)
  // A refusal's body is a string, a file's is a stream that is read to its end here. A null body,
  // as an empty file gets, would fail.
  return { ...answer, text: typeof body === "string" ? body : await text(body as AsyncIterable<Uint8Array>) }
}
/**
 * Encoded as one part, slashes, "#", "?" and "%" in a name stay in the path. The query is no part
 * of it and must not change which file is found.
 */
const getFile = (path: string, headers?: Record<string, string>) =>
  get(`pelmor-media://file/${encodeURIComponent(inFiles(path))}?v=1-2`, headers)

const LOTTIE = '{"v":"5.7.0","fr":30,"ip":0,"op":60,"w":100,"h":50,"assets":[],"layers":[]}'

beforeAll(async () => {
  // The digits are no film or font: the served type is told from the name.
  for (const name of ["id_rsa", "take.mov", "font.woff2", "Häuser & Co/50% #1?.mp4"]) await write(`elsewhere/${name}`)
  for (const name of ["model.onnx", "assets/clip.mp4"]) await write(`project/${name}`)
  await write("elsewhere/secrets.json", '{"key":"0123456789"}')
  await write("elsewhere/logo.json", LOTTIE)
  await symlink(inFiles("elsewhere/logo.json"), inFiles("project/logo.json"))
  await symlink(inFiles("elsewhere/secrets.json"), inFiles("project/secrets.json"))
  // The name passes the first check, the place the link leads to fails the second.
  await symlink(inFiles("elsewhere/id_rsa"), inFiles("elsewhere/innocent.mp4"))
  await symlink(inFiles("elsewhere/id_rsa"), inFiles("project/notes.txt"))
  await symlink(inFiles("elsewhere/take.mov"), inFiles("project/linked.mov"))
  await symlink(inFiles("elsewhere"), inFiles("project/folder"))
  // Opening may work, but it is no file, hence 404 and not 403.
  await mkdir(inFiles("project/folder.mp4"))
})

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

// In turn: a path that isn't absolute, another host, an escape that can't be decoded, another
// scheme.
test.each(["pelmor-media://file/take.mov", "pelmor-media://other/%2Fa.mp4", "pelmor-media://file/%", "file:///a.mp4"])(
  "%s names no file",
  async (address) => expect(await get(address)).toMatchObject({ status: 403 }),
)

// Ends are included and cut to the file: "-30" gives max(0, 10 - 30) = 0, so 0-9 and still 206.
// "20-" starts after 9, hence 416. An unknown unit counts as no range.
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
  // The 416 answer carries no length.
  if (status < 300) expect(answer.headers["content-length"]).toBe(String(text.length))
})

test("only the app's own pages may read what they are served", async () => {
  const headersFor = async (origin: string) => (await getFile("elsewhere/take.mov", { origin })).headers
  expect(await headersFor("file://")).toMatchObject({
    "content-type": "video/quicktime",
    "access-control-allow-origin": "file://",
    vary: "Origin",
  })
  for (const origin of ["null", "https://example.com"]) {
    expect(await headersFor(origin)).not.toHaveProperty("access-control-allow-origin")
  }
})

test("a window seeks in a film and reads its pixels", async () => {
  const film = await files.recording("elsewhere/screen.mp4")
  const browser = await startTestBrowser()
  onTestFinished(() => browser.close())
  installMediaProtocol(browser.loopback.schemes, { roots: () => [], origins: ["file://"] })
  const { page } = await browser.open()
  const video = await page.evaluateHandle((path) => {
    const video = document.createElement("video")
    // Without this the canvas would be tainted and getImageData would throw. It has to be set
    // before the source.
    video.crossOrigin = "anonymous"
    video.src = globalThis.pelmorAddress(`pelmor-media://file/${encodeURIComponent(path)}`)
    return video
  }, film)
  // The whole picture shrinks to one pixel, and rounding each channel to 0 or 1 forgives what
  // encoding changes. Before a frame is there alpha is 0, which matches no expected colour.
  const colour = () =>
    video.evaluate((video) => {
      if (video.error) throw new Error(video.error.message)
      const context = new OffscreenCanvas(1, 1).getContext("2d")!
      context.drawImage(video, 0, 0, 1, 1)
      return [...context.getImageData(0, 0, 1, 1).data].map((value) => Math.round(value / 255))
    })
  // Out of order, so it has to seek forwards and back.
  for (const [time, shown] of [
    [6, [0, 0, 1, 1]],
    [9, [0, 1, 0, 1]],
    [1, [1, 0, 0, 1]],
  ] as const) {
    await video.evaluate((video, time) => {
      video.currentTime = time
    }, time)
    await vi.waitFor(async () => expect(await colour()).toEqual(shown))
  }
})
