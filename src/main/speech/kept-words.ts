import { deflateRawSync, inflateRawSync } from "node:zlib"
import { isRecord } from "../../shared/is-record"
import { joinWords } from "../../shared/text/words"
import { parseJsonStrict } from "../files/content/json"
import { type Correction, correctionsIn, likelyCorrections, placeCorrections } from "./corrections"
import type { TimedTranscript } from "./transcriber"

// The file in which a scene's words are kept and people correct them. It tells which sound they are of, and what was heard
// before anybody corrected it.

export interface KeptWords {
  transcript: TimedTranscript
  /** Nothing for words that somebody else has written. */
  madeFrom?: MadeFrom
}

interface MadeFrom {
  sound: string
  /** Each word as it was heard. */
  heard: string[]
  /** Those of words that the scene doesn't have now: a longer cut brings them back. */
  corrections: Correction[]
}

/** Fails with a sentence for a file that a person has yet to mend. */
export function readKept(text: string, path: string): KeptWords {
  const parsed = parseJsonStrict<unknown>(text, path, {})
  const { madeFrom, ...transcript } = isRecord(parsed) ? parsed : { segments: parsed }
  const segments = Array.isArray(transcript.segments) ? transcript.segments.filter(isRecord) : []
  return { transcript: { ...transcript, segments } as unknown as TimedTranscript, madeFrom: unpacked(madeFrom) }
}

/** Newly heard words as they are written, with all that was corrected in those that they replace. */
export function keptText(transcript: TimedTranscript, sound: string, last?: KeptWords): string {
  const heard = wordsIn(transcript).map(({ text }) => text)
  const { said, left } = placeCorrections(heard, last ? correctionsOf(last, heard) : [])
  const madeFrom: MadeFrom = { sound, heard, corrections: left }
  return JSON.stringify({ ...corrected(transcript, said), madeFrom: packed(madeFrom) }, null, 1)
}

/** When the last word ends. */
export const wordsEnd = (transcript: TimedTranscript): number =>
  wordsIn(transcript).reduce((last, { end }) => Math.max(last, Number(end) || 0), 0)

const wordsIn = ({ segments }: TimedTranscript) =>
  segments.flatMap(({ words }) => (Array.isArray(words) ? words.filter(isRecord) : []))

function correctionsOf({ transcript, madeFrom }: KeptWords, heard: readonly string[]): Correction[] {
  const words = wordsIn(transcript).map(({ text }) => String(text))
  if (!madeFrom) return likelyCorrections(heard, words)
  return [...correctionsIn(madeFrom.heard, words), ...madeFrom.corrections]
}

function corrected(transcript: TimedTranscript, said: ReadonlyMap<number, readonly string[]>): TimedTranscript {
  let place = 0
  const segments = transcript.segments.map((segment) => {
    const first = place
    const words = segment.words.flatMap((word) => {
      const texts = said.get(place++) ?? [word.text]
      const share = (word.end - word.start) / texts.length
      const at = (i: number) => (i === texts.length ? word.end : word.start + i * share)
      return texts.map((text, i) => ({ ...word, text, start: at(i), end: at(i + 1) }))
    })
    const isSame = segment.words.every((_, i) => !said.has(first + i))
    return isSame ? segment : { ...segment, text: joinWords(words), words }
  })
  return { ...transcript, segments: segments.filter(({ words, text }) => words.length > 0 || text !== "") }
}

/** Packed, so that whoever replaces a word throughout the file doesn't change what was heard. */
const packed = (madeFrom: MadeFrom) => deflateRawSync(JSON.stringify(madeFrom)).toString("base64")

function unpacked(text: unknown): MadeFrom | undefined {
  if (typeof text !== "string") return undefined
  try {
    const made = JSON.parse(inflateRawSync(Buffer.from(text, "base64"), { maxOutputLength: 64 << 20 }).toString())
    return Array.isArray(made.heard) && Array.isArray(made.corrections) ? made : undefined
  } catch {
    return undefined
  }
}
