import type { Lexicon } from "./lexicon"
import { plainApostrophes } from "./spoken-form"

// A voice that reads by a lexicon finds a word only between blanks and the plainest marks. Of “this”, (this) and
// this—or this it would say nothing, and a text in which it finds no word at all ends its process.

const SAID: Record<string, string> = { "%": " percent ", "&": " and ", "+": " plus ", "=": " equals ", "@": " at " }

export function engineText(text: string): string {
  return plainApostrophes(text)
    .replace(/[%&+=@]/g, (sign) => SAID[sign]!)
    .replace(/\s*(?:[—–]|(?<=\s)-+(?=\s))\s*/g, ", ")
    .replace(/(?<![\p{L}\p{N}])['-]+|['-]+(?![\p{L}\p{N}])/gu, " ")
    .replace(/[^\p{L}\p{M}\p{N}\s'.,!?;:…。，！？；：、-]/gu, " ")
    .replace(/\s+/g, " ")
    .replace(/ (?=[.,!?;:])/g, "")
    .trim()
}

/** Whether there is anything in a text that a voice with this lexicon can say. */
export function hasSound(text: string, lexicon: Lexicon, entries: Record<string, string> = {}): boolean {
  const words = text.toLowerCase().split(/[^\p{L}\p{M}\p{N}']+/u)
  const isKnown = (word: string) => lexicon.has(word) || Object.hasOwn(entries, word)
  // Chinese is written without blanks.
  return words.some((word) => isKnown(word) || [...word].some((sign) => /\p{Script=Han}/u.test(sign) && isKnown(sign)))
}
