import type { Region, TimedWord } from "../timed-words"
import type { NormalizedWord } from "./spoken-form"

export interface AlignedWord extends TimedWord {
  /** As it is spoken; empty for a word that can't be heard and was placed between others. */
  normalized: string
  /** How sure its letters are, as a mean log-probability; 0 for a placed word. */
  score: number
}

const MIN_PLACED_US = 40_000
/** At most this much of a word is taken for those beside it. */
const MOST_BORROWED = 0.25

/** Exact halves go to the even neighbour. */
export function roundHalfEven(value: number): number {
  const floor = Math.floor(value)
  return value - floor === 0.5 ? floor + (floor % 2 === 0 ? 0 : 1) : Math.round(value)
}

/** Gives the words that can't be heard the time between those that were, and a little of theirs where there is none. */
export function placeUnalignedWords(
  words: readonly NormalizedWord[],
  aligned: readonly AlignedWord[],
  { startUs, endUs }: Region,
): AlignedWord[] {
  const heard = aligned.map((word) => ({ ...word }))
  const isSame = words.filter(({ normalized }) => normalized).every(({ text }, i) => heard[i]?.text === text)
  if (!isSame || words.filter(({ normalized }) => normalized).length !== heard.length) {
    throw new Error("Aligned words diverged from the transcript.")
  }
  const placed: AlignedWord[] = []
  let next = 0
  for (let i = 0; i < words.length; i++) {
    if (words[i]!.normalized) {
      placed.push(heard[next++]!)
      continue
    }
    let end = i
    while (end < words.length && !words[end]!.normalized) end++
    const run = words.slice(i, end)
    placed.push(...spread(run, heard[next - 1], heard[next], { startUs, endUs }))
    i = end - 1
  }
  validateAlignedWords(placed)
  return placed
}

function spread(
  run: readonly NormalizedWord[],
  before: AlignedWord | undefined,
  after: AlignedWord | undefined,
  stretch: Region,
): AlignedWord[] {
  const count = run.length
  const gap = () => (after?.startUs ?? stretch.endUs) - (before?.endUs ?? stretch.startUs)
  const missing = () => MIN_PLACED_US * count - gap()
  const spare = (word: AlignedWord | undefined) =>
    word && missing() > 0 ? Math.min(Math.trunc((word.endUs - word.startUs) * MOST_BORROWED), missing()) : 0
  const borrowed = spare(before)
  if (before) before.endUs -= borrowed
  const lent = spare(after)
  if (after) after.startUs += lent
  const free = gap()
  if (free < count) {
    throw new Error(`No audio interval is free for the unalignable word ${JSON.stringify(run[0]!.text)}.`)
  }
  const startUs = before?.endUs ?? stretch.startUs
  return run.map(({ text }, i) => ({
    text,
    normalized: "",
    startUs: startUs + roundHalfEven((free * i) / count),
    endUs: startUs + roundHalfEven((free * (i + 1)) / count),
    score: 0,
  }))
}

export function validateAlignedWords(words: readonly TimedWord[]): void {
  for (const [i, { text, startUs, endUs }] of words.entries()) {
    if (endUs <= startUs) throw new Error(`Non-positive word duration: ${JSON.stringify(text)}`)
    if (i > 0 && startUs < words[i - 1]!.endUs) throw new Error(`Overlapping word timing: ${JSON.stringify(text)}`)
  }
}
