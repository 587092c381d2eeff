import { describe, expect, test } from "vitest"
import { wordsOf } from "../../../shared/words"
import { cleanInChunks } from "../sounds/clean-raw-file"
import { listenRanges } from "../sounds/listen-ranges"
import { summary, timeline } from "../sounds/sound-tags"
import { readPcm16Wav } from "../wav"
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

test("sounds join to stretches, and what is unsure counts for none", () => {
  const window = (start: number, ...tags: [string, number][]) => {
    return { start, end: start + 2, tags: tags.map(([name, prob]) => ({ name, prob })) }
  }
  const spans = timeline([
    window(0, ["Speech", 0.8], ["Music", 0.4]),
    window(2, ["Speech", 0.6]),
    window(4, ["Applause", 0.9]),
    window(6, ["Dog", 0.05]),
  ])
  expect(spans).toEqual([
    { start: 0, end: 4, sound: "Speech", confidence: 0.7, also: ["Music"] },
    { start: 4, end: 6, sound: "Applause", confidence: 0.9, also: [] },
    { start: 6, end: 8, sound: "unclear", confidence: 0.05, also: [] },
  ])
  expect(summary(spans)).toEqual([
    { sound: "Speech", seconds: 4 },
    { sound: "Applause", seconds: 2 },
  ])
  expect(listenRanges(64_800, 16_000)).toEqual([
    [0, 32_000],
    [32_000, 64_800],
  ])
  expect(listenRanges(800, 16_000)).toEqual([[0, 800]])
})

describe("a recording that is cleaned in windows", () => {
  const RATE = 100
  const clean = async (total: number, model: (samples: Float32Array) => Float32Array) => {
    const source = Float32Array.from({ length: total }, (_, i) => Math.sin(i))
    const out: number[] = []
    const read = async (start: number, length: number) => source.slice(start, start + length)
    await cleanInChunks(read, total, RATE, model, async (samples) => void out.push(...samples))
    return { out, worst: Math.max(0, ...out.map((sample, i) => Math.abs(sample - source[i]!))) }
  }

  test.each([0, 50, 3000, 3001, 9117])("keeps all %i samples", async (total) => {
    const { out, worst } = await clean(total, (samples) => samples)
    expect(out).toHaveLength(total)
    expect(worst).toBeLessThan(1e-6)
    expect((await clean(total, (samples) => samples.subarray(0, -480))).out).toHaveLength(total)
  })

  test("hides the cold start of the model", async () => {
    const { out } = await clean(6000, (samples) => samples.map((sample, i) => (i < RATE / 2 ? 0 : sample)))
    expect(Math.abs(out[3002]! - Math.sin(3002))).toBeLessThan(0.05)
    expect(out[3099]).toBeCloseTo(Math.sin(3099), 5)
  })
})

describe("a WAV file", () => {
  const wav = ({ channels = 1, rate = 16_000, size = 8 } = {}) => {
    const file = Buffer.alloc(52)
    file.write("RIFF", 0)
    file.write("WAVEfmt ", 8)
    file.writeUInt32LE(16, 16)
    file.writeUInt16LE(1, 20)
    file.writeUInt16LE(channels, 22)
    file.writeUInt32LE(rate, 24)
    file.writeUInt16LE(16, 34)
    file.write("data", 36)
    file.writeUInt32LE(size, 40)
    file.writeInt16LE(16_384, 44)
    file.writeInt16LE(-32_768, 46)
    return file
  }

  test.each([8, 0xffffffff])("of %i bytes is read to its end", (size) => {
    expect([...readPcm16Wav(wav({ size })).samples]).toEqual([0.5, -1, 0, 0])
  })

  test.each([
    [wav({ rate: 44_100 }), "Audio must be sampled at 16000 Hz (got 44100 Hz)."],
    [wav({ channels: 2 }), "Audio must be mono 16-bit PCM (got 2 channels and 16 bits)."],
    [wav().subarray(0, 30), "WAV chunk extends past the end of the file."],
    [Buffer.from("OggS"), "Audio is not a RIFF WAV file."],
  ])("that is none of ours is refused", (file, message) => {
    expect(() => readPcm16Wav(file)).toThrow(message)
  })
})
