import { copyFile, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { PassThrough } from "node:stream"
import { afterEach, expect, onTestFinished, test, vi } from "vitest"
import { ffmpeg, ffmpegHas, ffprobe, ffprobePath, lastText, spawnFailure, streamFfmpeg, warmProbe } from "./ffmpeg"

afterEach(() => vi.unstubAllEnvs())

const ENDLESS = ["-f", "lavfi", "-i", "anullsrc", "-f", "null", "-"]

test("a program that can't start, takes too long or fails tells so, and nothing waits for it", async () => {
  await expect(ffmpeg(ENDLESS, { timeoutMs: 300 })).rejects.toMatchObject({
    code: "timeout",
    message: "ffmpeg did not finish within 300 ms and was stopped",
  })
  const stop = new AbortController()
  const stopped = ffmpeg(ENDLESS, { signal: stop.signal })
  setTimeout(() => stop.abort(), 50)
  await expect(stopped).rejects.toMatchObject({ code: "canceled", message: "Canceled" })

  const unread = ffmpeg(["-i", "/nowhere/film.mp4", "-f", "null", "-"], { input: Buffer.alloc(8 * 2 ** 20) })
  await expect(unread).rejects.toThrow(/^ffmpeg failed: .*No such file or directory$/)

  vi.stubEnv("PELMOR_FFMPEG", "/nowhere/ffmpeg")
  await expect(ffmpeg(["-version"])).rejects.toThrow("ffmpeg could not start: /nowhere/ffmpeg is missing.")
  await expect(streamFfmpeg(["-version"], () => {})).rejects.toThrow("/nowhere/ffmpeg is missing")
  expect(spawnFailure("/bin/ffprobe", Object.assign(new Error("spawn EMFILE"), { code: "EMFILE" })).message).toMatch(
    /^ffprobe could not start: the system is out of processes or open files right now\. .*PELMOR_FFPROBE/,
  )
})

test("a text is no picture, and a playlist doesn't lead on", async () => {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-ffmpeg-"))
  onTestFinished(() => rm(folder, { recursive: true }))
  const [film, text, list, joined] = ["film.mp4", "key.txt", "list.m3u8", "all.ffconcat"].map((name) =>
    join(folder, name),
  )
  await ffmpeg(["-f", "lavfi", "-i", "color=red:s=64x64:r=10:d=1", film!])
  await writeFile(text!, "-----BEGIN PRIVATE KEY-----\n".repeat(20))
  await writeFile(list!, `#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n${film}\n#EXT-X-ENDLIST\n`)
  await writeFile(joined!, `ffconcat version 1.0\nfile film.mp4\n`)
  const picture = (path: string) => ffmpeg(["-i", path, "-frames:v", "1", "-c:v", "png", "-f", "image2pipe", "pipe:1"])
  expect((await picture(film!)).length).toBeGreaterThan(50)
  for (const path of [text!, list!, joined!]) {
    await expect(picture(path)).rejects.toThrow("ffmpeg failed")
    expect((await ffprobe(path, ["-show_format"], {})).code).not.toBe(0)
  }
})

test("a name with a percent sign is the file of that name", async () => {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-ffmpeg-"))
  onTestFinished(() => rm(folder, { recursive: true }))
  const drawn = (color: string, size: number, name: string) =>
    ffmpeg(["-f", "lavfi", "-i", `color=${color}:s=${size}x${size}:r=10:d=0.1`, "-update", "1", join(folder, name)])
  for (const format of ["png", "jpg", "webp", "tiff", "bmp", "gif", "mp4"]) {
    await drawn("red", 32, `shot1.${format}`)
    await drawn("blue", 64, `plain.${format}`)
    for (const name of ["shot%d", "50%discount", "my%20dog", "100%"]) {
      const path = join(folder, `${name}.${format}`)
      await copyFile(join(folder, `plain.${format}`), path)
      const found = await ffprobe(path, ["-show_entries", "stream=width", "-of", "csv=p=0"], {})
      expect(`${path} ${found.stdout}`).toBe(`${path} 64\n`)
      const picture = await ffmpeg(["-i", path, "-frames:v", "1", "-pix_fmt", "rgb24", "-f", "rawvideo", "pipe:1"])
      expect(picture.length).toBe(64 * 64 * 3)
    }
  }
})

test("the first ffprobe is started once, and a missing one holds up nobody", async () => {
  vi.stubEnv("PELMOR_FFPROBE", "")
  expect(ffprobePath()).toBe("ffprobe")
  vi.stubEnv("PELMOR_FFPROBE", "/nowhere/ffprobe")
  expect(warmProbe()).toBe(warmProbe())
  await warmProbe()
})

test("a build is asked what it can do", async () => {
  expect(await ffmpegHas("decoder", "h264")).toBe(true)
  expect(await ffmpegHas("encoder", "png")).toBe(true)
  expect(await ffmpegHas("decoder", "h26")).toBe(false)
})

test("of endless complaints the end is kept", () => {
  const stream = new PassThrough()
  const text = lastText(stream, 10)
  for (let i = 0; i < 100; i++) stream.emit("data", `line ${i}\n`)
  expect(text()).toMatch(/^.{0,12}line 99\n$/s)
})
