import { withoutEdges } from "../../../shared/text/words"
import { guessPhonemes } from "./guess-phonemes"
import type { Lexicon } from "./lexicon"
import { numberWords } from "./number-words"
import { plainApostrophes, spokenForm } from "./spoken-form"

/** From a word as it is written to what is read in its place. */
export type Respellings = Record<string, string>

export interface Pronounced {
  /** The user's own come first. */
  pronounce: Respellings
  /** For the lexicon, from a word in lower case to its phonemes. */
  entries: Record<string, string>
  /** The written words whose sound was guessed. */
  approximated: string[]
}

/** Money keeps its sign and a share its percent. */
export const stripped = (word: string) => withoutEdges(word, /[\p{L}\p{N}$€£]/u, /[\p{L}\p{N}%]/u)

/**
 * Makes every word of a text speakable for a voice that reads by a lexicon. `ownNumbers` stands for a voice with rules of
 * its own for numbers, in another language than these.
 */
export function lexiconPronounce(
  text: string,
  lexicon: Lexicon,
  respellings: Respellings = {},
  { ownNumbers = false } = {},
): Pronounced {
  const pronounce = new Map<string, string>()
  const entries = new Map<string, string>()
  const approximated = new Set<string>()

  /** What is read for a word; nothing where it is read as it is. */
  function say(word: string, written: string): string[] | undefined {
    const form = spokenForm(word, lexicon)
    if (!form) return undefined
    for (const [guessed, phonemes] of Object.entries(form.entries ?? {})) entries.set(guessed, phonemes)
    for (const said of form.say) {
      const isKnown = lexicon.has(said) || entries.has(said)
      const phonemes = isKnown ? "" : guessPhonemes(said, lexicon)
      if (phonemes) entries.set(said, phonemes)
    }
    if (form.approximate) approximated.add(written)
    return form.say
  }

  for (const [written, respelling] of Object.entries(respellings)) {
    const parts = respelling.split(/\s+/).filter(Boolean)
    pronounce.set(written, parts.flatMap((part) => say(stripped(part), written) ?? part).join(" "))
  }
  const taken = new Set(Object.keys(respellings).map((written) => written.toLowerCase()))
  for (const word of text.split(/\s+/).map(stripped)) {
    const lower = word.toLowerCase()
    if (!word || taken.has(lower) || (ownNumbers && numberWords(word))) continue
    const said = say(word, word)
    if (!said) continue
    if (said.join(" ") !== plainApostrophes(lower)) pronounce.set(word, said.join(" "))
    taken.add(lower)
  }
  return {
    pronounce: Object.fromEntries(pronounce),
    entries: Object.fromEntries(entries),
    approximated: [...approximated],
  }
}
