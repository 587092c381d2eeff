import { type TimedWord, toUs } from "../../model-process/words/timed-words"
import type { ScriptWord } from "./script-text"

/** Gives written words the times of what was said for them. */
export function writtenTiming(words: readonly ScriptWord[], aligned: readonly TimedWord[]): TimedWord[] {
  let at = 0
  return words.map(({ text, spoken }) => {
    const first = aligned[at]
    at += spoken.length
    const last = aligned[at - 1]
    return { text, startUs: first?.startUs ?? 0, endUs: (last ?? first)?.endUs ?? 0 }
  })
}

/** Shares out the time by the length of the words. */
export function estimatedTiming(words: readonly { text: string }[], seconds: number): TimedWord[] {
  const weight = ({ text }: { text: string }) => text.length + 1
  const total = words.reduce((sum, word) => sum + weight(word), 0) || 1
  let before = 0
  const timeOf = (share: number) => toUs((share / total) * seconds)
  return words.map((word) => {
    const startUs = timeOf(before)
    before += weight(word)
    return { text: word.text, startUs, endUs: timeOf(before) }
  })
}
