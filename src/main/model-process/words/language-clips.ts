import { joined } from "../../../shared/numbers"
import type { Audio } from "../wav"
import { sampleAt } from "./recognize/energies"
import { lengthOf } from "./recognize/regions"
import type { Region, TimedWord } from "./timed-words"

// What the models for every language hear of a recording, and how their text gets its times: they give none.

/** The longest stretch that they read to its end. */
export const SPEECH_MAX_US = 15_000_000
/** They hear 30 s at once. */
const CLIP_MAX_US = 29_000_000
const DETECTION_US = 28_000_000

/** Where a speaker pauses. */
const ENDS_IN_PAUSE = /[,;:.!?、。，！？؟।]$/

/**
 * A stretch with silence behind it. The decoder stops after six tokens for each second that it hears, and languages that
 * need more would break off in the middle of a sentence.
 */
export function clipForWhisper({ samples, sampleRate }: Audio, { startUs, endUs }: Region): Float32Array {
  const speech = samples.subarray(sampleAt(startUs, sampleRate), sampleAt(endUs, sampleRate))
  const longest = sampleAt(CLIP_MAX_US, sampleRate)
  const clip = new Float32Array(Math.max(speech.length, Math.min(4 * speech.length, longest)))
  clip.set(speech)
  return clip
}

/** The longest stretches, as much as is heard at once. */
export function detectionClip({ samples, sampleRate }: Audio, regions: readonly Region[]): Float32Array {
  let budget = DETECTION_US
  const pieces: Float32Array[] = []
  for (const region of regions.toSorted((a, b) => lengthOf(b) - lengthOf(a))) {
    const taken = Math.min(budget, lengthOf(region))
    if (taken <= 0) break
    budget -= taken
    const { startUs } = region
    pieces.push(samples.subarray(sampleAt(startUs, sampleRate), sampleAt(startUs + taken, sampleRate)))
  }
  return joined(pieces)
}

const graphemes = new Intl.Segmenter(undefined, { granularity: "grapheme" })

/** Gives each word a share of the stretch by its length. */
export function spreadWords(words: readonly string[], region: Region): TimedWord[] {
  const weights = words.map((word) => [...graphemes.segment(word)].length + 1 + (ENDS_IN_PAUSE.test(word) ? 2 : 0))
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  const at = (seen: number) => region.startUs + Math.round((seen / total) * lengthOf(region))
  let seen = 0
  return words.map((text, i) => {
    const startUs = at(seen)
    seen += weights[i]!
    return { text, startUs, endUs: at(seen) }
  })
}
