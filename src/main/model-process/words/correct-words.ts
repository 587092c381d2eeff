import { type Glossary, glossaryKey } from "../../../shared/text/glossary"
import { isCommonWord } from "./common-words"
import { type TimedWord, toSeconds } from "./timed-words"

/** What was heard, and the term that was written for it. */
export interface Correction {
  heard: string
  term: string
  /** Seconds. */
  start: number
  end: number
}

export interface WordCorrection {
  heard: string
  term: string
  /** Where the term stands among the corrected words, and how many of them it is. */
  first: number
  count: number
}

/** Terms with so many letters are also found a vowel away, or heard apart; shorter ones would catch other words. */
const LONG_TERM = 6
const APART = 2

interface Spelling {
  term: string
  /** The most heard words that it can come from. */
  span: number
}

interface Terms {
  spellings: Map<string, Spelling>
  /** Single long words, by their keys. */
  nearMisses: [key: string, term: string][]
  longest: number
}

/** Writes the glossary's terms where they were heard. */
export function correctWords(
  words: readonly TimedWord[],
  glossary: Glossary,
): { words: TimedWord[]; corrections: WordCorrection[] } {
  const terms = termsOf(glossary)
  const corrected: TimedWord[] = []
  const corrections: WordCorrection[] = []
  for (let i = 0; i < words.length; ) {
    const match = matchAt(words, i, terms)
    const run = words.slice(i, i + (match?.length ?? 1))
    i += run.length
    const heard = run.map(({ text }) => text).join(" ")
    const trailing = /[^\p{L}\p{Nd}]*$/u.exec(run.at(-1)!.text)![0]
    if (!match || heard === match.term || heard === match.term + trailing) {
      corrected.push(...run)
      continue
    }
    const written = writeTerm(match.term, trailing, run)
    corrections.push({ heard, term: match.term, first: corrected.length, count: written.length })
    corrected.push(...written)
  }
  return { words: corrected, corrections }
}

/** The times of corrections by those of the words, which may have been aligned since. */
export function timedCorrections(corrections: readonly WordCorrection[], words: readonly TimedWord[]): Correction[] {
  return corrections.map(({ heard, term, first, count }) => ({
    heard,
    term,
    start: toSeconds(words[first]!.startUs),
    end: toSeconds(words[first + count - 1]!.endUs),
  }))
}

function termsOf(glossary: Glossary): Terms {
  const spellings = new Map<string, Spelling>()
  const nearMisses: Terms["nearMisses"] = []
  const add = (text: string, spelling: Spelling) => {
    const key = glossaryKey(text)
    if (!spellings.has(key)) spellings.set(key, spelling)
  }
  for (const [term, sounds] of Object.entries(glossary)) {
    const key = glossaryKey(term)
    const count = wordsOf(term).length
    const isLong = key.length >= LONG_TERM
    add(term, { term, span: count + (isLong ? APART : 0) })
    for (const sound of sounds) add(sound, { term, span: wordsOf(sound).length })
    if (isLong && count === 1) nearMisses.push([key, term])
  }
  return { spellings, nearMisses, longest: Math.max(1, ...Array.from(spellings.values(), ({ span }) => span)) }
}

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean)

/** The term that the longest run of words from here stands for. */
function matchAt(
  words: readonly TimedWord[],
  at: number,
  { spellings, nearMisses, longest }: Terms,
): { term: string; length: number } | undefined {
  for (let length = Math.min(longest, words.length - at); length > 0; length--) {
    const run = words.slice(at, at + length)
    const key = glossaryKey(run.map(({ text }) => text).join(""))
    const spelling = spellings.get(key)
    if (spelling && length <= spelling.span) return { term: spelling.term, length }
    if (length > 1 || spelling) continue
    const near = nearMisses.find(([term]) => oneVowelOff(key, term))
    if (near && !isCommonWord(key)) return { term: near[1], length }
  }
  return undefined
}

/** Another consonant makes another word, and another length mostly another form of the same one. */
function oneVowelOff(heard: string, term: string): boolean {
  if (heard.length !== term.length) return false
  const others = Array.from(heard, (_, i) => i).filter((i) => heard[i] !== term[i])
  const [at = 0] = others
  return others.length === 1 && at > 0 && /^[aeiouy]{2}$/.test(heard[at]! + term[at]!)
}

/** The term's words share the time of what was heard, by their length. */
function writeTerm(term: string, trailing: string, run: readonly TimedWord[]): TimedWord[] {
  const { startUs, speaker } = run[0]!
  const { endUs } = run.at(-1)!
  const texts = wordsOf(term)
  const weights = texts.map((text) => Math.max(1, glossaryKey(text).length))
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  let seen = 0
  let from = startUs
  return texts.map((text, i) => {
    const start = from
    seen += weights[i]!
    const isLast = i === texts.length - 1
    from = isLast ? endUs : Math.max(start + 1, startUs + Math.round(((endUs - startUs) * seen) / total))
    const written = isLast && !text.endsWith(trailing) ? text + trailing : text
    return { text: written, startUs: start, endUs: from, ...(speaker && { speaker }) }
  })
}
