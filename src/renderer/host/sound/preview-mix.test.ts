/*
 * Plays generated sounds through the editor's preview mix in a real browser and checks the samples
 * and readings that come back. The page and its worklet scripts are bundled once, before the first
 * test, and one browser page then serves the whole run. A test makes a WAV with ffmpeg, hands the
 * page its data URL or its path, and asks a named function there to play it. Expected values
 * follow by arithmetic from the constant, ramp or sine in the file, or from the export's own
 * mixer. Tolerances leave room for the short fades with which sounds begin and end.
 */
import { readFile } from "node:fs/promises"
import { dirname } from "node:path"
import { fileURLToPath } from "node:url"
import * as esbuild from "esbuild"
import type { Page } from "puppeteer-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { mixSound } from "../../../main/export/mix/mix"
import { soundBlock } from "../../../main/media/sound/sound-blocks"
import { testFolder } from "../../../main/media/test-media"
import type { SoundBlock } from "../../../shared/media/sound-block"
import { startTestBrowser, type TestBrowser } from "../../../shell/loopback/test-browser"
import { continues } from "./preview-mix"
import type { HeardClip } from "./scene/scene-sound"
import type { soundPage } from "./test-page"

const folder = testFolder()
let browser: TestBrowser
let page: Page

beforeAll(async () => {
  // The app's own page, so that its policy holds here, too.
  browser = await startTestBrowser(await readFile("src/renderer/index.html", "utf8"))
  // The bundles must lie beside the served page before it opens. Each takes its name from its key
  // here, so `meter-processor` has to match the `meter-processor.js` that `PreviewMix` loads.
  await esbuild.build({
    entryPoints: {
      index: "src/renderer/host/sound/test-page.ts",
      "test-recorder": "src/renderer/host/sound/test-recorder.ts",
      "meter-processor": "src/renderer/host/sound/meters/processor.ts",
    },
    bundle: true,
    format: "esm",
    outdir: dirname(fileURLToPath(browser.address)),
  })
  // Blocks are cut by the real `soundBlock` from files on disk, so the path and the block are
  // enough.
  browser.loopback.calls.handle("media:sound", (_caller, _project, path: string, block: SoundBlock) =>
    soundBlock(path, block),
  )
  page = (await browser.open()).page
})
// The browser is missing if its start failed; the question mark keeps that first error from being
// followed by another.
afterAll(() => browser?.close())

type SoundPage = typeof soundPage

/**
 * The function runs in the page and can't see this module's variables, so the name and the values
 * travel as arguments and must survive being serialized.
 */
const ask = <Name extends keyof SoundPage>(name: Name, ...values: Parameters<SoundPage[Name]>) =>
  page.evaluate(
    (name, values) =>
      (globalThis as unknown as { page: Record<string, (...all: unknown[]) => never> }).page[name]!(...values),
    name,
    values as unknown[],
  ) as Promise<Awaited<ReturnType<SoundPage[Name]>>>

/** A file whose sides are what ffmpeg's expressions make of the time `t`. */
async function sound(name: string, ...sides: string[]): Promise<{ path: string; url: string }> {
  // Each expression makes one channel, so one gives a mono file and six give surround. It lasts
  // five seconds at 48 kHz.
  const source = `aevalsrc=exprs=${sides.join("|")}:s=48000:d=5`
  // Float samples keep the values from being rounded to 16 bits before the comparisons.
  const path = await folder.make(`${name}.wav`, "-f", "lavfi", "-i", source, "-c:a", "pcm_f32le")
  return { path, url: `data:audio/wav;base64,${await readFile(path, "base64")}` }
}

/**
 * The browser plays in real time, and where the machine is too busy to keep up there is a gap in the sound. A fault of
 * the mix is there each time.
 */
const REAL_TIME = { retry: 4 }

/**
 * Minus infinity becomes exactly 0, which the muted case needs.
 */
const linear = (db: number) => 10 ** (db / 20)

test.each([
  ["mono", ["0.5"]],
  ["stereo", ["0.5", "0.25"]],
  ["surround", ["0.1", "0.15", "0.2", "0.05", "0.07", "0.03"]],
])("a %s file is as loud on each side as an export writes it", REAL_TIME, async (name, sides) => {
  const file = await sound(name, ...sides)
  const cases = [
    { volumeDb: 0, pan: 0, sceneDb: 0 },
    { volumeDb: -6, pan: 50, sceneDb: 0 },
    { volumeDb: 3, pan: -100, sceneDb: -6 },
    { volumeDb: -12, pan: -30, sceneDb: 6 },
    { volumeDb: Number.NEGATIVE_INFINITY, pan: 0, sceneDb: 0 },
  ]
  // The clips lie end to end, a second each. An export gets the scene's volume already added to
  // the clip's, while the preview applies it at the master: 3 dB with -6 dB is -3 dB here, and a
  // gain of 1.413 times 0.501, or 0.708, there.
  const clips = cases.map(({ volumeDb, pan, sceneDb }, i) => ({
    ...{ path: file.path, at: i, duration: 1, sourceStart: 0, rate: 1, channels: sides.length },
    ...{ volumeDb: volumeDb + sceneDb, sceneDb, pan },
  }))
  const output: number[] = []
  for await (const piece of mixSound(clips, clips.length)) output.push(...piece)
  // The output alternates left and right. The middle of each clip is read, away from its edges:
  // for the second clip's right side that is 1.5 * 96,000 + 1 = 144,001.
  const written = cases.map((_, i) => [0, 1].map((side) => output[(i + 0.5) * 48_000 * 2 + side]!))

  const levels = cases.map(({ volumeDb, pan, sceneDb }) => ({
    ...{ gain: linear(volumeDb), pan, lane: "A1", master: linear(sceneDb) },
  }))
  const heard = await ask("levels", file.url, levels)
  for (const [i, sides] of written.entries()) {
    for (const [side, value] of sides.entries()) expect(heard[i]![side]).toBeCloseTo(value, 4)
  }
})

/** The largest difference between two samples in a row. */
const steepest = (samples: readonly number[]) =>
  samples.reduce((most, value, i) => Math.max(most, Math.abs(value - (samples[i - 1] ?? value))), 0)

/**
 * In samples: 5 ms at 48 kHz.
 */
const FADE = 240

test("a file fades in when it starts to sound and out before it is paused", REAL_TIME, async () => {
  const { url } = await sound("steady", "0.5", "0.5")
  const { left } = await ask("startAndStop", url, 0.8)
  const [start, end] = [left.findIndex((value) => value > 0), left.findLastIndex((value) => value > 0)]
  // A straight fade to 0.5 * 0.8 = 0.4 climbs about 0.00167 a sample. A click would show as a far
  // larger step.
  expect(steepest(left)).toBeCloseTo(0.4 / FADE, 5)
  expect(left[start + FADE / 2]).toBeCloseTo(0.2, 2)
  expect(left[start + FADE]).toBeCloseTo(0.4, 4)
  expect(left[end - FADE / 2]).toBeCloseTo(0.2, 2)
  expect(left.slice(start + FADE, end - FADE).every((value) => Math.abs(value - 0.4) < 1e-5)).toBe(true)
})

test(
  "a file that is wanted again before its pause plays on; one that stalls meanwhile is paused",
  REAL_TIME,
  async () => {
    const { url } = await sound("steady", "0.5", "0.5")
    expect(await ask("stopTwice", url)).toEqual({ playedOn: expect.closeTo(0.25, 4), wasPaused: true })
  },
)

test("keyframed volume is heard at its time, and its steps don't click", REAL_TIME, async () => {
  // The right side tells the time in the file.
  const { url } = await sound("clock", "0.5", "t/8")
  const volume: [number, number][] = [
    [0, 1],
    [0.4, 0.25],
    [0.8, 0.5],
  ]
  const { left, right } = await ask("playVolume", url, volume, 1.1)
  // Gain scales both sides alike, so it cancels out of their ratio: (t/8) / 0.5 * 4 is t. At 0.7 s
  // and a gain of 0.25, left is 0.125 and right 0.021875, which gives 0.7 again. Silent samples
  // are passed over, as they tell no time.
  const gainAt = (time: number) => {
    const at = left.findIndex((value, i) => value > 0 && (right[i]! / value) * 4 >= time)
    return left[at]! / 0.5
  }
  expect([0.3, 0.7, 1].map(gainAt)).toEqual([1, 0.25, 0.5].map((gain) => expect.closeTo(gain, 2)))
  expect(steepest(left)).toBeLessThan(0.51 / FADE)
})

test("a solo silences the other lanes for as long as it lasts", REAL_TIME, async () => {
  const [one, other] = await Promise.all([sound("one", "0.5"), sound("other", "0.25")])
  expect(await ask("solo", one.url, other.url)).toEqual([0.75, 0.5, 0.75].map((level) => expect.closeTo(level, 3)))
})

test("meters read what is heard, and a jump starts the loudness anew", REAL_TIME, async () => {
  // The amplitudes are -23 and -43 dBFS, from 10 ** (-23 / 20) and 10 ** (-43 / 20).
  const { url } = await sound("sine", "0.0707945784*sin(2*PI*1000*t)", "0.00707945784*sin(2*PI*1000*t)")
  const { played, lane, counts, jumped, after } = await ask("meter", url)
  expect(played.peaks).toEqual([expect.closeTo(-23, 1), expect.closeTo(-43, 1)])
  // Only the master measures loudness, so a lane's reading holds nothing but peaks.
  expect(lane).toEqual({ peaks: played.peaks })
  // One side alone is 3 LU quieter than two of the same. A gap in the sound, which a busy machine leaves, counts in both.
  expect(played.loudness).toMatchObject({ momentary: expect.closeTo(-26, 0), shortTerm: null })
  expect(Math.abs(played.loudness!.truePeak! + 23)).toBeLessThan(2)
  // A reset empties the slots, and both values need four new ones of 100 ms each.
  expect(jumped.loudness).toMatchObject({ momentary: null, integrated: null })
  expect(counts).toEqual([expect.any(Number), expect.any(Number), 0])
  expect(counts[0]).toBeGreaterThan(25)
  expect(after).toBe(0)
})

test("a file that was let go is no longer heard", REAL_TIME, async () => {
  const { url } = await sound("steady", "0.5", "0.5")
  // It must be silent although it still plays, so a mere pause would not pass.
  expect(await ask("release", url)).toEqual({ heard: 0, isPlaying: true })
})

const clip = ({ path, url }: { path: string; url: string }, from: number, to: number, sourceStart = 0): HeardClip => ({
  ...{
    file: { abs: path, url: url.slice(-40), info: { type: "audio", audioChannels: 1 } },
    from,
    to,
    sourceStart,
    pace: 1,
  },
  level: { gain: 1, pan: 0, lane: "A1" },
})

test("the clips of a scene begin and end on the sample, however late the page is", REAL_TIME, async () => {
  const [steady, other] = await Promise.all([sound("scene", "0.5"), sound("other", "0.25")])
  const { left } = await ask("playScene", [clip(steady, 0.1, 1.3, 0.4), clip(other, 0.5, 0.7), clip(other, 2, 3)], 1.5)
  // Any clip lifts the sound above 0.01, but only both together, at 0.75, lift it above 0.51.
  const above = (level: number) => left.map((value, i) => (value > level ? i : -1)).filter((i) => i >= 0)
  const [all, both] = [above(0.01), above(0.51)]
  expect(steepest(left)).toBeLessThan(0.51 / FADE)
  // The fades are a few samples above the limits later and sooner.
  for (const [samples, seconds] of [
    [all.at(-1)! - all[0]!, 1.2],
    [both[0]! - all[0]!, 0.4],
    [both.at(-1)! - both[0]!, 0.2],
  ] as const) {
    // Half a millisecond. The 0.25 clip needs about 10 of its 240 fade samples to pass 0.51, at
    // either end.
    expect(Math.abs(samples - seconds * 48_000)).toBeLessThan(24)
  }
  // As many samples as the span holds means that there is no hole within it.
  expect([all.length, both.length]).toEqual([all.at(-1)! - all[0]! + 1, both.at(-1)! - both[0]! + 1])
})

test("a scene that plays in a loop sounds on without a gap", REAL_TIME, async () => {
  // The sound tells its own time.
  const { url, path } = await sound("ramp", "0.1+t/10")
  const rounds = [0, 0.7, 1.4].map((at) => clip({ url, path }, at, 0.7 + at))
  const { left } = await ask("playScene", rounds, 1.6, [0, 0.7])
  // Counting starts where the fade-in has passed 0.1, the ramp's lowest value.
  const heard = left.slice(left.findIndex((value) => value > 0.1))
  for (const round of [0, 1]) {
    // Had the second round read on in the file instead of starting over, its first value would be
    // 0.18, not 0.11.
    const [start, end] = [0.1, 0.6].map((at) => heard[Math.round((at + 0.7 * round) * 48_000)]!)
    expect([start, end]).toEqual([expect.closeTo(0.11, 3), expect.closeTo(0.16, 3)])
  }
})

// The audio context is made only when an element is routed or a scene has clips to play.
test("a page that plays nothing leaves the audio device alone", async () => {
  expect(await ask("idle")).toBe(0)
})

test("without meters the sound goes on, and without an audio graph each file plays by itself", REAL_TIME, async () => {
  const { url } = await sound("steady", "0.5", "0.5")
  expect(await ask("broken", url)).toEqual({ heard: 0.5, metersWork: [false, false], routed: false })
})

// Playing on means a step forward of at most one second; no earlier place, a step back or a longer
// leap is a jump.
test.each([
  [null, 0, false],
  [2, 2.03, true],
  [2, 1.9, false],
  [2, 3.5, false],
])("playback from %s to %s goes on: %s", (last, time, goesOn) => {
  expect(continues(last, time)).toBe(goesOn)
})

test("playback waits for a loudspeaker that slept, and once only for one that never starts", async () => {
  const { url } = await sound("quiet", "0")
  // The limit of 1500 ms lies between the two times. Once it has passed, the wait drops to 0 until
  // the device is heard, so the second row doesn't wait at all.
  expect(await ask("waits", url, [1000, 2000])).toEqual([
    [true, false],
    [false, false],
  ])
})
