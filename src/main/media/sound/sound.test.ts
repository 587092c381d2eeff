import { mkdtemp, readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { describe, expect, test } from "vitest"
import { ffmpeg } from "../ffmpeg"
import { probe } from "../probe"
import { testFolder } from "../test-media"
import { decodePcm, writeWav16k } from "./decode"
import { streamPeaks } from "./peaks"
import { audioSources, audioWindow, clipSamples, placeClips, type SourcedClip } from "./placement"
import { saveRecording } from "./recording"

const files = testFolder()
const source = (graph: string) => ["-f", "lavfi", "-i", graph]

/** Silence with a click of 10 ms at each of these times, the later the louder. */
const clicks = (seconds: number, ...at: number[]) => {
  const levels = at.map((time, i) => `${(i + 1) / 8}*between(t,${time},${time + 0.01})`).join("+")
  return source(`aevalsrc='${levels}':s=48000:d=${seconds}`)
}
const firstLoud = (samples: Int16Array) => samples.findIndex((sample) => Math.abs(sample) > 1000)

test("samples lie where they are heard, also when the sound begins after the picture", async () => {
  const sound = await files.make("clicks.wav", ...clicks(3, 1, 2))
  const late = ["-itsoffset", "0.7", "-i", sound, ...source("color=s=64x36:d=3")]
  expect(firstLoud(await decodePcm(sound)) / 16_000).toBeCloseTo(1, 3)
  for (const [name, codec] of [
    ["late.mkv", "flac"],
    ["late.ts", "ac3"],
  ] as const) {
    const film = await files.make(name, ...late, "-c:a", codec)
    expect(firstLoud(await decodePcm(film)) / 16_000, name).toBeCloseTo(1.7, 1)
  }
  const part = await decodePcm(sound, { rate: 8000, start: 1.5, end: 2.5 })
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
  expect(peaks).toHaveLength(11)
  expect([...peaks].map((byte, i) => (byte ? i : 0)).filter(Boolean)).toEqual([2, 5])
  expect(peaks[5]).toBe(Math.floor(255 * Math.sqrt(2 / 8)))
  expect(peak).toBeCloseTo(2 / 8, 3)
  expect(meanSquare).toBeCloseTo((0.01 * (1 / 64 + 4 / 64)) / 1.03 / 2, 4)

  const silent = await files.make("silent.mp4", ...source("color=s=64x36:d=0.2"))
  await expect(streamPeaks(silent, { peaksPerSecond: 10 })).rejects.toThrow(/^ffmpeg failed: /)
  const beyond = await streamPeaks(stereo, { peaksPerSecond: 10, start: 50 })
  expect(beyond).toEqual({ peaks: new Uint8Array(), peak: 0, meanSquare: 0 })
})

describe("clips on a mix's timeline", () => {
  const clip = (path: string, at: number, sourceStart: number): SourcedClip => ({
    path,
    at,
    sourceStart,
    duration: 1,
    rate: 1,
  })

  test("files are entered just before they are needed, or decoded once for all that walk through them", () => {
    const clips = [
      clip("a.mp4", 0, 100.25),
      clip("a.mp4", 1, 0.5),
      clip("b.mp3", 2, 50),
      clip("b.mp3", 3, 52),
      clip("b.mp3", 4, 10),
      clip("b.mp3", 5, 70),
    ]
    expect(audioSources(clips, 1)).toEqual({
      args: ["-ss", "99", "-i", "a.mp4", "-i", "a.mp4", "-i", "b.mp3", "-i", "b.mp3"],
      filters: ["[3:a]asplit=2[src2][src3]", "[4:a]asplit=2[src4][src5]"],
      labels: ["[1:a]", "[2:a]", "[src2]", "[src3]", "[src4]", "[src5]"],
      starts: [1.25, 0.5, 50, 52, 10, 70],
    })
  })

  test("the parts of a cut clip share an opening of their file, eight at a time", () => {
    const parts = Array.from({ length: 10 }, (_, i) => clip("talk.mp4", i, 100 + 3 * i))
    const { args, starts } = audioSources([...parts, clip("talk.mp4", 10, 200)], 0)
    expect(args.filter((arg) => arg !== "-i" && arg !== "talk.mp4")).toEqual(["-ss", "99", "-ss", "123", "-ss", "199"])
    expect(starts).toEqual([1, 4, 7, 10, 13, 16, 19, 22, 1, 4, 1])
  })

  test("butted clips meet on one sample and share a lane, overlapping ones don't, and none is lost", () => {
    expect(clipSamples(53.867, 0.767, 48_000).length + clipSamples(54.634, 1, 48_000).length).toBe(
      clipSamples(53.867, 1.767, 48_000).length,
    )
    const clips = [
      { at: 1, duration: 1 },
      { at: 2, duration: 1 },
      { at: 2.5, duration: 1 },
      { at: 3, duration: 0.00001 },
    ]
    expect(placeClips(clips, ["[a]", "[b]", "[c]", "[d]"], 1000, "mono")).toEqual({
      filters: [
        "[d]anullsink",
        "anullsrc=r=1000:cl=mono,atrim=end_sample=1000[lane0lead]",
        "[a]atrim=end_sample=1000,apad=whole_len=1000[lane0at0]",
        "[b]atrim=end_sample=1000,apad=whole_len=1000[lane0at1]",
        "[lane0lead][lane0at0][lane0at1]concat=n=3:v=0:a=1[lane0]",
        "anullsrc=r=1000:cl=mono,atrim=end_sample=2500[lane1lead]",
        "[c]atrim=end_sample=1000,apad=whole_len=1000[lane1at0]",
        "[lane1lead][lane1at0]concat=n=2:v=0:a=1[lane1]",
      ],
      lanes: ["[lane0]", "[lane1]"],
    })
  })

  test.each(["music.m4a", "music.mp3"])("two halves of %s late in a mix sound as the whole does", async (name) => {
    const path = await files.make(name, ...source("aevalsrc='0.5*sin(2*PI*t*(200+40*t))':s=48000:d=8"))
    const mixed = async (clips: SourcedClip[]) => {
      const { args, filters, labels, starts } = audioSources(clips, 0)
      const windows = clips.map(({ duration }, i) => `${labels[i]}${audioWindow(starts[i]!, duration)}[w${i}]`)
      const placed = placeClips(
        clips,
        clips.map((_, i) => `[w${i}]`),
        48_000,
        "mono",
      )
      const graph = [...filters, ...windows, ...placed.filters].join(";")
      const bytes = await ffmpeg([...args, "-filter_complex", graph, "-map", placed.lanes[0]!, "-f", "s16le", "pipe:1"])
      return new Int16Array(new Uint8Array(bytes).buffer)
    }
    const [at, cut, start] = [53 + 26 / 30, 23 / 30, 4 + 1 / 30]
    const whole = await mixed([{ path, at, duration: 2, sourceStart: start, rate: 1 }])
    const halves = await mixed([
      { path, at, duration: cut, sourceStart: start, rate: 1 },
      { path, at: at + cut, duration: 2 - cut, sourceStart: start + cut, rate: 1 },
    ])
    expect(halves).toHaveLength(whole.length)
    expect(firstLoud(whole) / 48_000).toBeCloseTo(at, 2)
    const differences = whole.map((sample, i) => Math.abs(sample - halves[i]!))
    expect(Math.max(...differences.slice(-96_000))).toBeLessThanOrEqual(1)
  })
})

test("voice-over takes become numbered files, whole or not at all", async () => {
  const project = await mkdtemp(join(files.path, "project-"))
  const take = await readFile(await files.make("take.webm", ...source("sine=d=0.2"), "-c:a", "libopus", "-live", "1"))
  const saved = await Promise.all([saveRecording(project, take), saveRecording(project, take)])
  expect(saved.map(({ lib }) => lib).sort()).toEqual(["voiceover/Voice-over 1.wav", "voiceover/Voice-over 2.wav"])
  expect(saved[0].duration).toBeCloseTo(0.2, 1)
  await expect(saveRecording(project, new Uint8Array(3))).rejects.toThrow(/^ffmpeg failed: /)
  expect(await readdir(join(project, "assets", "voiceover"))).toHaveLength(2)
  expect(await readdir(join(project, ".pelmor"))).toEqual([])
  expect((await readFile(join(project, "assets", saved[0].lib))).toString("latin1", 0, 4)).toBe("RIFF")
})
