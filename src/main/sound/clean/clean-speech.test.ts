/*
 * Cleans short recordings that ffmpeg generates and decodes the results again, to check place,
 * length, loudness and tracks. The de-noiser is passed in as a function, so a plain copy, or one
 * with its beginning cut off, shows what the steps around it do. The media lie in one folder that
 * the tests share, so their names must not clash.
 */
import { copyFile, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { probe } from "../../media/probe"
import { decodePcm } from "../../media/sound/decode"
import { testFolder } from "../../media/test-media"
import { type CleaningWishes, cleanSpeech } from "./clean-speech"
import { cleanedExtension, cleanedPath } from "./cleaned-file"

const media = testFolder()
/**
 * Even with all wishes off, the sound becomes stereo and is fitted to the recording's duration.
 */
const plain: CleaningWishes = { denoise: "off", voice: false, loudness: null }
/** Bursts of a tone, as speech comes and goes. */
const bursts = (seconds: number, level = 0.1) =>
  `aevalsrc='${level}*sin(2*PI*300*t)*gt(mod(t\\,1)\\,0.4)':s=48000:d=${seconds}`
/**
 * A copy lags by nothing, so no shift is added and any displacement comes from the other steps.
 */
const copies = { denoise: (input: string, output: string) => copyFile(input, output) }

// The sound starts 0.37 s late and its first burst 0.4 s into that, so the first loud sample is
// due at 0.77 s. Mapping the sound twice gives two tracks, of which one is dropped.
test("a film keeps its pictures, and its sound stays in place to the sample", async () => {
  const film = await media.make(
    "late.mp4",
    ...["-f", "lavfi", "-i", "testsrc=s=64x36:r=25:d=3", "-itsoffset", "0.37", "-f", "lavfi", "-i", bursts(2)],
    ...["-map", "0:v", "-map", "1:a", "-map", "1:a", "-c:v", "libx264", "-c:a", "aac"],
  )
  const out = join(media.path, "late.clean.mp4")
  expect(await cleanSpeech(film, out, { ...plain, denoise: "full" }, copies)).toMatchObject({
    type: "video",
    droppedTracks: 1,
  })
  const [before, after] = await Promise.all([film, out].map((path) => decodePcm(path, { rate: 48_000 })))
  const firstLoud = (samples: Int16Array) => samples.findIndex((sample) => Math.abs(sample) > 1500)
  expect(firstLoud(before!) / 48_000).toBeCloseTo(0.77, 1)
  // AAC is lossy, so equal samples can't be asked for; 16 of them are a third of a millisecond, a
  // tenth of the tone's cycle.
  expect(Math.abs(firstLoud(after!) - firstLoud(before!))).toBeLessThan(16)
  const [source, cleaned] = await Promise.all([film, out].map((path) => probe(path)))
  expect(cleaned!.tracks[0]).toMatchObject({ type: "video", codec: "h264" })
  expect(cleaned!.duration).toBeCloseTo(source!.duration!, 2)
})

test("speech stays in place after a line-up tone, though the de-noiser moves it", async () => {
  // A 1000 Hz tone repeats every 48 samples, so it alone fits many lags; the noise behind it
  // settles which one is right.
  const [speech, tone] = ["anoisesrc=r=48000:d=3:a=0.05,tremolo=f=4:d=0.9", "sine=1000:r=48000:d=12,volume=4"]
  const graph = `${tone}[a];${speech}[b];[a][b]concat=n=2:v=0:a=1`
  const recording = await media.make("tone.wav", "-filter_complex", graph)
  const out = join(media.path, "tone.clean.flac")
  // Drops 1920 samples of 2 bytes, so the sound comes 40 ms early: the lag is -1920, and a delay
  // of 1920 samples makes up for it.
  const early: typeof copies.denoise = async (input, output) =>
    writeFile(output, (await readFile(input)).subarray(2 * 1920))
  await cleanSpeech(recording, out, { ...plain, denoise: "full" }, { denoise: early })
  const [before, after] = await Promise.all([recording, out].map((path) => decodePcm(path, { rate: 48_000 })))
  expect(after!.length).toBe(before!.length)
  // One second into the noise. FLAC loses nothing, so here the samples must be equal.
  const place = 13 * 48_000
  expect(after!.subarray(place, place + 100)).toEqual(before!.subarray(place, place + 100))
})

test("speech comes to the loudness that is asked for, on both sides; silence stays silent", async () => {
  const quiet = await media.make("quiet.wav", "-f", "lavfi", "-i", bursts(6, 0.02))
  const out = join(media.path, "quiet.clean.flac")
  const { before, after } = await cleanSpeech(quiet, out, { denoise: "off", voice: true, loudness: -16 }, copies)
  expect(before.lufs).toBeLessThan(-30)
  expect(Math.abs(after.lufs! + 16)).toBeLessThan(1)
  expect((await probe(out)).tracks[0]!.channels).toBe(2)
  // The first loudness pass finds no finite value in silence, so no gain is added.
  const silence = await media.make("silence.wav", "-f", "lavfi", "-i", "anullsrc=r=48000:d=2")
  const still = await cleanSpeech(silence, out, { denoise: "off", voice: true, loudness: -16 }, copies)
  expect(still.after.lufs).toBeLessThanOrEqual(-70)
})

test("what has no sound says so, and a failure is never a loudness", async () => {
  const mute = await media.make("mute.mp4", "-f", "lavfi", "-i", "testsrc=s=64x36:d=1")
  await expect(cleanSpeech(mute, join(media.path, "x.mp4"), plain, copies)).rejects.toThrow(
    "mute.mp4 has no sound to clean",
  )
  const { measureLevels } = await import("./levels")
  expect(await measureLevels(["-i", join(media.path, "none.wav")])).toEqual({ lufs: null, noiseFloorDb: null })
})

test.each([
  ["/a/b.MOV", "video", ".mov"],
  ["/a/b.avi", "video", ".mp4"],
  ["/a/b.wav", "audio", ".flac"],
  ["/a/b.mp3", "audio", ".m4a"],
] as const)("%s becomes a %s file that ends in %s", (path, type, extension) =>
  expect(cleanedExtension(path, { type })).toBe(extension),
)

test("no two recordings share a cleaned file", () => {
  // Of those in the assets, only .wav goes by its bare name: C1.aif becomes C1.aif.clean.flac. The
  // two cards differ by a mark made from their folder.
  const sources = ["C1.wav", "A/C1.wav", "B/C1.wav", "C1.aif", "C1.flac"].map((path) => `/film/assets/${path}`)
  const all = [...sources, "/card1/C1.wav", "/card2/C1.wav"].map((path) => cleanedPath("/film/assets", path, ".flac"))
  expect(all.slice(0, 2)).toEqual(["clean/C1.clean.flac", "clean/A/C1.clean.flac"])
  expect(new Set(all).size).toBe(all.length)
})
