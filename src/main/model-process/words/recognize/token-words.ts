import { type TimedWord, toUs } from "../timed-words"

/** A word is at least this long, where the next one leaves it the room. */
const MIN_WORD_US = 80_000

interface Token {
  text: string
  startUs?: number
  endUs: number
}

/**
 * Joins a recognizer's tokens to words. Their seconds count from the start of what it heard, which lies at `shiftUs` of
 * the recording and lasts `lengthUs`.
 */
export function wordsFromTokens(
  tokens: readonly string[],
  timestamps: readonly number[],
  durations: readonly number[],
  lengthUs: number,
  shiftUs = 0,
): TimedWord[] {
  const spoken: Token[] = []
  for (const [i, token] of tokens.entries()) {
    const start = timestamps[i] ?? 0
    const [startUs, endUs] = [toUs(start), toUs(start + (durations[i] ?? 0))]
    const word = spoken.at(-1)
    if (!word || token.startsWith(" ")) {
      const text = token.trimStart()
      spoken.push({ text, startUs: text ? startUs : undefined, endUs })
    } else {
      word.text += token
      word.startUs ??= startUs
      word.endUs = Math.max(word.endUs, endUs)
    }
  }
  return inOrder(
    spoken.filter(({ text }) => text.trim()),
    lengthUs,
  ).map((word) => ({ ...word, startUs: word.startUs + shiftUs, endUs: word.endUs + shiftUs }))
}

/** Recognizers give several words one time, or a word no length. */
function inOrder(spoken: readonly Token[], lengthUs: number): TimedWord[] {
  const words: TimedWord[] = []
  let floor = 0
  for (const [i, word] of spoken.entries()) {
    const next = spoken[i + 1]?.startUs
    const ceiling = Math.min(lengthUs, next !== undefined && next > floor ? next : lengthUs)
    const start = Math.max(floor, word.startUs ?? floor)
    const hasRoom = start < ceiling
    const startUs = hasRoom ? start : floor
    const endUs = hasRoom ? Math.min(ceiling, Math.max(word.endUs, start + MIN_WORD_US)) : Math.min(lengthUs, floor + 1)
    if (endUs > startUs) words.push({ text: word.text, startUs, endUs })
    floor = Math.max(floor, endUs)
  }
  return words
}
