import { mkdir, rm, symlink, utimes, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { beforeAll, expect, test } from "vitest"
import { testFolder } from "../media/test-media"
import { mediaStamps, resolveMedia } from "./resolve-media"
import { Sources } from "./sources"

const files = testFolder()
const inFiles = (path: string) => join(files.path, path)
const write = async (path: string, text = "0123456789") => {
  await mkdir(dirname(inFiles(path)), { recursive: true })
  await writeFile(inFiles(path), text)
}

const LOTTIE = '{"v":"5.7.0","fr":30,"ip":0,"op":60,"w":100,"h":50,"assets":[],"layers":[]}'

beforeAll(() => mkdir(inFiles("project/assets"), { recursive: true }))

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
  await utimes(abs, 5, 5)
  const { stamp, info } = await resolveMedia(sources, "p", "film.mp4")
  expect(stamp).toMatch(/^\d+-5000-[\da-f]{8}$/)
  expect(info).toMatchObject({
    type: "video",
    width: 64,
    height: 36,
    hasAudio: true,
    audioChannels: 2,
    hasVideo: true,
    fps: 25,
  })

  for (const name of ["f10.png", "f9.PNG", "._f9.PNG", "preview.png"]) await write(`project/assets/frames/${name}`)
  expect((await resolveMedia(sources, "p", "frames")).info).toEqual({
    type: "sequence",
    hasAudio: false,
    frames: 2,
    frameFiles: [inFiles("project/assets/frames/f9.PNG"), inFiles("project/assets/frames/f10.png")],
  })
  for (const name of ["f1 left.png", "f2 left.png"]) await write(`project/assets/left/${name}`)
  expect((await resolveMedia(sources, "p", "left")).info).toMatchObject({ type: "sequence", frames: 2 })
  await mkdir(inFiles("project/assets/empty"))
  await expect(resolveMedia(sources, "p", "empty")).rejects.toThrow("empty is a folder with no numbered frames")
  const remote = "https://example.com/a.mp4"
  expect(await resolveMedia(sources, undefined, remote)).toEqual({ abs: remote, info: { type: "remote" } })
  expect(await mediaStamps(sources, "p", ["film.mp4", "gone.mp4", remote])).toEqual({
    "film.mp4": stamp,
    "gone.mp4": null,
  })
})

test("a linked Lottie file is where its pictures are", async () => {
  await write("elsewhere/logo.json", LOTTIE)
  await symlink(inFiles("elsewhere/logo.json"), inFiles("project/assets/logo.json"))
  const { abs, info } = await resolveMedia(newSources(), "p", "logo.json")
  expect([abs, info.type]).toEqual([inFiles("elsewhere/logo.json"), "lottie"])
})

test("a source is as new as each file that it shows", async () => {
  const withPicture = LOTTIE.replace('"assets":[]', '"assets":[{"id":"a","u":"img/","p":"a.png","w":1,"h":1,"e":0}]')
  await write("elsewhere/badge.json", withPicture)
  await symlink(inFiles("elsewhere/badge.json"), inFiles("project/assets/badge.json"))
  for (const name of ["shot/f1.png", "shot/f2.png"]) await write(`project/assets/${name}`)
  const sources = newSources()
  const stamps = () => mediaStamps(sources, "p", ["shot", "badge.json"])
  const first = await stamps()
  expect(await stamps()).toEqual(first)
  expect((await resolveMedia(sources, "p", "shot")).stamp).toBe(first.shot)

  await utimes(inFiles("project/assets/shot/f2.png"), 5, 5)
  await write("elsewhere/img/a.png")
  const second = await stamps()
  expect(second.shot).not.toBe(first.shot)
  expect(second["badge.json"]).not.toBe(first["badge.json"])
  await write("elsewhere/img/a.png", "another picture")
  expect((await stamps())["badge.json"]).not.toBe(second["badge.json"])
})

test("media that went away keeps its length and sound for the project that used it", async () => {
  const address = "workspace:intro.mp4"
  const path = "cooking/.pelmor/assets/intro.mp4"
  await mkdir(dirname(inFiles(path)), { recursive: true })
  const film = ["-f", "lavfi", "-i", "testsrc=s=64x36:r=25:d=1", "-f", "lavfi", "-i", "sine=d=1"]
  const abs = await files.make(path, ...film)
  await resolveMedia(newSources(), "p", address)
  await rm(abs)
  const { info, offline } = await resolveMedia(newSources(), "p", address)
  expect(offline).toMatch(/^workspace:intro\.mp4 is offline: there is no such file in the Cooking workspace's assets/)
  expect(info).toMatchObject({ type: "video", width: 64, height: 36, hasAudio: true, hasVideo: true })
  expect(info.duration).toBeCloseTo(1, 1)
  await expect(resolveMedia(newSources(), "p", "workspace:other.mp4")).rejects.toThrow("Put the file back")
  await symlink("/unplugged/intro.mp4", abs)
  expect(await resolveMedia(newSources(), "p", address)).toMatchObject({
    offline: "workspace:intro.mp4 is a link whose file has gone. Import the file again.",
    info,
  })

  const sources = newSources()
  await symlink("/unplugged/cut.wav", inFiles("project/assets/cut.wav"))
  const missing = `File not found: ${inFiles("project/assets/cut.wav")}`
  await expect(resolveMedia(sources, "p", "cut.wav")).rejects.toThrow(missing)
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
