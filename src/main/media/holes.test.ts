/*
 * Runs `holesOf` on small films that ffmpeg makes for each test. Whole files must give undefined,
 * and copies with a stretch of zeros must give a sentence with the right time. The other cases
 * hold long runs of zeros by right, such as filled-up frames, silence and spare room.
 */
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { fileVersion } from "../files/content/file-version"
import { holesOf } from "./holes"
import { testFolder } from "./test-media"

const files = testFolder()
const FILM = ["-f", "lavfi", "-i", "testsrc2=s=640x360:r=25:d=10", "-f", "lavfi", "-i", "sine=d=10"]

/**
 * Blanks the bytes from 40% to 60% and keeps the file's size, so a film of ten seconds loses
 * roughly 4 s to 6 s. Bytes aren't spread evenly over time, hence the loose patterns in the tests.
 */
async function damaged(path: string): Promise<string> {
  const bytes = await readFile(path)
  bytes.fill(0, Math.floor(bytes.length * 0.4), Math.floor(bytes.length * 0.6))
  const copy = path.replace(/\.(\w+)$/, "-damaged.$1")
  await writeFile(copy, bytes)
  return copy
}

test.each([
  ["film.mp4", /between [34][.\d]* s and [567][.\d]* s/],
  ["film.mkv", /between [34][.\d]* s and [5-9][.\d]* s/],
  ["sound.mp3", /at [34][.\d]* s/],
])("zeros in the middle of %s are told with their time", async (name, told) => {
  const path = await files.make(name, ...FILM)
  expect(await holesOf(await fileVersion(path))).toBeUndefined()
  expect(await holesOf(await fileVersion(await damaged(path)))).toMatch(told)
})

test.each([
  ["h264.mp4", "libx264"],
  ["hevc.mov", "libx265"],
])("zeros within a single large frame are told of in %s", async (name, codec) => {
  // The slice drops the sine input. Noise makes the frame big enough for the hole to be met, and
  // as the frame's start and end survive, only the check for torn packets can tell. No later
  // packet gives an end time, so the sentence says `at`.
  const path = await files.make(name, ...FILM.slice(0, 4), "-frames:v", "1", "-vf", "noise=alls=90", "-c:v", codec)
  expect(await holesOf(await fileVersion(path))).toBeUndefined()
  expect(await holesOf(await fileVersion(await damaged(path)))).toMatch("at 0 s")
})

test("a camera's frames stay whole when they are put into another container with their zeros", async () => {
  const grey = ["-f", "lavfi", "-i", "color=gray:s=1920x1080:r=25:d=0.2"]
  const intra = ["-c:v", "libx264", "-pix_fmt", "yuv422p10le", "-x264-params", "avcintra-class=100"]
  const path = await files.make("intra.mxf", ...grey, ...intra)
  const copy = await files.make("intra.mp4", "-i", path, "-c", "copy")
  expect(await holesOf(await fileVersion(copy))).toBeUndefined()
})

/**
 * Plain silence is zeros as well, and can follow a frame that ends in zeros. It ends with an
 * output option, so it has to come after the other input.
 */
const SILENCE = ["-f", "lavfi", "-i", "anullsrc=d=5:r=48000", "-c:a", "pcm_s16le"]

test.each([
  ["edited.mov", "-c:v", "dnxhd", "-profile:v", "dnxhr_hq", "-pix_fmt", "yuv422p"],
  [
    "camera.mxf",
    "-c:v",
    "mpeg2video",
    ...["-b:v", "-minrate", "-maxrate", "-bufsize"].flatMap((rate) => [rate, "20M"]),
  ],
])("frames that are filled up with zeros are whole in %s, unless there are more", async (name, ...codec) => {
  const path = await files.make(name, "-f", "lavfi", "-i", "color=gray:s=640x360:r=25:d=5", ...SILENCE, ...codec)
  expect(await holesOf(await fileVersion(path))).toBeUndefined()
  expect(await holesOf(await fileVersion(await damaged(path)))).toMatch(/(at|between) [12][.\d]* s/)
})

test("silence in a file of plain samples is none, nor is room that a film has left over", async () => {
  const silent = await files.make("silence.wav", "-f", "lavfi", "-i", "anullsrc=d=5")
  expect(await holesOf(await fileVersion(silent))).toBeUndefined()
  const film = await files.make("room.mp4", ...FILM)
  const padded = join(files.path, "padded.mp4")
  const room = Buffer.alloc(500_000)
  room.writeUInt32BE(room.length)
  // Length and type make this a valid MP4 box, so its zeros are found but belong to no packet.
  room.write("free", 4)
  await writeFile(padded, Buffer.concat([await readFile(film), room]))
  expect(await holesOf(await fileVersion(padded))).toBeUndefined()
})
