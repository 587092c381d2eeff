import type { Region } from "../timed-words"
import { viterbiCharacterFrames } from "./character-frames"
import { type Emissions, penalizeSilence } from "./emissions"
import { type AlignedWord, placeUnalignedWords, roundHalfEven, validateAlignedWords } from "./place-words"
import { type NormalizedWord, normalizeWord } from "./spoken-form"

const BLANK = "-"
const SEPARATOR = "|"

/** The model's labels by their ids, from its vocabulary. */
export function labelsFromVocab(vocab: Record<string, number>): string[] {
  const labels: string[] = []
  for (const [token, id] of Object.entries(vocab)) labels[id] = token === "<pad>" ? BLANK : token
  return Array.from(labels, (label, id) => label ?? `<${id}>`)
}

export interface Heard {
  emissions: Emissions
  labels: readonly string[]
  words: readonly string[]
  /** What the emissions cover of the recording. */
  span: Region
  /** Where somebody speaks, in order; letters elsewhere are unlikely. */
  speech?: readonly Region[]
  /** The text goes on after the span: only what is heard of it comes back. */
  goesOn?: boolean
}

/** Nobody speaks faster: 25 letters a second. */
const MOST_LETTERS = 0.5

/** When each word of a text is said in one stretch. */
export function alignEmissions({ emissions, labels, words, span, speech, goesOn }: Heard): AlignedWord[] {
  const { frames, labelCount, data } = emissions
  if (data.length !== frames * labelCount) throw new Error("Expected emissions shaped [frames, labels].")
  const length = span.endUs - span.startUs
  if (length <= 0) throw new Error("Alignment source range must have positive duration.")
  const normalized = goesOn ? firstOf(words.map(normalizeWord), frames * MOST_LETTERS) : words.map(normalizeWord)
  const audible = normalized.filter((word) => word.normalized)
  if (audible.length === 0) return words.length === 0 ? [] : placeUnalignedWords(normalized, [], span)

  const blank = labels.indexOf(BLANK)
  if (blank < 0) throw new Error("Alignment model labels do not contain the '-' blank token.")
  const text = audible.map((word) => word.normalized).join(SEPARATOR)
  const target = Array.from(text, (character) => labels.indexOf(character))
  if (target.includes(-1)) {
    const unknown = [...new Set(text)].filter((character) => !labels.includes(character)).sort()
    throw new Error(`Unsupported transcript characters: ${JSON.stringify(unknown)}`)
  }
  const likely = speech ? penalizeSilence(emissions, blank, span, speech) : emissions
  const heard = viterbiCharacterFrames(likely, target, blank, goesOn)

  const frameUs = length / frames
  let at = 0
  const aligned = firstOf(audible, heard.length).map((word): AlignedWord => {
    const letters = Array.from(word.normalized, (letter, i) => ({
      letter,
      label: target[at + i]!,
      frames: heard[at + i]!,
    })).filter(({ letter }) => letter !== SEPARATOR)
    at += word.normalized.length + SEPARATOR.length
    // The score is what the model heard, wherever speech was detected.
    const scores = letters.map((own) => mean(own.frames.map((frame) => data[frame * labelCount + own.label]!)))
    return {
      ...word,
      startUs: span.startUs + roundHalfEven(letters[0]!.frames[0]! * frameUs),
      endUs: span.startUs + roundHalfEven((letters.at(-1)!.frames.at(-1)! + 1) * frameUs),
      score: mean(scores),
    }
  })
  validateAlignedWords(aligned)
  const said = goesOn ? normalized.slice(0, normalized.indexOf(audible[aligned.length - 1]!) + 1) : normalized
  return placeUnalignedWords(said, aligned, span)
}

/** The first words of a text, with so many letters and separators in all. */
function firstOf(words: readonly NormalizedWord[], letters: number): readonly NormalizedWord[] {
  let length = -SEPARATOR.length
  const end = words.findIndex(({ normalized }) => {
    if (normalized) length += SEPARATOR.length + normalized.length
    return length > letters
  })
  return end < 0 ? words : words.slice(0, end)
}

export const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
