/*
 * Checks the alignment of text with sound from its parts up to the whole: how words are spoken,
 * which frames their letters take, where words without letters go, and how long recordings are cut
 * and put together. Made-up emissions and runners take the place of the model, so the right times
 * are known beforehand. The last group sends whole recordings through `align`.
 */
import { describe, expect, test } from "vitest"
import type { TimedWord } from "../timed-words"
import { align, widenToSound } from "./align"
import { alignEmissions, labelsFromVocab } from "./align-emissions"
import { viterbiCharacterFrames } from "./character-frames"
import { type Emissions, emissionsFor, frameCountFor, type ModelRunner } from "./emissions"
import { placeUnalignedWords, roundHalfEven } from "./place-words"
import { planSegments } from "./plan-segments"
import { normalizeWord } from "./spoken-form"

// "|" stands between spoken words, so one written word can become several. Grouping commas matter:
// 12,345 is read as a number, but 12345 digit by digit.
test.each([
  ["Hello,", "HELLO"],
  ["don’t", "DON'T"],
  ["--", ""],
  ["café", "CAFE"],
  ["well—actually", "WELL|ACTUALLY"],
  ["50%", "FIFTY|PERCENT"],
  ["3rd", "THIRD"],
  ["22nd", "TWENTY|SECOND"],
  ["1984", "ONE|THOUSAND|NINE|HUNDRED|AND|EIGHTY|FOUR"],
  ["12345", "ONE|TWO|THREE|FOUR|FIVE"],
  ["12,345", "TWELVE|THOUSAND|THREE|HUNDRED|AND|FORTY|FIVE"],
  ["1,000,000,005", "ONE|BILLION|AND|FIVE"],
  ["007", "ZERO|ZERO|SEVEN"],
  ["0.05", "ZERO|POINT|ZERO|FIVE"],
  ["$5", "FIVE|DOLLARS"],
  ["€3.50", "THREE|POINT|FIVE|EUROS"],
  ["£1,200.", "ONE|THOUSAND|TWO|HUNDRED|POUNDS"],
  ["3:00", "THREE|O'CLOCK"],
  ["3:00am", "THREE|A|M"],
  ["0:05pm", "TWELVE|OH|FIVE|P|M"],
  ["10:30", "TEN|THIRTY"],
  ["3/4", "THREE|QUARTERS"],
  ["½", "ONE|HALF"],
  ["5/7", "FIVE|SEVEN"],
  ["9-5", "NINE|TO|FIVE"],
  ["MP3", "MP|THREE"],
])("%s is spoken %s", (text, normalized) => {
  expect(normalizeWord(text)).toEqual({ text, normalized })
})

/** Frames by the label that each is sure of; `more` gives single values. */
function emissionsOf(labels: string, frames: string, more: Record<string, number> = {}): Emissions {
  // Values lie frame after frame, with one for each label. The label named in `frames` gets 0 and
  // the others -10, unless `more` has a value under the label and frame number: "B17" is B in
  // frame 17, "-1" the blank in frame 1.
  const data = Float32Array.from({ length: frames.length * labels.length }, (_, i) => {
    const [frame, label] = [Math.floor(i / labels.length), labels[i % labels.length]!]
    return more[`${label}${frame}`] ?? (frames[frame] === label ? 0 : -10)
  })
  return { frames: frames.length, labelCount: labels.length, data }
}

/**
 * "<pad>" becomes "-", so these labels have the same order as the "-|AB" that the emissions are
 * made with.
 */
const LABELS = labelsFromVocab({ "<pad>": 0, "|": 1, A: 2, B: 3 })
const second = { startUs: 0, endUs: 1_000_000 }
const times = (words: readonly TimedWord[]) => words.map(({ text, startUs, endUs }) => [text, startUs, endUs])

describe("letters", () => {
  // Blank frames belong to no letter. In the second row the blank is what keeps two equal letters
  // apart.
  test.each([
    ["-AA-|B-", [2, 1, 3], [[1, 2], [4], [5]]],
    ["A-A", [2, 2], [[0], [2]]],
  ])("of %s lie on their frames", (frames, target, found) => {
    expect(viterbiCharacterFrames(emissionsOf("-|AB", frames), target, 0)).toEqual(found)
  })

  test("need a frame each", () => {
    expect(() => viterbiCharacterFrames(emissionsOf("-|AB", "A"), [2, 3], 0)).toThrow(
      "Audio has 1 frames for 2 target characters.",
    )
  })
})

test("words lie on their letters, and what can't be heard between them", () => {
  // Ten frames over one second are 100 ms each. A is heard in frames 1 and 2, so it lasts from 100
  // to 300 ms. "--" has no letters and gets what is free up to B in frame 6.
  const emissions = emissionsOf("-|AB", "-AA-||BB--")
  const aligned = alignEmissions({ emissions, labels: LABELS, words: ["a", "--", "b."], span: second })
  expect(times(aligned)).toEqual([
    ["a", 100_000, 300_000],
    ["--", 300_000, 600_000],
    ["b.", 600_000, 800_000],
  ])
  expect(() => alignEmissions({ emissions, labels: LABELS, words: ["c"], span: second })).toThrow(
    'Unsupported transcript characters: ["C"]',
  )
})

test("a misheard word stays near speech, and its score tells that it was hardly heard", () => {
  // Twenty frames of 50 ms. B is never clear, but a little likelier in frame 17 (-4.5) than in
  // frame 6 (-4.8), so without speech regions it lands at 850 ms. With speech only up to 350 ms,
  // frame 6 wins.
  const frames = "-".repeat(20)
  const low = Object.fromEntries(Array.from(frames, (_, i) => [`|${i}`, -6]))
  const quiet = Object.fromEntries(Array.from(frames, (_, i) => [`B${i}`, -6]))
  const clear = { A1: 0, A2: 0, "-1": -9, "-2": -9, "|3": 0, "-3": -9, B6: -4.8, B17: -4.5 }
  const emissions = emissionsOf("-|AB", frames, { ...low, ...quiet, ...clear })
  const heard = { emissions, labels: LABELS, words: ["a", "b"], span: second }
  expect(alignEmissions(heard)[1]!.startUs).toBe(850_000)
  const near = alignEmissions({ ...heard, speech: [{ startUs: 0, endUs: 350_000 }] })[1]!
  expect(near.startUs).toBe(300_000)
  // The score is the model's own value for frame 6, without the penalty for silence.
  expect(near.score).toBeCloseTo(-4.8)
})

test("a word without room takes a little from its neighbours", () => {
  const heard = (text: string, startUs: number, endUs: number) => ({ text, normalized: "A", startUs, endUs, score: 0 })
  const words = ["a", "–", "b"].map((text) => ({ text, normalized: text === "–" ? "" : "A" }))
  // The heard words touch at 100 ms, so the dash gets 40 ms out of them: 25 from the first and 15
  // from the second. Words of 2 µs, as below, have nothing to give.
  const placed = placeUnalignedWords(words, [heard("a", 0, 100_000), heard("b", 100_000, 200_000)], second)
  expect(times(placed)).toEqual([
    ["a", 0, 75_000],
    ["–", 75_000, 115_000],
    ["b", 115_000, 200_000],
  ])
  expect(() => placeUnalignedWords(words, [heard("a", 0, 2), heard("b", 2, 4)], { startUs: 0, endUs: 4 })).toThrow(
    'No audio interval is free for the unalignable word "–".',
  )
})

test("words share a short pause as their sounds do", () => {
  const spans = [
    [20_000, 300_000],
    [300_000, 500_000],
    [1_000_000, 1_200_000],
    [1_270_000, 1_400_000],
  ]
  const words = spans.map(([startUs, endUs]) => ({ startUs: startUs!, endUs: endUs! }))
  // A word may begin 40 ms earlier and end 100 ms later, within the recording. The pause of 70 ms
  // is too short for both, so it is split 100 to 40: 50 ms go to the word before it and 20 to the
  // word after.
  expect(widenToSound(words, 1_450_000).map(({ startUs, endUs }) => [startUs, endUs])).toEqual([
    [0, 300_000],
    [300_000, 600_000],
    [960_000, 1_250_000],
    [1_250_000, 1_450_000],
  ])
})

test("long recordings are aligned in segments that are cut between words, without their long pauses", () => {
  // One word a second, with 3 s more before word 150 and 200 s more before word 300.
  const words = Array.from({ length: 400 }, (_, i) => {
    const startUs = (i + (i < 150 ? 0 : 3) + (i < 300 ? 0 : 200)) * 1e6
    return { text: "word", startUs, endUs: startUs + 5e5 }
  })
  const plans = planSegments(words, 700e6)
  expect(plans.map(({ wordStart, wordEnd }) => [wordStart, wordEnd])).toEqual([
    [0, 150],
    [150, 300],
    [300, 400],
  ])
  // The first cut is the middle of the pause from 149.5 to 153 s. The long pause is left out but
  // for 2 s on either side: one segment ends at 304.5 s and the next begins at 501 s.
  expect(plans.map(({ startUs, endUs }) => [startUs / 1e6, endUs / 1e6])).toEqual([
    [0, 151.25],
    [151.25, 304.5],
    [501, 604.5],
  ])
})

test("a recording is heard in windows whose frames fit together", async () => {
  const lengths: number[] = []
  // Says of each frame which sample it begins with.
  const run: ModelRunner = async (samples) => {
    lengths.push(samples.length)
    const frames = frameCountFor(samples.length)
    // The second label of frame f holds sample 320 * f, and the first is 0. As the samples rise
    // steadily, each value shows its place in the recording.
    return {
      logits: Float32Array.from({ length: 2 * frames }, (_, i) => (i % 2 ? samples[160 * (i - 1)]! : 0)),
      frames,
      labelCount: 2,
    }
  }
  const samples = Float32Array.from({ length: 480_000 }, (_, i) => i / 480_000)
  const { frames, data } = await emissionsFor(run, samples)
  // Together the windows hold 32,000 samples more than the recording: the overlap, two seconds at
  // 16 kHz.
  expect(lengths).toEqual([336_000, 176_000])
  expect(frames).toBe(1499)
  // Normalizing a frame shifts both of its labels alike, so their difference stays. If it rises
  // from each frame to the next, none was repeated or put out of order where the windows meet.
  const odds = Array.from({ length: frames }, (_, i) => data[2 * i + 1]! - data[2 * i]!)
  expect(odds.every((odd, i) => i === 0 || odd > odds[i - 1]!)).toBe(true)
})

describe("words of a long recording lie where they are said", () => {
  // A letter sounds for 40 ms: A swings up and B down.
  const run: ModelRunner = async (heard) => {
    const frames = frameCountFor(heard.length)
    const logits = new Float32Array(frames * LABELS.length)
    for (let frame = 0; frame < frames; frame++) {
      // Looks at the middle of each frame of 320 samples. The recording below holds only 1, -1 and
      // 0, which don't pass these comparisons unless the sound is scaled before it gets here.
      const sample = heard[frame * 320 + 160]!
      logits[frame * LABELS.length + (sample > 1 ? 2 : sample < -1 ? 3 : 0)] = 12
    }
    return { logits, frames, labelCount: LABELS.length }
  }
  const everySecond = Array.from({ length: 200 }, (_, i) => i + 0.5)

  test.each([
    ["without a pause", everySecond, 200],
    ["after minutes of quiet", everySecond.map((start) => start + 190), 400],
    ["before minutes of quiet", everySecond, 600],
    ["around minutes of quiet", everySecond.map((start, i) => start + (i < 20 ? 0 : i < 150 ? 185 : 700)), 1000],
    ["at an uneven pace", everySecond.map((start, i) => (i < 100 ? start / 2 : 2 * start)), 420],
  ])("%s", async (_name, starts, seconds) => {
    // Gives a, a, b, a, a, b, a over and over, so neighbours are often the same letter and only
    // their place tells them apart.
    const words = starts.map((_, i) => ((i * i) % 7 < 3 ? "a" : "b"))
    const samples = new Float32Array(seconds * 16_000)
    for (const [i, start] of starts.entries()) {
      samples.fill(words[i] === "a" ? 1 : -1, start * 16_000, (start + 0.04) * 16_000)
    }
    // A recognizer's times are rough.
    const hints = starts.map((start, i) => {
      // Hints are late by 0, 100 or 200 ms in turn.
      const startUs = (start + (i % 3) / 10) * 1e6
      return { text: words[i]!, startUs, endUs: startUs + 1e5 }
    })
    for (const options of [{}, { hints }]) {
      const { words: aligned } = await align({ samples, sampleRate: 16_000 }, words, LABELS, run, options)
      // Words are widened to begin 40 ms before their sound, so that is the expected start. The 60
      // ms allowed are three frames.
      const worst = Math.max(...aligned.map(({ startUs }, i) => Math.abs(startUs - (starts[i]! - 0.04) * 1e6)))
      expect(worst).toBeLessThan(60_000)
    }
  })
})

test("exact halves go to the even number", () => {
  // Math.round would make 3 of 2.5.
  expect([2.5, 3.5, 3.4].map(roundHalfEven)).toEqual([2, 4, 3])
})
