/*
 * Finds start and end times for the words of a text in a recording, by one of two routes. With
 * rough times given, planned segments are aligned one after another, and neighbours that claim the
 * same sound are aligned again together. Without them, a walk from the start of the audio aligns
 * as much text as fits, cuts at a pause and goes on from there. Both routes share one closure that
 * cuts samples, runs the model and aligns. Edges are widened before the final checks, so these
 * cover the times that are returned.
 */
import { type Audio, SAMPLE_RATE } from "../../wav"
import { sampleAt } from "../recognize/energies"
import { unionRegions } from "../recognize/regions"
import { type Region, type TimedWord, toUs } from "../timed-words"
import { alignEmissions, mean } from "./align-emissions"
import { emissionsFor, type ModelRunner } from "./emissions"
import type { AlignedWord } from "./place-words"
import { cutSegment, MAX_SEGMENT_US, planSegments, SEAM_CONTEXT_US } from "./plan-segments"
import { anchorWords, jointSeamRange, replaceSeam } from "./seams"

// Finds when each word of a text is said in a recording.

const MOST_ANCHORS = 8

/** Letters are heard on short peaks: a word's sound begins this much before its first and ends this much after its last. */
const LEAD_US = 40_000
const TAIL_US = 100_000

export interface AlignResult {
  words: (TimedWord & { score: number; placed: boolean })[]
  /** Of the words that were heard. */
  meanScore: number
  placedCount: number
}

/**
 * Without `speech` no spoken regions are passed on, even when there are hints.
 */
export interface AlignOptions {
  /** The words as a recognizer timed them, one for each. */
  hints?: readonly TimedWord[]
  /** Detected speech. */
  speech?: readonly Region[]
}

export async function align(
  audio: Audio,
  words: readonly string[],
  labels: readonly string[],
  run: ModelRunner,
  { hints, speech }: AlignOptions = {},
): Promise<AlignResult> {
  const { samples, sampleRate } = audio
  if (sampleRate !== SAMPLE_RATE) {
    throw new Error(`Alignment audio must be sampled at ${SAMPLE_RATE} Hz (got ${sampleRate} Hz).`)
  }
  const durationUs = toUs(samples.length / sampleRate)
  if (durationUs <= 0) throw new Error("Alignment audio is empty.")
  // What was recognized was spoken, whatever the detector says.
  const spoken = speech && unionRegions([...speech, ...(hints ?? [])])

  const alignSpan: AlignSpan = async (startUs, endUs, texts, goesOn) => {
    // Callers add context without looking at the recording's ends, so a start may be negative
    // here. The clamped span also goes to the aligner, so that times match the samples cut.
    const span = { startUs: Math.max(0, startUs), endUs: Math.min(durationUs, endUs) }
    if (span.endUs <= span.startUs) throw new Error("Alignment segment lies outside the audio duration.")
    // Planned segments can just reach this: 174 s for several words, with 2 s of reach and 1 s of
    // context on both sides, make 180 s.
    if (span.endUs - span.startUs > MAX_SEGMENT_US) {
      throw new Error("Alignment segment exceeds the three-minute limit.")
    }
    const part = samples.subarray(sampleAt(span.startUs, sampleRate), sampleAt(span.endUs, sampleRate))
    if (part.length === 0) throw new Error("Alignment segment has no samples.")
    const emissions = await emissionsFor(run, part)
    return alignEmissions({ emissions, labels, words: texts, span, speech: spoken, goesOn })
  }
  // Presence decides, not length: an empty `hints` array also takes the timed route.
  const aligned = hints
    ? await alignTimed(words, hints, durationUs, alignSpan)
    : await alignOn(words, durationUs, alignSpan)
  return resultOf(words, widenToSound(aligned, durationUs), durationUs)
}

type AlignSpan = (startUs: number, endUs: number, texts: readonly string[], goesOn?: boolean) => Promise<AlignedWord[]>

/** Words whose rough times are known. */
async function alignTimed(
  words: readonly string[],
  hints: readonly TimedWord[],
  durationUs: number,
  alignSpan: AlignSpan,
): Promise<AlignedWord[]> {
  const segments: AlignedWord[][] = []
  for (const { startUs, endUs, wordStart, wordEnd } of planSegments(hints, durationUs)) {
    const texts = words.slice(wordStart, wordEnd)
    segments.push(await alignSpan(startUs - SEAM_CONTEXT_US, endUs + SEAM_CONTEXT_US, texts))
  }
  for (let i = 1; i < segments.length; i++) {
    const [left, right] = [segments[i - 1]!, segments[i]!]
    // Words that only touch are no overlap. An empty segment has no words to anchor.
    if (left.length === 0 || right.length === 0 || right[0]!.startUs >= left.at(-1)!.endUs) continue
    // Capped by length, as the seam functions throw on more anchors than words: 3 words on the
    // left and 20 on the right give 3 and 8.
    const anchors = { left: Math.min(MOST_ANCHORS, left.length), right: Math.min(MOST_ANCHORS, right.length) }
    const { startUs, endUs } = jointSeamRange(left, right, anchors, durationUs, SEAM_CONTEXT_US)
    const texts = anchorWords(left, right, anchors).map(({ text }) => text)
    ;[segments[i - 1], segments[i]] = replaceSeam(left, right, await alignSpan(startUs, endUs, texts), anchors)
  }
  return segments.flat()
}

/** A text without times: each segment hears as much of it as is said there, and the next one goes on in a pause. */
async function alignOn(words: readonly string[], durationUs: number, alignSpan: AlignSpan): Promise<AlignedWord[]> {
  const aligned: AlignedWord[] = []
  let startUs = 0
  while (aligned.length < words.length) {
    const span = { startUs, endUs: Math.min(durationUs, startUs + MAX_SEGMENT_US) }
    const goesOn = span.endUs < durationUs
    const heard = await alignSpan(span.startUs, span.endUs, words.slice(aligned.length), goesOn)
    // In a span of 0 to 180 s whose longest late pause is 100 to 110 s, the words before it are
    // kept and the next segment starts at 108 s. Words after the cut are heard again there. A cut
    // lies at least 88 s into a full segment, so the loop advances even when no word is kept.
    const { kept, nextUs } = goesOn ? cutSegment(heard, span) : { kept: heard.length, nextUs: durationUs }
    aligned.push(...heard.slice(0, kept))
    startUs = nextUs
  }
  return aligned
}

function resultOf(words: readonly string[], aligned: readonly AlignedWord[], durationUs: number): AlignResult {
  for (const [i, word] of aligned.entries()) {
    if (word.startUs < 0 || word.endUs > durationUs || word.endUs <= word.startUs) {
      throw new Error(`Invalid aligned word range: ${JSON.stringify(word)}`)
    }
    if (i > 0 && word.startUs < aligned[i - 1]!.endUs) {
      throw new Error(`Aligned words overlap: ${JSON.stringify(word)}`)
    }
  }
  if (words.length !== aligned.length || words.some((text, i) => text !== aligned[i]!.text)) {
    throw new Error("Alignment changed the transcript words.")
  }
  // An empty `normalized` marks a placed word. Its score of 0 would lift a mean of
  // log-probabilities, so it is left out.
  const heard = aligned.filter(({ normalized }) => normalized)
  return {
    words: aligned.map(({ normalized, ...word }) => ({ ...word, placed: !normalized })),
    meanScore: heard.length > 0 ? mean(heard.map(({ score }) => score)) : 0,
    placedCount: aligned.length - heard.length,
  }
}

/** Moves each word's edges out to where its sound begins and ends. Two words share a short pause between them. */
export function widenToSound<T extends Region>(words: readonly T[], durationUs: number): T[] {
  // A gap of 70 ms is split into 50 ms of tail and 20 ms of lead; one of 280 ms gives the full 100
  // and 40. Rounding down keeps the two from overlapping.
  const share = (gap: number, partUs: number) =>
    Math.max(0, Math.min(partUs, Math.floor((gap * partUs) / (LEAD_US + TAIL_US))))
  return words.map((word, i) => {
    // Neighbours are read from the unwidened input, so both sides of a gap measure the same
    // length.
    const [before, after] = [words[i - 1], words[i + 1]]
    const lead = before ? share(word.startUs - before.endUs, LEAD_US) : Math.min(LEAD_US, word.startUs)
    const tail = after ? share(after.startUs - word.endUs, TAIL_US) : Math.min(TAIL_US, durationUs - word.endUs)
    return { ...word, startUs: word.startUs - lead, endUs: word.endUs + tail }
  })
}
