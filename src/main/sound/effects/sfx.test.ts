/*
 * Checks the sound bank from its generator to the encoded file. Some tests render catalogue
 * entries and judge them by `measure` and `audit`; others feed these two with made signals whose
 * right answers follow from arithmetic. The generator and the WAV encoder are held to exact
 * values, so a change there that alters a single bit shows up.
 */
import { expect, test } from "vitest"
import { getSound, listSounds, renderSound } from "./bank"
import { CATALOG } from "./catalog/catalog"
import { type Mono, nOf, peakOf, SR, type Stereo } from "./dsp"
import { audit, measure } from "./measure"
import { Params } from "./params"
import { RECIPES } from "./recipes/recipes"
import { Rng } from "./rng"
import { spectrumPower } from "./spectrum"
import { encodeWav } from "./wav"

/** The same on both sides. */
const both = (sound: ArrayLike<number>): Stereo => [Float32Array.from(sound), Float32Array.from(sound)]
const sine = (seconds: number, amplitude = 0.1) =>
  Array.from({ length: nOf(seconds) }, (_, i) => amplitude * Math.sin((2 * Math.PI * 1000 * i) / SR))
const silence = (seconds: number) => new Array<number>(nOf(seconds)).fill(0)

/** The strongest frequency of a sound. */
function pitchOf(sound: Mono): number {
  // Bins run evenly from 0 to half the sample rate, so the index converts to Hz as in `measure`.
  // The spread passes every bin as an argument, which suits the short excerpts used here.
  const power = spectrumPower(sound)
  return (power.indexOf(Math.max(...power)) * SR) / (2 * power.length)
}

test("randomness is the published generator's, and a seed of 0 counts as 1", () => {
  const [zero, one] = [new Rng(0), new Rng(1)]
  // `next` divides a 32-bit integer by 2 ** 32, which a double holds exactly, so multiplying gives
  // the integer back without rounding.
  const drawn = Array.from({ length: 3 }, () => one.next() * 2 ** 32)
  expect(drawn).toEqual([393288148, 2174103013, 3814759091])
  expect(Array.from({ length: 3 }, () => zero.next() * 2 ** 32)).toEqual(drawn)
})

test("every sound of the bank is clean, loud as asked, and the same each time", () => {
  // Adding or removing a sound means changing both counts; the second one catches an id that is
  // used twice.
  expect(CATALOG).toHaveLength(35)
  expect(new Set(CATALOG.map(({ id }) => id)).size).toBe(35)
  for (const { id } of CATALOG) {
    expect(id).toMatch(/^[a-z0-9_]+\/[a-z0-9_]+$/)
    const { audio, measurement, audit } = renderSound(id)
    expect(audit, id).toEqual([])
    expect(audio[0]).toHaveLength(audio[1].length)
    expect(Object.values(measurement).every(Number.isFinite), id).toBe(true)
    const { onset, peak, end, duration, peakDb, centroid } = measurement
    // Sorting must change nothing: the onset comes no later than the peak, the peak no later than
    // the end, and all lie within the duration.
    expect([0, onset, peak, end, duration], id).toEqual([0, onset, peak, end, duration].sort((a, b) => a - b))
    expect(peakDb, id).toBeCloseTo(-1, 3)
    expect(centroid, id).toBeGreaterThan(40)
  }
  // Compares whole results, samples included, so a random source that is not seeded would fail
  // here.
  expect(renderSound("click/bright")).toEqual(renderSound("click/bright"))
  expect(renderSound("click/bright", { peakDb: -12 }).measurement.peakDb).toBeCloseTo(-12, 3)
})

test("another seed gives another take of the same length", () => {
  for (const id of ["whoosh_fast/crisp", "whoosh_long/build"]) {
    const [take, other] = [renderSound(id), renderSound(id, { seed: 102 })]
    expect(other.audio[0], id).toHaveLength(take.audio[0].length)
    expect(other.audio[0], id).not.toEqual(take.audio[0])
  }
})

test("a riser's tone climbs, and a key's click is heard above its body", () => {
  // The loud tone stands out from the noise, and no saturation muddles the spectrum. The track
  // ends at 0.7 * 4000 = 2800 Hz and is above 2540 Hz throughout the last 50 ms; between 0.5 and
  // 0.6 s it runs from about 541 to 600 Hz.
  const tonal = new Params({ f0: 400, f1: 4000, toneDb: 20, satDb: 0 })
  const [left] = RECIPES.riser(tonal, new Rng(1))
  expect(pitchOf(left.subarray(-nOf(0.05)))).toBeGreaterThan(2500)
  expect(pitchOf(left.subarray(nOf(0.5), nOf(0.6)))).toBeLessThan(1000)

  const key = renderSound("keypress/single").audio
  // Two milliseconds hold the attack. The body tones of `keypress` reach only 780 Hz by default,
  // so a pitch above 1000 Hz must come from the click.
  const first = key[0].subarray(0, nOf(0.002))
  expect(peakOf(first)).toBeGreaterThan(0.2)
  expect(pitchOf(first)).toBeGreaterThan(1000)
})

test("sounds are found by kind and by text", () => {
  expect(listSounds()).toEqual(CATALOG)
  expect(listSounds({ kind: "whoosh" })).toHaveLength(6)
  // A query ignores case and surrounding spaces, whereas `getSound` below wants the exact id.
  expect(listSounds({ kind: "whoosh", query: " CRISP " }).map(({ id }) => id)).toEqual(["whoosh_fast/crisp"])
  expect(listSounds({ kind: "no-such-kind" })).toEqual([])
  expect(getSound("Click/bright")).toBeUndefined()
  expect(() => renderSound("nope/nope")).toThrow('No built-in sound "nope/nope".')
})

test("a sound is measured where it is heard", () => {
  const tone = measure(both([...silence(0.25), ...sine(0.5), ...silence(0.25)]))
  expect(tone.onset).toBeCloseTo(0.25, 2)
  expect(tone.end).toBeCloseTo(0.75, 1)
  // A precision of -2 allows 50 Hz either way.
  expect(tone.centroid).toBeCloseTo(1000, -2)
  expect(tone.attack).toBeLessThan(20)
  // A sine of 1 kHz at -20 dBFS on both sides, by the standard's own calibration.
  expect(tone.lufs).toBeCloseTo(-20, 1)
  // Twice the amplitude is 20 * log10(2), about 6.02 dB.
  expect(measure(both(sine(0.5, 0.2))).lufs - tone.lufs).toBeCloseTo(6.02, 1)
  // Silence has a loudest level of 0, which each window reaches, so the searches still find an
  // index. Small floors keep the logarithms finite.
  expect(Object.values(measure(both(silence(0.5)))).some(Number.isNaN)).toBe(false)
  expect(measure(both([]))).toMatchObject({ duration: 0, end: 0, centroid: 0, peakDb: Number.NEGATIVE_INFINITY })
})

test("what would sound broken is told", () => {
  const quiet: number[] = Array.from({ length: 4800 }, (_, i) => (i % 2 ? -0.01 : 0.01))
  expect(audit(both(quiet))).toEqual([])
  expect(audit(both(quiet.with(2000, 1)))).toEqual(["The sound clips: it reaches 0.0 dBFS."])
  // The mean is (1 + 4800 * 0.3 + 0.5) / 4802, about 0.3002. The warnings must come in this order.
  expect(audit(both([1, ...quiet.map(() => 0.3), 0.5]))).toEqual([
    "The sound clips: it reaches 0.0 dBFS.",
    "The sound sits off centre: its DC offset is 0.3002.",
    "The sound starts abruptly: its first sample is far from zero and will click.",
    "The sound ends abruptly: its last sample is far from zero and will click.",
  ])
  expect(audit(both([]))).toEqual(["The sound is empty: it has no samples."])
})

test("a WAV file holds 24 bits a sample, and never wraps around", () => {
  const file = Buffer.from(encodeWav([Float32Array.of(1, -1, 0.5, 0.25, 1.7, Number.NaN)], 44_100))
  // Three bytes a sample, lowest first. Full scale is 8,388,607 both ways, so -1 becomes 010080;
  // 1.7 is held at the maximum and NaN becomes 0.
  expect(file.subarray(44).toString("hex")).toBe("ffff7f010080000040000020ffff7f000000")
  // Six mono samples take 18 bytes: 36 + 18 = 54 for the RIFF size, and 44,100 * 3 = 132,300 bytes
  // a second.
  expect([file.readUInt32LE(4), file.readUInt16LE(22), file.readUInt32LE(28), file.readUInt32LE(40)]).toEqual([
    54, 1, 132_300, 18,
  ])
  // Channels of unequal length are cut to the shorter: 7 frames of 2 * 3 bytes after the 44-byte
  // header.
  expect(encodeWav([new Float32Array(10), new Float32Array(7)])).toHaveLength(44 + 7 * 6)
})
