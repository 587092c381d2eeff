import { expect, test } from "vitest"
import { wordsOf } from "../../../shared/text/words"
import { clipForWhisper, detectionClip, spreadWords } from "./language-clips"
import { labelWords, speakerLabel, speakerSummary, splitAtTurns } from "./speakers"
import { captionSegments, type TimedWord } from "./timed-words"

const us = (seconds: number) => Math.round(seconds * 1e6)
const span = (start: number, end: number) => ({ startUs: us(start), endUs: us(end) })
const said = (...texts: string[]): TimedWord[] => texts.map((text, i) => ({ text, ...span(i, i + 0.5) }))

test("lines end with sentences, after 30 words, and where another speaks", () => {
  const lines = (words: TimedWord[]) => captionSegments(words).map(({ text }) => text)
  expect(lines(said("Hi.", "How", "are", "you?", "Fine"))).toEqual(["Hi.", "How are you?", "Fine"])
  expect(captionSegments(said(..."a".repeat(65))).map(({ words }) => words.length)).toEqual([30, 30, 5])
  const [a, b, c] = said("yes", "yes", "no")
  const spoken = [
    { ...a!, speaker: "A" },
    { ...b!, speaker: "A" },
    { ...c!, speaker: "B" },
  ]
  expect(captionSegments(spoken).map(({ speaker, text }) => [speaker, text])).toEqual([
    ["A", "yes yes"],
    ["B", "no"],
  ])
  expect(captionSegments(said("Hi."))).toEqual([{ text: "Hi.", words: [{ text: "Hi.", start: 0, end: 0.5 }] }])
})

test("speakers are named in the order in which they are heard", () => {
  const turns = [
    { ...span(0, 1), speaker: 1 },
    { ...span(1, 2), speaker: 0 },
  ]
  const words = labelWords(said("a", "b", "c"), turns)
  expect(words.map(({ speaker }) => speaker)).toEqual(["A", "B", "B"])
  expect(labelWords(said("a"), [])[0]!.speaker).toBe("A")
  expect([25, 26].map(speakerLabel)).toEqual(["Z", "S27"])
  const many = Array.from({ length: 200 }, () => ({ text: "a", start: 0, end: 0.0149, speaker: "A" }))
  expect(speakerSummary([{ text: "", words: many }])).toEqual([{ id: "A", seconds: 2.98, words: 200 }])
  const starts = [3, 3.1, 5.8].map((start) => ({ ...span(start, start + 1), speaker: 0 }))
  expect(splitAtTurns([span(1, 6)], starts)).toEqual([span(1, 3), span(3, 6)])
})

test("the models for all languages hear speech with silence behind it, and the longest of it to tell the language", () => {
  const audio = { sampleRate: 100, samples: new Float32Array(6000).fill(1) }
  const lengths = [4, 15, 29.5].map((seconds) => clipForWhisper(audio, span(0, seconds)).length / 100)
  expect(lengths).toEqual([16, 29, 29.5])
  expect(clipForWhisper(audio, span(59, 70)).filter((sample) => sample === 1)).toHaveLength(100)
  const speech = [span(0, 2), span(2, 17), span(20, 35), span(40, 50)]
  expect(detectionClip(audio, speech)).toHaveLength(2800)
})

test("words without times share that of their stretch", () => {
  const words = spreadWords(["I", "remember", "it"], span(1, 4))
  expect([words[0]!.startUs, words[2]!.endUs]).toEqual([us(1), us(4)])
  expect(words[1]!.startUs).toBe(words[0]!.endUs)
  const [short, long] = words.map(({ startUs, endUs }) => endUs - startUs)
  expect(long).toBeGreaterThan(2 * short!)
  const sentence = "今日は天気がいいですね。"
  const cut = wordsOf(sentence, "ja")
  expect(cut.length).toBeGreaterThan(4)
  expect(cut.join("")).toBe(sentence)
})
