/*
 * Renders real mixes from small files that ffmpeg generates, then reads single samples back to see
 * that gains, pans, fades, speeds and times came out right. The sources are chosen so that a
 * sample explains itself: a constant value shows the gain, a ramp shows the source time, and
 * clicks show delay. Later tests carry the mixed samples through levelling, the limiter and an
 * encoder, and measure the result. Most go through samplesOf, which also insists that a mix is
 * exactly as long as was asked.
 */
import { expect, test, vi } from "vitest"
import type { AudioClip, SampledTrack } from "../../../shared/export/plan"
import { ffmpeg } from "../../media/ffmpeg"
import { testFolder } from "../../media/test-media"
import { clipOf } from "../test-worker"
import { checkMix } from "./check-mix"
import { levelling } from "./levelling"
import { fileLevels, mixLoudness } from "./levels"
import { masterChain } from "./master"
import { MIX_FORMAT, mixSound } from "./mix"
import { soundWalks } from "./walks"

const folder = testFolder()

/** Sound that stands still at a value for each channel, so that gains can be read off the mix. */
const steady = (name: string, seconds: number, ...values: number[]) =>
  folder.make(name, "-f", "lavfi", "-i", `aevalsrc=${values.join("|")}:s=48000:d=${seconds}`)

const tone = (name: string, seconds: number, volume: number) =>
  folder.make(name, "-f", "lavfi", "-i", `sine=f=440:r=48000:d=${seconds},volume=${volume}dB`, "-ac", "2")

async function samplesOf(clips: AudioClip[], seconds: number): Promise<Float32Array> {
  // Two channels at 48,000 frames make 96,000 values a second. A mix that runs over makes set
  // throw, and one that falls short fails the length check below.
  const samples = new Float32Array(seconds * 96_000)
  let length = 0
  for await (const piece of mixSound(clips, seconds)) {
    samples.set(piece, length)
    length += piece.length
  }
  expect(length).toBe(samples.length)
  return samples
}

/** The left and the right sample at a time of the mix. */
async function mixed(clips: AudioClip[], seconds: number) {
  const samples = await samplesOf(clips, seconds)
  // The time is rounded to a frame before doubling, so the index always lands on a left sample.
  // Rounding afterwards could start on a right one and swap the channels.
  return (time: number) => [...samples.subarray(Math.round(time * 48_000) * 2).subarray(0, 2)]
}

/** A track as the worker samples it, for a clip of one second. */
const line = (from: number, to: number): SampledTrack =>
  Array.from({ length: 101 }, (_, i) => [i / 100, from + ((to - from) * i) / 100])

test("each clip plays as its props say", async () => {
  // Nine seconds, because the clip at speed 8 uses up eight seconds of source in its one second.
  const stereo = await steady("stereo.flac", 9, 0.5, 0.5)
  const mono = await steady("mono.wav", 2, 0.5)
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
    // Every cut gets a fade of 5 ms, and an authored one runs as it was sampled, also where it began before the clip.
    [{ fades: [{ start: 0, seconds: 0.5, levels: [0, 0.1, 1] }] }, [0.25, 0.05, 0.05], [0.9975, 0.25, 0.25]],
    [{ fades: [{ start: -1, seconds: 2, levels: [1, 0] }] }, [0.01, 0.2475, 0.2475], [0.5, 0.125, 0.125]],
    // Where the second half of a clip carries on from the first there is no cut.
    [{ duration: 0.4, sourceStart: 2 }, [0.0025, 0.25, 0.25], [0.4, 0.5, 0.5]],
    [{ duration: 0.6, sourceStart: 2.4, at: 10.4 }, [0.0001, 0.5, 0.5], [0.5975, 0.25, 0.25]],
  ]
  // Case i sits at second i unless it sets its own place. The last case does so, at 10.4, to join
  // the one before it, which starts at 10. A case inserted ahead of those two would move the first
  // and break the join.
  const clips = cases.map(([clip], i) => clipOf(stereo, { at: i, ...clip }))
  const at = await mixed(clips, 12)
  for (const [i, [, ...heard]] of cases.entries()) {
    for (const [time, left, right] of heard) {
      const samples = at(clips[i]!.at + time)
      // Two digits mean within 0.005. For instance, -20 dB takes 0.5 to 0.05, and halfway through
      // a 5 ms cut fade 0.5 reads 0.25.
      expect(samples[0], `clip ${i} at ${time}`).toBeCloseTo(left, 2)
      expect(samples[1], `clip ${i} at ${time}`).toBeCloseTo(right, 2)
    }
  }
})

test("500 clips are one mix, and those at the same time add up", async () => {
  const path = await steady("many.caf", 3, 0.1, 0.1)
  // A clip starts every 0.02 s and lasts 0.1 s, so up to five overlap.
  const clips = Array.from({ length: 500 }, (_, i) => clipOf(path, { at: i / 50, duration: 0.1, sourceStart: i % 2 }))
  const at = await mixed(clips, 11)
  // At 0.055 the clips from 0, 0.02 and 0.04 are playing, which makes 0.30; at 5.015 there are
  // five, and at 10.07 only the last is left. These times also keep clear of the 5 ms fades at
  // each cut, which would lower the sums.
  expect([0.015, 0.055, 5.015, 10.07].map((time) => at(time)[0]!.toFixed(2))).toEqual(["0.10", "0.30", "0.50", "0.10"])
})

test("a recording of which little is heard leaves nothing open", async () => {
  const path = await tone("long.wav", 60, -20)
  const openPipes = () => process.getActiveResourcesInfo().filter((kind) => kind === "PipeWrap").length
  const before = openPipes()
  await samplesOf([clipOf(path, { duration: 1 })], 1)
  // The pipes of a stopped process close a little after the mix has ended, so the count is polled
  // until it is back where it began.
  await vi.waitFor(() => expect(openPipes()).toBe(before))
})

test("a file is opened again only where that is sooner than to walk on", () => {
  const clip = (path: string, at: number, sourceStart: number, rate = 1) => clipOf(path, { at, sourceStart, rate })
  // The clips are listed out of order on purpose: walks are expected by the time of their first
  // clip. Going from 10 to 30 in the mp4 stays one walk, while 95 and 200 get their own. In the
  // mkv even 3000 is walked to, and only going back to 10 opens it again.
  const walks = soundWalks([
    clip("talk.mp4", 3, 95),
    clip("talk.mp4", 0, 10),
    clip("talk.mp4", 1, 30),
    clip("talk.mp4", 2, 200),
    clip("talk.mp4", 4, 31, 2),
    clip("talk.mkv", 0, 10),
    clip("talk.mkv", 1, 3000),
    clip("talk.mkv", 2, 10),
    clip("bell.wav", 5, 1),
    clip("bell.wav", 5.5, 0),
    clip("bell.wav", 100, 0),
  ])
  // Each row holds the path, the source second where the walk starts, and then the mix times of
  // its clips. The first bell walk starts at 0 though its first clip needs second 1, since its
  // second clip needs second 0.
  const found = walks.map(({ clips, start }) => [clips[0]!.path, start, ...clips.map(({ at }) => at)])
  expect(found).toEqual([
    ["talk.mp4", 10, 0, 1],
    ["talk.mkv", 10, 0, 1],
    ["talk.mp4", 200, 2],
    ["talk.mkv", 10, 2],
    ["talk.mp4", 95, 3],
    ["talk.mp4", 31, 4],
    ["bell.wav", 0, 5, 5.5],
    ["bell.wav", 0, 100],
  ])
})

/** Sound whose value tells its time. */
const clock = (name: string, seconds: number) =>
  folder.make(name, "-f", "lavfi", "-i", `aevalsrc=t/100:s=48000:d=${seconds}`, "-c:a", "pcm_f32le")

test("a talk with hundreds of pauses cut out plays each part at its time", async () => {
  const paths = [await clock("talk.wav", 90), await clock("guest.mkv", 90)]
  const clips = Array.from({ length: 400 }, (_, i) => {
    // Frames of 30 a second; a few parts come from before the last one.
    const sourceStart = (i % 50 === 49 ? i : 6 * i) / 30
    return clipOf(paths[i % 2]!, { at: (4 * i) / 30, duration: 4 / 30, sourceStart, channels: 1 })
  })
  // One walk per part would be 400. Parts that move forward have to share a walk.
  expect(soundWalks(clips).length).toBeLessThan(20)
  const at = await mixed(clips, 54)
  // The ramp is t/100, so a sample times 100 is the source second it came from. It is read in the
  // middle of a part of 4/30 s, away from the cut fades, and has to be right within half a
  // millisecond.
  for (const clip of clips) expect(at(clip.at + 2 / 30)[0]! * 100).toBeCloseTo(clip.sourceStart + 2 / 30, 3)
})

test.each([
  ["mkv", "flac"],
  ["ts", "ac3"],
  ["mp4", "aac"],
])("sound that begins later than the picture of an %s file does so in the mix", async (format, codec) => {
  const picture = ["-f", "lavfi", "-i", "color=s=64x36:d=3"]
  const late = ["-itsoffset", "0.7", "-f", "lavfi", "-i", "aevalsrc=0.5:s=48000:d=2"]
  const path = await folder.make(`late.${format}`, ...picture, ...late, "-c:a", codec)
  const at = await mixed([clipOf(path, { duration: 2.5, sourceStart: 0.5, channels: 1 })], 3)
  // The sound runs from 0.7 to 2.7 s of the file and the clip begins at 0.5, so it is heard from
  // 0.2 to 2.2. Doubling 0.5 and rounding gives 1 for sound and 0 for none, which leaves room for
  // what lossy codecs change.
  expect([0.15, 0.25, 2.15, 2.25].map((time) => Math.round(at(time)[0]! * 2))).toEqual([0, 1, 1, 0])
})

test.each([
  ["music.m4a", 1],
  ["music.mp3", 1],
  ["music.m4a", 0.8],
])("two halves of %s at speed %s sound as the whole does", async (name, rate) => {
  const path = await folder.make(name, "-f", "lavfi", "-i", "aevalsrc='0.5*sin(2*PI*t*(200+40*t))':s=44100:d=8")
  const [at, cut, sourceStart] = [3 + 26 / 30, 23 / 30, 4 + 1 / 30]
  const whole = clipOf(path, { at, duration: 2, sourceStart, rate })
  const halves = [
    { ...whole, duration: cut },
    { ...whole, at: at + cut, duration: 2 - cut, sourceStart: sourceStart + cut * rate },
  ]
  const [one, other] = [await mixed([whole], 6), await mixed(halves, 6)]
  // One second of samples from 0.5 s into the clip, which takes in the join at 0.77 s.
  const times = Array.from({ length: 48_000 }, (_, i) => at + 0.5 + i / 48_000)
  expect(Math.max(...times.map((time) => Math.abs(one(time)[0]! - other(time)[0]!)))).toBeLessThan(1e-4)
  // Two silent mixes would also be equal, so the sound has to be there.
  expect(Math.max(...times.map((time) => one(time)[0]!))).toBeGreaterThan(0.3)
})

test.each([0.25, 0.5, 0.8, 1.25, 2])("at speed %s a sound is heard when it is due", async (rate) => {
  // Twelve clicks from 0.73 to 8.76 s of the source. All come after the clip's start at 0.4 s.
  const due = Array.from({ length: 12 }, (_, i) => 0.73 * (i + 1))
  const clicks = "aevalsrc='0.8*lt(mod(t,0.73),0.002)':s=48000:d=10"
  const path = await folder.make(`clicks-${rate}.wav`, "-f", "lavfi", "-i", clicks)
  const start = 0.4
  const duration = (10 - start) / rate
  const at = await mixed([clipOf(path, { duration, sourceStart: start, rate, channels: 1 })], Math.ceil(duration))
  const late = due.map((time) => {
    // A click comes out as several: their middle is what is heard.
    let [energy, sum] = [0, 0]
    // Steps of one sample, 150 ms to either side. Even at speed 2 clicks are 365 ms apart, so a
    // window holds just one, and the first is due at 165 ms, so no window reaches before the mix.
    for (let ms = -150; ms < 150; ms += 1 / 48) {
      const [value = 0] = at((time - start) / rate + ms / 1000)
      energy += value ** 2
      sum += ms * value ** 2
    }
    return sum / energy
  })
  // The middle value of the twelve, so that a single odd click can't decide the result.
  const median = late.sort((a, b) => a - b)[6]!
  expect(Math.abs(median)).toBeLessThan(10)
})

test("a mix is brought to its loudness, and what can't be cured is told", async () => {
  const loud = await tone("loud.wav", 2, 20)
  const faint = await tone("faint.wav", 2, -30)
  // Both clips play at the same time, and their sum goes over full scale.
  const clips = [clipOf(loud, { duration: 2 }), clipOf(loud, { duration: 2 })]
  const { master, notes } = await levelling(clips, 2, -5, -9)
  expect(notes).toEqual([expect.stringMatching(/^Before levelling, the mix peaks at \+\S+ dBFS \(0-2 s\)/)])
  const input = new Uint8Array((await samplesOf(clips, 2)).buffer)
  // The master chain ends in apad, which adds silence without end, so the output needs -t to stop.
  const levelled = ["-af", masterChain(master!), "-t", "2", "-f", "f32le", "-"]
  const output = await ffmpeg([...MIX_FORMAT, "-i", "-", ...levelled], { input })
  expect(output).toHaveLength(input.length)
  // Eight bytes are one frame of two floats, so this reads the left channel for 0.1 s, starting a
  // second in when the limiter has settled.
  const peak = Math.max(...Array.from({ length: 4800 }, (_, i) => output.readFloatLE((48_000 + i) * 8)))
  expect(20 * Math.log10(peak)).toBeGreaterThan(-10)
  // The ceiling is -9, and the limiter aims half a dB lower, at about -9.5.
  expect(20 * Math.log10(peak)).toBeLessThan(-9)

  const quiet = await levelling([clipOf(faint, { duration: 2 })], 2, -14, -1)
  expect(quiet).toMatchObject({ master: { gainDb: 20 }, notes: [expect.stringContaining("raised by 20 dB at most")] })
  const silent = await levelling([clipOf(faint, { duration: 2, volumeDb: Number.NEGATIVE_INFINITY })], 2, -14, -1)
  expect(silent).toMatchObject({ master: { gainDb: 0 }, notes: [expect.stringContaining("the mix is silent")] })
  const gone = await levelling([clipOf("/gone.wav")], 1, -14, -1)
  // A file that can't be read doesn't fail the levelling: there is no master and no target, only a
  // note.
  expect(gone).toEqual({ target: null, notes: [expect.stringContaining("so the file keeps the mix's own level")] })
  const { lufs, truePeak } = await mixLoudness([clipOf(faint, { duration: 2 })], 2)
  // A sine's mean level is 3 dB under its peak, and the same sine on both channels adds those 3 dB
  // back. What remains is the constant of about -0.7 in the loudness formula.
  expect(truePeak! - lufs!).toBeCloseTo(0.7, 0)
})

test.each([
  ["aac", "m4a"],
  ["libopus", "opus"],
])("hard drums stay under their ceiling in %s", async (codec, kind) => {
  const kick = "sin(2*PI*55*t)*exp(-18*mod(t,0.5))+0.6*sgn(sin(2*PI*180*t))*exp(-90*mod(t,0.25))"
  const snare = "0.9*(random(0)*2-1)*exp(-60*mod(t+0.25,0.5))"
  const path = await folder.make("drums.flac", "-f", "lavfi", "-i", `aevalsrc='0.5*(${kick}+${snare})':s=48000:d=6`)
  const clips = [clipOf(path, { duration: 6 })]
  const encoder = ["-c:a", codec, "-b:a", "320000"]
  const written = async (args?: string[]) => {
    // With encoder arguments, levelling tries the codec and can hold the peaks lower for it.
    // Without them it knows nothing of what the codec will do.
    const { master } = await levelling(clips, 6, -11, -1, undefined, undefined, args)
    const input = new Uint8Array((await samplesOf(clips, 6)).buffer)
    const file = `${folder.path}/drums.${kind}`
    await ffmpeg(["-y", ...MIX_FORMAT, "-i", "-", "-af", masterChain(master!), ...encoder, "-t", "6", file], { input })
    // The written file is measured, not the samples sent in, because it is the encoding that
    // raises the peaks.
    return fileLevels(file, 6)
  }
  // Without the trial the codec would lift them.
  const raised = await written()
  const held = await written(encoder)
  // Shows that these drums do go over when nothing is held back; otherwise the next check would
  // prove nothing.
  expect(raised.truePeak).toBeGreaterThan(-0.8)
  expect(held.truePeak).toBeLessThanOrEqual(-1)
  // Holding the peaks lower may cost some loudness, but less than 2 LU.
  expect(raised.lufs! - held.lufs!).toBeLessThan(2)
})

test("the mix check finds a bed that nobody hears under a voice", async () => {
  const voice = await tone("voice.wav", 6, 0)
  // Bed and voices come from one file, so the 40 LU between them is just the bed's -40 dB. The two
  // voice clips follow each other without a gap and cover the bed for all six seconds, hence the
  // range. Raising it by 22 dB would leave it about 18 LU under.
  const clips = [
    clipOf(voice, { duration: 6, volumeDb: -40, source: "index.tsx:music1" }),
    clipOf(voice, { duration: 3, source: "index.tsx:voice1" }),
    clipOf(voice, { duration: 3, at: 3, source: "index.tsx:voice2" }),
  ]
  const { issues, beds } = await checkMix(clips, 6)
  expect(beds).toMatchObject([{ clip: "music1" }])
  expect(issues.at(-1)).toMatchObject({ code: "audio-bed-buried", ranges: [[0, 6]] })
  expect(issues.at(-1)!.message).toMatch(/^music1 plays about -\d\S* LUFS, 40.* LU under .* raise it by about 22 dB/)
})
