/*
 * Runs the sound code against real ffmpeg on short generated files, so that expected times, levels
 * and lengths can be worked out by hand. Clicks at known moments show whether decoding and peaks
 * keep the file's timeline. The voice-over tests work in a fresh project folder and build on their
 * own earlier steps: the numbers in the expected file names count what was saved before, so
 * reordering the calls changes them.
 */
import { mkdtemp, readdir, readFile, utimes, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { probe } from "../probe"
import { testFolder } from "../test-media"
import { decodePcm, writeWav16k } from "./decode"
import { streamPeaks } from "./peaks"
import { dropTake, keepTake, recoverTakes, saveRecording } from "./recording"
import { soundBlock } from "./sound-blocks"

const files = testFolder()
const source = (graph: string) => ["-f", "lavfi", "-i", graph]

/** Silence with a click of 10 ms at each of these times, the later the louder. */
const clicks = (seconds: number, ...at: number[]) => {
  // The quotes keep the commas of `between` from ending the filter. Two clicks get the levels 1/8
  // and 2/8.
  const levels = at.map((time, i) => `${(i + 1) / 8}*between(t,${time},${time + 0.01})`).join("+")
  return source(`aevalsrc='${levels}':s=48000:d=${seconds}`)
}
/**
 * Even the quietest click, 1/8 of full scale, comes to about 4096, well above 1000. Without a
 * click this gives -1, which no expected time matches.
 */
const firstLoud = (samples: Int16Array) => samples.findIndex((sample) => Math.abs(sample) > 1000)

test("samples lie where they are heard, also when the sound begins after the picture", async () => {
  const sound = await files.make("clicks.wav", ...clicks(3, 1, 2))
  // The offset holds only for the input after it, so the picture starts at 0 and the first click
  // moves from 1 s to 1.7 s.
  const late = ["-itsoffset", "0.7", "-i", sound, ...source("color=s=64x36:d=3")]
  expect(firstLoud(await decodePcm(sound)) / 16_000).toBeCloseTo(1, 3)
  for (const [name, codec] of [
    ["late.mkv", "flac"],
    ["late.ts", "ac3"],
  ] as const) {
    const film = await files.make(name, ...late, "-c:a", codec)
    expect(firstLoud(await decodePcm(film)) / 16_000, name).toBeCloseTo(1.7, 1)
    for (const start of [0, 1]) {
      const { peaks } = await streamPeaks(film, { peaksPerSecond: 10, start })
      // Peaks count from `start`: from 1 s on, the click is at place 7, and 1 + 7 / 10 = 1.7.
      expect(start + peaks.findIndex((peak) => peak > 40) / 10, `${name} from ${start} s`).toBeCloseTo(1.7, 1)
    }
  }
  const part = await decodePcm(sound, { rate: 8000, start: 1.5, end: 2.5 })
  // One second at 8000 Hz; the click at 2 s lies half a second into it, at sample 4000.
  expect([part.length, firstLoud(part)]).toEqual([8000, 4000])

  const wav = join(files.path, "speech.wav")
  await writeWav16k(sound, wav, { start: 0.5, end: 1.5 })
  const { duration, tracks } = await probe(wav)
  expect([duration, tracks[0]]).toEqual([
    1,
    expect.objectContaining({ sampleRate: 16_000, channels: 1, codec: "pcm_s16le" }),
  ])
})

test("peaks are the roots of the loudest samples of all channels, in whole stretches and a last part", async () => {
  const right = clicks(1.03, 0.25, 0.5)
  const stereo = await files.make(
    "peaks.wav",
    ...source("anullsrc=cl=mono:r=48000"),
    ...right,
    "-filter_complex",
    "amerge",
    "-shortest",
  )
  const { peaks, peak, meanSquare } = await streamPeaks(stereo, { peaksPerSecond: 10, channels: 2 })
  // Ten whole stretches of 0.1 s, and one for the 0.03 s left over.
  expect(peaks).toHaveLength(11)
  expect([...peaks].map((byte, i) => (byte ? i : 0)).filter(Boolean)).toEqual([2, 5])
  expect(peaks[5]).toBe(Math.floor(255 * Math.sqrt(2 / 8)))
  expect(peak).toBeCloseTo(2 / 8, 3)
  // Two clicks of 0.01 s with the squares 1/64 and 4/64, spread over 1.03 s and both channels, as
  // the left one is silent.
  expect(meanSquare).toBeCloseTo((0.01 * (1 / 64 + 4 / 64)) / 1.03 / 2, 4)

  const silent = await files.make("silent.mp4", ...source("color=s=64x36:d=0.2"))
  await expect(streamPeaks(silent, { peaksPerSecond: 10 })).rejects.toThrow(/^ffmpeg failed: /)
  const beyond = await streamPeaks(stereo, { peaksPerSecond: 10, start: 50 })
  expect(beyond).toEqual({ peaks: new Uint8Array(), peak: 0, meanSquare: 0 })
})

test("voice-over takes become numbered files, whole or not at all", async () => {
  const project = await mkdtemp(join(files.path, "project-"))
  const take = await readFile(await files.make("take.webm", ...source("sine=d=0.2"), "-c:a", "libopus", "-live", "1"))
  const saved = await Promise.all([saveRecording(project, take), saveRecording(project, take)])
  // Either save may finish first, hence the sort; numbering is serial for the folder, so they
  // can't take the same number.
  expect(saved.map(({ lib }) => lib).sort()).toEqual(["voiceover/Voice-over 1.wav", "voiceover/Voice-over 2.wav"])
  expect(saved[0].duration).toBeCloseTo(0.2, 1)
  // Neither the converted nor the raw take can be placed, and then the error of the conversion is
  // the one that comes out.
  await expect(saveRecording(project, new Uint8Array(3))).rejects.toThrow(/^ffmpeg failed: /)
  expect(await readdir(join(project, "assets", "voiceover"))).toHaveLength(2)
  expect(await readdir(join(project, ".pelmor"))).toEqual([])
  expect((await readFile(join(project, "assets", saved[0].lib))).toString("latin1", 0, 4)).toBe("RIFF")

  // What was said before the scene was heard is cut off.
  expect((await saveRecording(project, take, 0.13)).duration).toBeCloseTo(0.07, 1)

  // Nothing can be converted without the program for it.
  vi.stubEnv("PELMOR_FFMPEG", "/nowhere/ffmpeg")
  onTestFinished(() => void vi.unstubAllEnvs())
  const kept = await saveRecording(project, take)
  // Number 3 went to the shortened take. The raw recording keeps its own type.
  expect(kept).toEqual({ lib: "voiceover/Voice-over 4.webm", duration: expect.closeTo(0.2, 1) })
  expect(take.equals(await readFile(join(project, "assets", kept.lib)))).toBe(true)
})

test("what was recorded as the app ended is kept by the next start, and never while it is still recorded", async () => {
  const project = await mkdtemp(join(files.path, "project-"))
  const takes = join(project, ".pelmor/takes")
  const take = await readFile(await files.make("long.webm", ...source("sine=d=4"), "-c:a", "libopus", "-live", "1"))
  const half = take.length / 2
  // Pieces are appended in the order of the calls, even without waiting. The missing 99 bytes
  // stand for a last piece cut short.
  await Promise.all([keepTake(project, "a", take.subarray(0, half)), keepTake(project, "a", take.subarray(half, -99))])
  await keepTake(project, "unwanted", take)
  await dropTake(project, "unwanted")
  const [name = ""] = await readdir(takes)
  await keepTake(project, "running", take)
  // Recovery waits 5 s and compares sizes, so a piece each second shows that this take still
  // grows.
  const running = setInterval(() => void keepTake(project, "running", take.subarray(0, 9)), 1000)
  onTestFinished(() => clearInterval(running))
  // Another computer's takes come with its name.
  const [here, there] = [join(takes, name), join(takes, "b.01234567.wav")]
  await writeFile(there, "Nothing that can be heard")
  expect(await recoverTakes(project)).toEqual(["voiceover/Voice-over 1.wav"])
  expect((await probe(join(project, "assets/voiceover/Voice-over 1.wav"))).duration).toBeCloseTo(4, 0)
  expect(await readdir(takes)).toEqual(["b.01234567.wav", name.replace("a", "running")])
  // A later piece would create the dropped file anew.
  clearInterval(running)

  await dropTake(project, "running")
  await writeFile(here, "")
  // `utimes` takes seconds. A day is beyond the hour that another computer's take has to lie
  // still.
  const yesterday = Date.now() / 1000 - 86_400
  for (const file of [here, there]) await utimes(file, yesterday, yesterday)
  const [once, again] = await Promise.all([recoverTakes(project), recoverTakes(project)])
  // The second call finds the files gone and reports nothing; the empty take is deleted without
  // using up a number.
  expect([...once, ...again]).toEqual(["voiceover/Voice-over 2.wav"])
  expect(await readFile(join(project, "assets/voiceover/Voice-over 2.wav"), "utf8")).toBe("Nothing that can be heard")
  expect(await readdir(takes)).toEqual([])
}, 30_000)

test("however many sounds are asked for at once, each is read", async () => {
  const tone = await files.make("long.wav", ...source("aevalsrc=0.25:s=8000:d=400"))
  // Blocks 10 apart are too far for a shared reader, so 40 are wanted where 32 is the limit, and
  // one in use must not be closed.
  const asked = Array.from({ length: 40 }, (_, i) => soundBlock(tone, { rate: 1, number: 10 * i, channels: 1 }))
  for (const { buffer } of await Promise.all(asked)) expect(new Float32Array(buffer)[40_000]).toBeCloseTo(0.25, 2)
})
