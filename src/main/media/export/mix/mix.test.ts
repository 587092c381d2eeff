/*
 * Synthesises sound of known level with ffmpeg, mixes it, and compares what comes out with gains
 * worked out by hand. `mixed` takes clips through `audioMix`, `graphFile` and `streamSamples`, and
 * gives back a function that reads the two channels at a time of the mix. The levelling and bed
 * tests also hand clips to `levelling`, `mixLoudness` and `checkMix` and look at the figures and
 * notes they return. The last test runs `simplify` on plain arrays and needs no sound.
 */
import { expect, test } from "vitest"
import type { AudioClip, SampledTrack } from "../../../../shared/export/plan"
import { streamSamples } from "../../sound/samples"
import { testFolder } from "../../test-media"
import { clipOf } from "../test-worker"
import { checkMix } from "./check-mix"
import { graphFile } from "./graph-file"
import { levelling } from "./levelling"
import { mixLoudness } from "./levels"
import { audioMix, type Master } from "./mix-graph"
import { simplify } from "./track"

const folder = testFolder()

/** Sound that stands still at a value for each channel, so that gains can be read off the mix. */
const steady = (name: string, seconds: number, ...values: number[]) =>
  folder.make(name, "-f", "lavfi", "-i", `aevalsrc=${values.join("|")}:s=48000:d=${seconds}`)

const tone = (name: string, seconds: number, volume: number) =>
  folder.make(name, "-f", "lavfi", "-i", `sine=f=440:r=48000:d=${seconds},volume=${volume}dB`, "-ac", "2")

/** The left and the right sample at a time of the mix. */
async function mixed(clips: AudioClip[], seconds: number, master?: Master) {
  const { inputs, graph } = audioMix(clips, 0, seconds, master)
  const file = await graphFile(graph)
  // Two channels at 48,000 samples a second make 96,000 numbers a second. The graph pads and trims
  // the mix to `seconds`, so the chunks must fill this array to its end; a longer mix would
  // already throw in `set`.
  const samples = new Float32Array(seconds * 96_000)
  let length = 0
  const take = (chunk: Float32Array) => {
    samples.set(chunk, length)
    length += chunk.length
  }
  await streamSamples("f32", 2, [...inputs, ...file.args, "-map", "[aout]", "-ar", "48000"], take)
  await file.remove()
  expect(length).toBe(samples.length)
  // Rounding comes before doubling, so the index is even and starts at a left sample: 0.5 s is
  // frame 24,000, at index 48,000.
  return (time: number) => [...samples.subarray(Math.round(time * 48_000) * 2).subarray(0, 2)]
}

/** A track as the worker samples it, for a clip of one second. */
const line = (from: number, to: number): SampledTrack =>
  Array.from({ length: 101 }, (_, i) => [i / 100, from + ((to - from) * i) / 100])

test("each clip plays as its props say", async () => {
  const stereo = await steady("stereo.flac", 9, 0.5, 0.5)
  const mono = await steady("mono.wav", 2, 0.5)
  // Times count from the start of the clip. At pan -50 the right gain is sin(22.5°) × √2 = 0.541,
  // which makes 0.2706 of 0.5, while the left gain would be 1.307 and is held at 1.
  const cases: [Partial<AudioClip>, ...[time: number, left: number, right: number][]][] = [
    [{ path: mono, channels: 1 }, [0.5, 0.5, 0.5]],
    [{ volumeDb: -20 }, [0.5, 0.05, 0.05]],
    [{ volumeDb: Number.NEGATIVE_INFINITY }, [0.5, 0, 0]],
    [{ pan: 100 }, [0.5, 0, 0.5]],
    [{ pan: -50 }, [0.5, 0.5, 0.2706]],
    // Halfway between two levels in dB, not between two gains.
    [{ volumeTrack: line(-60, 0) }, [0.5, 0.0158, 0.0158], [0.8, 0.1256, 0.1256], [0.98, 0.435, 0.435]],
    [{ panTrack: line(-100, 100) }, [0.25, 0.5, 0.2706], [0.5, 0.5, 0.5], [0.75, 0.2706, 0.5]],
    // Eight seconds of the file in one.
    [{ rate: 8 }, [0.5, 0.5, 0.5], [0.9, 0.5, 0.5]],
    // Every cut gets a fade of 5 ms, and an authored one is longer.
    [{ fadeIn: 0.5 }, [0.25, 0.25, 0.25], [0.9975, 0.25, 0.25]],
    // One that is longer than its clip ends with it all the same.
    [{ fadeOut: 2 }, [0.01, 0.2475, 0.2475], [0.5, 0.125, 0.125], [0.99, 0.0025, 0.0025]],
    // Where the second half of a clip carries on from the first there is no cut.
    [{ duration: 0.4, sourceStart: 2 }, [0.0025, 0.25, 0.25], [0.4, 0.5, 0.5]],
    [{ duration: 0.6, sourceStart: 2.4, at: 10.4 }, [0.0001, 0.5, 0.5], [0.5975, 0.25, 0.25]],
  ]
  // Each clip gets a second of its own, unless its case names `at`: the last one starts at 10.4,
  // exactly where the one before it stops.
  const clips = cases.map(([clip], i) => clipOf(stereo, { at: i, ...clip }))
  const at = await mixed(clips, 12)
  for (const [i, [, ...heard]] of cases.entries()) {
    for (const [time, left, right] of heard) {
      const samples = at(clips[i]!.at + time)
      expect(samples[0], `clip ${i} at ${time}`).toBeCloseTo(left, 2)
      expect(samples[1], `clip ${i} at ${time}`).toBeCloseTo(right, 2)
    }
  }
})

test("500 clips are one mix, and those at the same time add up", async () => {
  const path = await steady("many.caf", 3, 0.1, 0.1)
  const clips = Array.from({ length: 500 }, (_, i) => clipOf(path, { at: i / 50, duration: 0.1, sourceStart: i % 2 }))
  const at = await mixed(clips, 11)
  // Clips start every 0.02 s and last 0.1 s, so up to five sound at once. At 0.055 those from 0,
  // 0.02 and 0.04 add up to 0.30; at 10.07 only the last, from 9.98, is left. The times avoid the
  // 5 ms fades.
  expect([0.015, 0.055, 5.015, 10.07].map((time) => at(time)[0]!.toFixed(2))).toEqual(["0.10", "0.30", "0.50", "0.10"])
})

test("a mix is brought to its loudness, and what can't be cured is told", async () => {
  const loud = await tone("loud.wav", 2, 20)
  const faint = await tone("faint.wav", 2, -30)
  const clips = [clipOf(loud, { duration: 2 }), clipOf(loud, { duration: 2 })]
  const { master, notes } = await levelling(clips, 2, -5, -9)
  expect(notes).toEqual([expect.stringMatching(/^Before levelling, the mix peaks at \+\S+ dBFS \(0-2 s\)/)])
  const at = await mixed(clips, 2, master)
  // A tenth of a second holds 44 periods of the 440 Hz tone, enough to meet its peak.
  const peak = Math.max(...Array.from({ length: 4800 }, (_, i) => at(1 + i / 48_000)[0]!))
  // `masterChain` sets the limiter half a dB below the ceiling: for -9 that is 10^(-9.5/20), about
  // 0.335.
  expect(20 * Math.log10(peak)).toBeLessThan(-9)

  const quiet = await levelling([clipOf(faint, { duration: 2 })], 2, -14, -1)
  expect(quiet).toMatchObject({ master: { gainDb: 20 }, notes: [expect.stringContaining("raised by 20 dB at most")] })
  const silent = await levelling([clipOf(faint, { duration: 2, volumeDb: Number.NEGATIVE_INFINITY })], 2, -14, -1)
  expect(silent).toMatchObject({ master: { gainDb: 0 }, notes: [expect.stringContaining("the mix is silent")] })
  // A file that can't be read must not make levelling throw; it ends in a note and no target.
  const gone = await levelling([clipOf("/gone.wav")], 1, -14, -1)
  expect(gone).toEqual({ target: null, notes: [expect.stringContaining("so the file keeps the mix's own level")] })
  const { lufs, truePeak } = await mixLoudness([clipOf(faint, { duration: 2 })], 2)
  // In a stereo sine the mean squares of both channels add up to the square of the peak, so
  // loudness lies below the peak by little more than the 0.691 of the loudness formula.
  expect(truePeak! - lufs!).toBeCloseTo(0.7, 0)
})

test("the mix check finds a bed that nobody hears under a voice", async () => {
  const voice = await tone("voice.wav", 6, 0)
  const clips = [
    clipOf(voice, { duration: 6, volumeDb: -40, source: "index.tsx:music1" }),
    clipOf(voice, { duration: 3, source: "index.tsx:voice1" }),
    clipOf(voice, { duration: 3, at: 3, source: "index.tsx:voice2" }),
  ]
  const { issues, beds } = await checkMix(clips, 6)
  expect(beds).toMatchObject([{ clip: "music1" }])
  // Bed and voices are the same tone, so the 40 dB taken off the bed is also the distance in LU.
  expect(issues.at(-1)).toMatchObject({ code: "audio-bed-buried", ranges: [[0, 6]] })
  expect(issues.at(-1)!.message).toMatch(/^music1 plays about -\d\S* LUFS, 40.* LU under .* raise it by about 22 dB/)
})

test("an hour of a keyframed level is soon down to the points that matter", () => {
  const track = Array.from({ length: 360_000 }, (_, i): [number, number] => [i / 100, i < 180_000 ? -6 : -12])
  // Both sides of the step stay, since a line from the first point to the far side would miss the
  // level before it by more than 0.05.
  expect(simplify(track, 0.05)).toEqual([track[0], track[179_999], track[180_000], track.at(-1)])
  const curve = line(0, 1).map(([time, x]): [number, number] => [time, -40 * x * x])
  const kept = simplify(curve, 0.5)
  // A line across a stretch h of this parabola is off by at most 10h², so 0.5 dB allows stretches
  // of about 0.22 s, or some six points.
  expect(kept.length).toBeLessThan(12)
  for (const [time, value] of curve) {
    const next = kept.findIndex(([at]) => at >= time)
    const [[t0, a], [t1, b]] = [kept[Math.max(0, next - 1)]!, kept[next]!]
    // At time 0 both ends are the first kept point, and the division would be 0 by 0.
    const drawn = t1 === t0 ? b : a + ((b - a) * (time - t0)) / (t1 - t0)
    expect(Math.abs(drawn - value)).toBeLessThanOrEqual(0.5 + 1e-9)
  }
})
