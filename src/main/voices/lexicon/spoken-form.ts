import { guessPhonemes } from "./guess-phonemes"
import type { Lexicon } from "./lexicon"
import { cardinal, numberWords } from "./number-words"

/** How to say a word that a lexicon lacks. */
export interface SpokenForm {
  /** What to read in its place: the word itself in lower case where it only needs an entry. */
  say: string[]
  /** For the lexicon, from a word in lower case to its phonemes. */
  entries?: Record<string, string>
  /** It was guessed from the spelling. */
  approximate: boolean
}

/** People and editors write both; lexicons have one. */
export const plainApostrophes = (text: string) => text.replace(/[’ʼ‘]/g, "'")

/** What joins words, other than the point within a number. */
const JOINTS = /(?:[^\p{L}\p{M}\p{N}'.$€£%]|(?<!\d)\.|\.(?!\d))+/u

/** What is longer is no word that anybody says, and to guess at it takes ever longer. */
const LONGEST_WORD = 200

/** Nothing where the lexicon has the word, or where it is of a script that only the engine knows. */
export function spokenForm(written: string, lexicon: Lexicon): SpokenForm | undefined {
  const word = plainApostrophes(written)
  const lower = word.toLowerCase()
  if (lexicon.has(lower) || word.length > LONGEST_WORD) return undefined
  const number = numberWords(word)
  if (number) return { say: number, approximate: false }
  if (/[^\p{Script=Latin}\P{L}]/u.test(word)) return undefined

  const parts = word.split(JOINTS).filter(Boolean)
  if (parts.length > 1 || parts[0] !== word) {
    // The engine splits there itself.
    return parts.some((part) => spokenForm(part, lexicon)) ? inParts(parts, lexicon) : undefined
  }
  if (lower.endsWith("'s")) return possessive(word.slice(0, -2), lexicon)
  if (/\d/.test(word)) return inParts(word.match(/\d+(?:\.\d+)?|[^\d.]+/g) ?? [], lexicon)
  if (/^[A-Z]{2,6}s?$/.test(word)) {
    const letters = word.replace(/s$/, "").toLowerCase()
    return { say: [...letters, ...(word.endsWith("s") ? ["z"] : [])], approximate: false }
  }
  const letters = lower.normalize("NFD").replace(/\p{M}/gu, "")
  if (!/^[a-z][a-z']*$/.test(letters)) return undefined
  const phonemes = lower.endsWith("é")
    ? `${guessPhonemes(letters.slice(0, -1), lexicon)} A`
    : guessPhonemes(letters, lexicon)
  return { say: [lower], entries: { [lower]: phonemes }, approximate: true }
}

function inParts(parts: readonly string[], lexicon: Lexicon): SpokenForm {
  const forms = parts.map((part): SpokenForm => {
    if (/^\d+$/.test(part)) return { say: cardinal(part), approximate: false }
    return spokenForm(part, lexicon) ?? { say: [part.toLowerCase()], approximate: false }
  })
  return {
    say: forms.flatMap(({ say }) => say),
    entries: Object.assign({}, ...forms.map(({ entries }) => entries)),
    approximate: forms.some(({ approximate }) => approximate),
  }
}

function possessive(stem: string, lexicon: Lexicon): SpokenForm | undefined {
  const form = spokenForm(stem, lexicon)
  if (!form) return undefined
  const [word = "", ...more] = form.say
  const phonemes = form.entries?.[word]
  if (more.length > 0 || !phonemes) return { ...form, say: [...form.say, "z"] }
  return { ...form, say: [`${word}'s`], entries: { ...form.entries, [`${word}'s`]: `${phonemes} z` } }
}
