/*
 * Checks the loudness meter against ffmpeg's `ebur128` filter and against signals whose readings
 * can be worked out by hand. For the comparison both get the same noise, the meter here in slots
 * of 100 ms, so that its reading i belongs to ffmpeg's value i. The sines and silence then cover
 * starting anew, input in pieces, windows that aren't full and peaks between samples.
 */
import { expect, test } from "vitest"
import { ffmpeg } from "../../../../main/media/ffmpeg"
import { type Loudness, LoudnessMeter, toDb } from "./loudness"

const SILENT: Loudness = { momentary: null, shortTerm: null, integrated: null, truePeak: null }

/** Noise whose left side has the level of the passage, in dB, of two seconds each; the right is that much quieter. */
function noise(rate: number, passages: readonly number[], rightDb = 0): Float32Array[] {
  let seed = 1
  let brown = 0
  const left = Float32Array.from({ length: rate * 2 * passages.length }, (_, i) => {
    seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0
    // Nine tenths of the last value stay, which favours low tones, and taking off 0.5 centres the
    // noise on zero. The passages' dB scale this: -20 multiplies it by 0.1.
    brown = 0.9 * brown + seed / 2 ** 32 - 0.5
    return brown * 10 ** (passages[Math.floor(i / rate / 2)]! / 20)
  })
  return [left, left.map((value) => value * 10 ** (rightDb / 20))]
}

/** What ffmpeg's meter says every 100 ms. */
async function measure(rate: number, [left, right]: readonly Float32Array[]) {
  // The sides alternate in the stream: value 5 is sample 2 of the right one.
  const input = Float32Array.from({ length: 2 * left!.length }, (_, i) => (i % 2 ? right : left)![i >> 1]!)
  const source = ["-f", "f32le", "-ar", `${rate}`, "-ac", "2", "-i", "-"]
  const meter = "ebur128=metadata=1:peak=true:framelog=verbose,ametadata=print:file=-"
  const log = await ffmpeg([...source, "-af", meter, "-f", "null", "-"], { input: new Uint8Array(input.buffer) })
  const values = (name: string) =>
    [...log.toString().matchAll(new RegExp(`^lavfi\\.r128\\.${name}=(.+)$`, "gm"))].map(([, value]) => Number(value))
  const peaks = [...values("true_peaks_ch0"), ...values("true_peaks_ch1")]
  return { momentary: values("M"), shortTerm: values("S"), integrated: values("I").at(-1), peak: Math.max(...peaks) }
}

test.each([
  ["steady noise", 48_000, [-20, -20, -20], 0],
  // The fourth passage is above the absolute gate and below the relative one.
  ["changing noise", 48_000, [-10, -100, -25, -45, -14], 0],
  ["uneven noise at 44.1 kHz", 44_100, [-12, -30, -18], -9],
])("%s reads as on ffmpeg's meter", async (_name, rate, passages, rightDb) => {
  const sound = noise(rate, passages, rightDb)
  const expected = await measure(rate, sound)
  const meter = new LoudnessMeter(rate)
  const slot = rate / 10
  const readings = expected.momentary.map((_, i) => {
    const slots = sound.map((side) => side.subarray(i * slot, (i + 1) * slot))
    meter.process(slots, slot)
    return meter.read()
  })
  const differences = readings.flatMap(({ momentary, shortTerm }, i) => [
    momentary === null ? 0 : Math.abs(momentary - expected.momentary[i]!),
    shortTerm === null ? 0 : Math.abs(shortTerm - expected.shortTerm[i]!),
  ])
  expect(Math.max(...differences)).toBeLessThan(0.1)
  // A null passed as no difference above, so its place is pinned here: short-term loudness needs 3
  // seconds, or 30 slots, and the first 29 readings have none.
  expect(readings.filter(({ shortTerm }) => shortTerm !== null)).toHaveLength(readings.length - 29)
  const { integrated, truePeak } = readings.at(-1)!
  expect(Math.abs(integrated! - expected.integrated!)).toBeLessThan(0.1)
  expect(Math.abs(truePeak! - toDb(expected.peak))).toBeLessThan(0.2)
})

const sine = (rate: number, hz: number, amplitude: number, seconds: number, phase = 0) =>
  Float32Array.from({ length: rate * seconds }, (_, i) => amplitude * Math.sin((2 * Math.PI * hz * i) / rate + phase))

test("a measurement starts anew, and how the samples arrive changes nothing", () => {
  // A sine's power is 3 dB below that of its peak, and two equal sides add 3 dB, so loudness and
  // true peak both read -23.
  const side = sine(48_000, 1_000, 10 ** (-23 / 20), 20)
  const [whole, pieces] = [new LoudnessMeter(48_000), new LoudnessMeter(48_000)]
  for (let pass = 0; pass < 2; pass++) {
    expect(whole.read()).toEqual(SILENT)
    whole.process([side, side], side.length)
    const { integrated, momentary, shortTerm, truePeak } = whole.read()
    for (const value of [integrated, momentary, shortTerm, truePeak]) expect(value).toBeCloseTo(-23, 1)
    if (pass === 0) whole.reset()
  }
  for (let i = 0; i < side.length; i += 128) {
    const piece = side.subarray(i, i + 128)
    pieces.process([piece, piece], piece.length)
  }
  expect(pieces.read()).toEqual(whole.read())
})

test("silence has no loudness, and neither has a window that isn't full", () => {
  const meter = new LoudnessMeter(48_000)
  meter.process([], 4 * 48_000)
  expect(meter.read()).toEqual(SILENT)
  meter.reset()
  const side = sine(48_000, 1_000, 0.1, 1)
  meter.process([side], 4_800)
  expect(meter.read()).toMatchObject({ momentary: null, shortTerm: null })
  // This makes 600 ms in all: enough for the momentary window of 400 ms, too little for the
  // short-term one.
  meter.process([side], 24_000)
  expect(meter.read()).toMatchObject({ momentary: expect.any(Number), shortTerm: null })
})

test("a true peak stands between the samples", () => {
  const meter = new LoudnessMeter(48_000)
  // With four samples to a cycle and this phase, the samples reach just 0.5 * 0.707 = 0.354, or -9
  // dB. The wave between them reaches 0.5, which is -6.02 dB.
  meter.process([sine(48_000, 12_000, 0.5, 1, Math.PI / 4)], 48_000)
  expect(Math.abs(meter.read().truePeak! + 6.02)).toBeLessThan(0.2)
})
