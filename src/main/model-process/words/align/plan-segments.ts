import { lengthOf, widenIntoPauses } from "../recognize/regions"
import type { Region, TimedWord } from "../timed-words"

// Long recordings are aligned in segments of some minutes. Their edges lie in pauses, and where nobody speaks for long
// there is no segment.

/** A segment and the words that it owns, by their indexes. */
export interface SegmentPlan extends Region {
  wordStart: number
  wordEnd: number
}

/** The most that is aligned at once. */
export const MAX_SEGMENT_US = 180_000_000
/** How far several segments reach into each other. */
export const SEAM_CONTEXT_US = 1_000_000
/** How much of a pause a segment takes in. */
const REACH_US = 2_000_000
const MAX_SPOKEN_US = MAX_SEGMENT_US - 2 * (REACH_US + SEAM_CONTEXT_US)
/** A longer pause always ends a segment. */
const LONG_PAUSE_US = 10_000_000

/** Segments around words whose rough times are known. */
export function planSegments(words: readonly TimedWord[], durationUs: number): SegmentPlan[] {
  const plans: SegmentPlan[] = []
  for (let wordStart = 0; wordStart < words.length; ) {
    const { startUs } = words[wordStart]!
    const tooLong = words.findIndex((word, i) => i > wordStart && word.endUs - startUs > MAX_SPOKEN_US)
    const fitting = words.slice(wordStart, tooLong < 0 ? undefined : tooLong)
    const pauses = pausesAfter(fitting, words[wordStart + fitting.length]?.startUs ?? Number.POSITIVE_INFINITY)
    const last =
      pauses.find((pause) => lengthOf(pause) > LONG_PAUSE_US) ?? latePause(pauses, startUs + MAX_SPOKEN_US / 2)
    const wordEnd = wordStart + last.wordsBefore
    plans.push({ startUs, endUs: last.startUs, wordStart, wordEnd })
    wordStart = wordEnd
  }
  return widenIntoPauses(plans, durationUs, REACH_US)
}

/**
 * Where a segment ends whose text goes on after it: how many of the words that were heard in it stay, and when the next
 * segment begins. The last ones may have been heard only in part.
 */
export function cutSegment(words: readonly Region[], { startUs, endUs }: Region): { kept: number; nextUs: number } {
  const before = { wordsBefore: 0, startUs, endUs: words[0]?.startUs ?? endUs }
  const pause = latePause([before, ...pausesAfter(words, endUs)], (startUs + endUs) / 2)
  return { kept: pause.wordsBefore, nextUs: Math.round(pause.endUs - Math.min(lengthOf(pause) / 2, REACH_US)) }
}

interface Pause extends Region {
  wordsBefore: number
}

const pausesAfter = (words: readonly Region[], endUs: number): Pause[] =>
  words.map((word, i) => ({ wordsBefore: i + 1, startUs: word.endUs, endUs: words[i + 1]?.startUs ?? endUs }))

/** The longest pause that ends in the second half of a segment. */
function latePause(pauses: readonly Pause[], halfUs: number): Pause {
  const late = pauses.filter(({ endUs }) => endUs >= halfUs)
  return late.reduce((best, pause) => (lengthOf(pause) > lengthOf(best) ? pause : best), pauses.at(-1)!)
}
