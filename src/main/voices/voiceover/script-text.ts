// What a voice is given to read, and what captions show of it.

import { withoutEdges, wordsOf } from "../../../shared/text/words"
import type { Engine } from "../engines/engine"
import { type Respellings, stripped } from "../lexicon/pronounce"

/** One request to an engine. */
export interface Chunk {
  text: string
  /** It begins a paragraph, and a silence comes before it. */
  pause: boolean
}

/** A word as it is written, and the words that are said for it. */
export interface ScriptWord {
  text: string
  spoken: string[]
}

/** Some engines perform them. They are never words. */
const EXPRESSIONS = /<(?:laugh|breath|sigh)>/gi

export function chunksFor(
  text: string,
  pronounce: Respellings,
  { expressions, maxChars }: Pick<Engine, "expressions" | "maxChars">,
): Chunk[] {
  const spoken = spokenText(text, pronounce)
  return paragraphs(expressions ? spoken : spoken.replace(EXPRESSIONS, " ")).flatMap((paragraph, i) =>
    splitLong(paragraph, maxChars).map((piece, j) => ({ text: piece, pause: i > 0 && j === 0 })),
  )
}

export function paragraphs(text: string): string[] {
  return text
    .split(/\r?\n[^\S\n]*\r?\n/)
    .map((paragraph) => paragraph.trim().replace(/\s+/g, " "))
    .filter(Boolean)
}

/** Where a text is best cut: behind a sentence, else behind a clause, else between words. */
const CUTS = [/[.!?…。！？]["')\]]*\s/g, /[,;:，；]\s/g, /\s/g]

export function splitLong(paragraph: string, max: number): string[] {
  const pieces: string[] = []
  let rest = paragraph
  while (rest.length > max) {
    const window = rest.slice(0, max + 1)
    const ends = CUTS.map((cut) => [...window.matchAll(cut)].at(-1)).map((last) => last && last.index + last[0].length)
    const end = ends.find((end) => end !== undefined && end > max / 3) ?? max
    pieces.push(rest.slice(0, end).trim())
    rest = rest.slice(end).trim()
  }
  return rest ? [...pieces, rest] : pieces
}

/** The text with each respelt word in its other form, whatever its case. No form is respelt again. */
export function spokenText(text: string, pronounce: Respellings): string {
  const forms = new Map(Object.entries(pronounce).map(([word, said]) => [word.toLowerCase(), said]))
  const words = [...forms.keys()]
    .filter(Boolean)
    .sort((a, b) => b.length - a.length)
    .map(escaped)
  if (words.length === 0) return text
  const whole = new RegExp(`(?<![\\p{L}\\p{N}])(?:${words.join("|")})(?![\\p{L}\\p{N}])`, "giu")
  return text.replace(whole, (word) => forms.get(word.toLowerCase()) ?? word)
}

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&")

export function scriptWords(text: string, pronounce: Respellings): ScriptWord[] {
  const forms = new Map(Object.entries(pronounce).map(([word, said]) => [word.toLowerCase(), said]))
  const words = wordsOf(text.replace(EXPRESSIONS, " "))
  return words.map((word) => {
    const lower = word.toLowerCase()
    const said = forms.get(withoutEdges(lower, /[\p{L}\p{N}]/u)) ?? forms.get(stripped(lower)) ?? word
    return { text: word, spoken: wordsOf(said) }
  })
}

/** Whether there is anything to read in a text. */
export const hasWords = (text: string) => /[\p{L}\p{N}]/u.test(text.replace(EXPRESSIONS, " "))
