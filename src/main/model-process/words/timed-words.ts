import { joinWords } from "../../../shared/text/words"

// What was said and when. Times are whole microseconds from the start of the sound, and seconds once they leave here.

/** A stretch of the sound; its end is the first moment after it. */
export interface Region {
  startUs: number
  endUs: number
}

export interface TimedWord extends Region {
  /** As it is written, with its punctuation. */
  text: string
  speaker?: string
}

export interface SpokenWord {
  text: string
  start: number
  end: number
  speaker?: string
}

/** A line of a transcript. */
export interface Segment {
  text: string
  /** Who says its first word. */
  speaker?: string
  words: SpokenWord[]
}

const LONGEST_SEGMENT = 30
const ENDS_SENTENCE = /[.!?。！？؟।]$/

export const toUs = (seconds: number) => Math.round(seconds * 1_000_000)
export const toSeconds = (us: number) => us / 1_000_000

/** A line for each sentence, and a new one where another speaks. */
export function captionSegments(words: readonly TimedWord[]): Segment[] {
  const segments: Segment[] = []
  let line: SpokenWord[] = []
  for (const [i, { text, startUs, endUs, speaker }] of words.entries()) {
    line.push({ text, start: toSeconds(startUs), end: toSeconds(endUs), ...(speaker && { speaker }) })
    const next = words[i + 1]
    if (next && !ENDS_SENTENCE.test(text) && line.length < LONGEST_SEGMENT && next.speaker === speaker) continue
    const first = line[0]!.speaker
    segments.push({ text: joinWords(line), ...(first && { speaker: first }), words: line })
    line = []
  }
  return segments
}
