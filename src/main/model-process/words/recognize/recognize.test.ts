/*
 * Pins how a recording is divided, read and reread, and how tokens become timed words, without a
 * model or audio. Loudness is made up as window energies, and a fake recognizer answers by the
 * exact stretch it is asked for. The recorded calls therefore show which stretches were read, in
 * what order and with what lead-in.
 */
import { expect, test } from "vitest"
import type { Region, TimedWord } from "../timed-words"
import { ofLevel, quietestCutNear, windowEnergies } from "./energies"
import { clampWords, recognizeSpeech } from "./passes"
import { betweenChunks, missedSpeech, packSpeech } from "./regions"
import { wordsFromTokens } from "./token-words"

const us = (seconds: number) => Math.round(seconds * 1e6)
const region = ([start, end]: readonly number[]): Region => ({ startUs: us(start!), endUs: us(end!) })
const regions = (...spans: number[][]) => spans.map(region)
const secondsOf = (spans: readonly Region[]) => spans.map(({ startUs, endUs }) => [startUs / 1e6, endUs / 1e6])
const word = (start: number, end: number, text = "word"): TimedWord => ({ text, ...region([start, end]) })

/** A recording by how loud its parts are; the rest is room tone. */
function energiesOf(seconds: number, ...loud: [start: number, end: number, db: number][]): Float64Array {
  // Fifty windows of 20 ms make a second. Room tone at -70 dB lies below the -60 dB that makes a
  // stretch outside speech worth reading.
  const energies = new Float64Array(seconds * 50).fill(ofLevel(-70))
  for (const [start, end, db] of loud) energies.fill(ofLevel(db), start * 50, end * 50)
  return energies
}

test("speech is read in chunks that end in pauses", () => {
  const speech = regions([0, 3.85], [4.19, 6.98], [8.99, 19.5], [20.1, 26.5], [40, 70])
  const chunks = packSpeech(speech, us(80), us(20), us(0.3))
  // The first cut, 19.8 s, is the middle of the pause from 19.5 s to 20.1 s. Where pauses are
  // longer, a chunk reaches 0.3 s into them. The last stretch stays whole although it is longer
  // than 20 s.
  expect(secondsOf(chunks)).toEqual([
    [0, 19.8],
    [19.8, 26.8],
    [39.7, 70.3],
  ])
  expect(chunks[0]!.speech).toHaveLength(3)
})

test("speech without words is found, but no breath", () => {
  const chunk = { ...region([10, 30]), speech: regions([10.3, 12], [12.4, 14], [14.3, 15], [20, 20.3], [25, 29.7]) }
  const words = [word(10.5, 11)]
  // The stretches from 12.4 s and 14.3 s come back as one. The one at 20 s lasts 0.3 s, under the
  // 0.5 s limit, and the first has a word in it.
  expect(secondsOf(missedSpeech(chunk, words, us(0.5), 0))).toEqual([
    [12.4, 15],
    [25, 29.7],
  ])
  // Context stops halfway into a short pause: 12.2 s lies between 12 s and 12.4 s, where a full
  // 0.3 s would give 12.1 s.
  expect(secondsOf(missedSpeech(chunk, words, us(0.5), us(0.3)))).toEqual([
    [12.2, 15.3],
    [24.7, 30],
  ])
})

test("a long stretch between chunks is cut where it is quiet", () => {
  const energies = energiesOf(60, [0, 60, -20], [29.5, 29.7, -70])
  const [first, second, ...more] = betweenChunks(regions([0, 10], [50, 60]), us(60), energies, us(0.5), us(20))
  expect(more).toEqual([])
  expect([first!.startUs, second!.endUs]).toEqual([us(10), us(50)])
  expect(first!.endUs).toBe(second!.startUs)
  expect(Math.abs(first!.endUs - us(29.6))).toBeLessThan(us(0.2))
})

test("the loudness of a window is that of its own samples", () => {
  // At 100 samples a second, a 20 ms window holds two samples. The second window is the quietest,
  // and its middle is at 30 ms.
  const energies = windowEnergies(new Float32Array([1, 1, 0, 0]), 100)
  expect([...energies]).toEqual([1, 0])
  expect(quietestCutNear(energies, 0, us(0.1), 40_000)).toBe(30_000)
})

interface Story {
  speech?: number[][]
  energies: Float64Array
  /** What the recognizer hears, by the start and end of what it is given. */
  hears?: Record<string, TimedWord[]>
}

async function read({ speech = [], energies, hears = {} }: Story) {
  const reads: string[] = []
  const found = await recognizeSpeech(regions(...speech), energies, us(energies.length / 50), async (...call) => {
    const [startUs, endUs, leadInUs] = call.map((time) => time / 1e6)
    reads.push(`${startUs}-${endUs}${leadInUs ? " apart" : ""}`)
    // A stretch whose key isn't listed gives no words, so keys must match the requested seconds
    // exactly.
    return hears[`${startUs}-${endUs}`] ?? []
  })
  const { words, unheard, sounds } = found
  return { reads, words: words.map(({ text }) => text), unheard: secondsOf(unheard), sounds: secondsOf(sounds) }
}

test("what one reading misses is read once more by itself", async () => {
  // The second reading asks for 5.7 s to 9.3 s, the speech with 0.3 s on each side. The key
  // "5.5-9.5" doesn't match that, so "b" stays unheard here.
  const hears = { "0-14.3": [word(1, 2, "a"), word(11, 12, "c")], "5.5-9.5": [word(7, 8, "b")] }
  const speech = [
    [0, 5],
    [6, 9],
    [10, 14],
  ]
  expect(await read({ speech, energies: energiesOf(15, [0, 14, -20]), hears })).toEqual({
    reads: ["0-14.3", "5.7-9.3 apart"],
    words: ["a", "c"],
    unheard: [[6, 9]],
    sounds: [],
  })
  const heard = { ...hears, "5.7-9.3": [word(7, 8, "b")] }
  expect(await read({ speech, energies: energiesOf(15, [0, 14, -20]), hears: heard })).toMatchObject({
    words: ["a", "b", "c"],
    unheard: [],
  })
})

test("voices that nobody detected are read too, music is told of, and room tone is left alone", async () => {
  const speech = [
    [0, 4],
    [24, 28],
  ]
  // The sound from 10 s to 13 s is covered by the word "two". The one from 16 s to 21 s has no
  // word and exceeds the 3 s minimum, so it is reported.
  const energies = energiesOf(34, [0, 4, -20], [10, 13, -20], [16, 21, -20], [24, 28, -20])
  const hears = {
    "0-4.3": [word(1, 2, "one")],
    "4.3-23.7": [word(10, 13, "two")],
    "23.7-28.3": [word(25, 26, "three")],
  }
  expect(await read({ speech, energies, hears })).toEqual({
    reads: ["0-4.3", "4.3-23.7 apart", "23.7-28.3"],
    words: ["one", "two", "three"],
    unheard: [],
    sounds: [[16, 21]],
  })
  expect(await read({ energies: energiesOf(20) })).toEqual({ reads: [], words: [], unheard: [], sounds: [] })
  const music = await read({ energies: energiesOf(45, [0, 45, -20]) })
  expect(music.reads).toHaveLength(3)
  // The noise floor here is the music itself, so it is capped at -50 dB, which puts the sound
  // level at -35 dB. The music passes that in all three pieces, and their touching sounds join
  // into one.
  expect(music.sounds).toEqual([[0, 45]])
})

test("a reading's words stay in its stretch, one after another", () => {
  // The first word is cut to start at 1 s. The last begins after the stretch has ended and is
  // dropped.
  const words = clampWords([word(0.8, 1.2), word(1.2, 1.3), word(2.5, 2.7)], us(1), us(2))
  expect(secondsOf(words)).toEqual([
    [1, 1.2],
    [1.2, 1.3],
  ])
})

// After the tokens come their starts and durations in seconds, then the length of the sound and a
// shift, also in seconds. Expected times are in microseconds: "world." would last 50 ms and is
// extended to 80 ms, from 2.5 s after the shift of 2 s.
test.each<[string, string[], number[], number[], number, number, [string, number, number][]]>([
  [
    "join to words and last at least 80 ms",
    [" He", "llo", " wor", "ld", "."],
    [0, 0.1, 0.5, 0.52, 0.54],
    [0.04, 0.04, 0.02, 0.02, 0.01],
    1,
    2,
    [
      ["Hello", 2_000_000, 2_140_000],
      ["world.", 2_500_000, 2_580_000],
    ],
  ],
  [
    "make room for each other",
    [" a", " b", " c"],
    [0, 0.05, 0.05],
    [],
    1,
    0,
    [
      ["a", 0, 50_000],
      ["b", 50_000, 130_000],
      ["c", 130_000, 210_000],
    ],
  ],
  ["end with the sound", [" a", " b"], [0.95, 0.96], [0.1, 0.1], 0.96, 0, [["a", 950_000, 960_000]]],
  ["need letters", [" ", "a", " "], [0, 0.2, 0.4], [0.1, 0.1, 0.1], 1, 0, [["a", 200_000, 300_000]]],
])("tokens %s", (_name, tokens, timestamps, durations, seconds, shift, expected) => {
  const words = wordsFromTokens(tokens, timestamps, durations, us(seconds), us(shift))
  expect(words.map(({ text, startUs, endUs }) => [text, startUs, endUs])).toEqual(expected)
})
