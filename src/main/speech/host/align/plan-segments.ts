import { clamp } from "../../../../shared/numbers"
import type { Region, TimedWord } from "../../timed-words"
import { quietestCutNear, windowEnergies } from "../recognize/energies"
import type { Audio } from "../wav"

// Long recordings are aligned in segments of some minutes, cut where nobody speaks.

/** A segment and the words that it owns, by their indexes. */
export interface SegmentPlan extends Region {
  wordStart: number
  wordEnd: number
}

/** The most that is aligned at once. */
export const MAX_SEGMENT_US = 180_000_000
/** How far several segments reach into each other. */
export const SEAM_CONTEXT_US = 1_000_000
const MAX_PLANNED_US = MAX_SEGMENT_US - 2 * SEAM_CONTEXT_US
const SILENCE_SEARCH_US = 10_000_000

/** `hints` are rough times of the words; without them, words count as evenly spread. */
export function planSegments(
  durationUs: number,
  words: readonly string[],
  hints: readonly TimedWord[] = [],
  audio?: Audio,
): SegmentPlan[] {
  if (durationUs <= MAX_SEGMENT_US) return [{ startUs: 0, endUs: durationUs, wordStart: 0, wordEnd: words.length }]
  if (areUsable(hints, words)) return planSegmentsByHints(durationUs, hints)
  const count = Math.ceil(durationUs / (MAX_PLANNED_US - 2 * SILENCE_SEARCH_US))
  const energies = audio && windowEnergies(audio.samples, audio.sampleRate)
  const plans: SegmentPlan[] = []
  let [startUs, wordStart] = [0, 0]
  for (let i = 1; i <= count; i++) {
    const nominal = Math.round((durationUs * i) / count)
    const cut = energies ? quietestCutNear(energies, nominal, SILENCE_SEARCH_US, durationUs) : nominal
    const endUs = i === count ? durationUs : Math.max(startUs + 1, cut)
    let wordEnd = wordStart
    while (wordEnd < words.length && (i === count || ((wordEnd + 0.5) / words.length) * durationUs < endUs)) wordEnd++
    plans.push({ startUs, endUs, wordStart, wordEnd })
    ;[startUs, wordStart] = [endUs, wordEnd]
  }
  return plans
}

const areUsable = (hints: readonly TimedWord[], words: readonly string[]) =>
  hints.length > 0 &&
  hints.length === words.length &&
  hints.every(({ startUs, endUs }, i) => endUs > startUs && (i === 0 || startUs >= hints[i - 1]!.startUs))

/** Cuts in the largest pauses between the words. */
export function planSegmentsByHints(durationUs: number, hints: readonly TimedWord[]): SegmentPlan[] {
  const words = hints.map(({ startUs, endUs }) => ({
    startUs: clamp(startUs, 0, durationUs),
    endUs: clamp(endUs, 0, durationUs),
  }))
  const plans: SegmentPlan[] = []
  let [startUs, wordStart] = [0, 0]
  while (wordStart < words.length) {
    if (durationUs - startUs <= MAX_PLANNED_US) {
      plans.push({ startUs, endUs: durationUs, wordStart, wordEnd: words.length })
      return plans
    }
    const last = lastBeforePause(words, wordStart, startUs)
    const pauseStart = words[last]!.endUs
    const pauseEnd = Math.max(pauseStart, words[last + 1]?.startUs ?? durationUs)
    const middle = Math.round((pauseStart + pauseEnd) / 2)
    const endUs = Math.max(startUs + 1, Math.min(middle, startUs + MAX_PLANNED_US, durationUs))
    plans.push({ startUs, endUs, wordStart, wordEnd: last + 1 })
    ;[startUs, wordStart] = [endUs, last + 1]
  }
  const last = plans.at(-1)!
  if (last.endUs === durationUs) return plans
  if (durationUs - last.startUs <= MAX_PLANNED_US) last.endUs = durationUs
  else plans.push({ startUs: last.endUs, endUs: durationUs, wordStart, wordEnd: wordStart })
  return plans
}

/** The word before the largest pause that a segment can reach, in its second half if there is one. */
function lastBeforePause(words: readonly Region[], first: number, startUs: number): number {
  const candidates: { word: number; pause: number }[] = []
  for (let word = first; word < words.length - 1; word++) {
    if (words[word]!.endUs - startUs > MAX_PLANNED_US) break
    candidates.push({ word, pause: words[word + 1]!.startUs - words[word]!.endUs })
  }
  const late = candidates.filter(({ word }) => words[word]!.endUs - startUs >= MAX_PLANNED_US / 2)
  const best = (late.length > 0 ? late : candidates).reduce<{ word: number; pause: number } | undefined>(
    (best, candidate) => (best && best.pause >= candidate.pause ? best : candidate),
    undefined,
  )
  return best?.word ?? first
}
