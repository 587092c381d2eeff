import { isRecord } from "../../../shared/is-record"

// The names and terms of a recording, each with what a recognizer may write for it. Neither model can be told words
// before it listens, so they are put right afterwards.

/** What may be heard, by the term as it should be written. The first of two alike wins. */
export type Glossary = Record<string, string[]>

const MOST_TERMS = 200
const MOST_SOUNDS = 20
const LONGEST_TEXT = 80

/** What two texts are compared by: letters and digits alone. "GNU/Linux" is "gnulinux". */
export function glossaryKey(text: string): string {
  return text
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replace(/[^\p{L}\p{Nd}]/gu, "")
}

/** Takes what can be used of what a person or an agent wrote. */
export function cleanGlossary(raw: unknown): Glossary {
  if (!isRecord(raw) || Array.isArray(raw)) return {}
  const terms = new Map<string, string[]>()
  for (const [written, sounds] of Object.entries(raw)) {
    const term = usable(written)
    if (!term) continue
    const texts = Array.isArray(sounds) ? sounds.map((sound) => usable(sound)) : []
    const others = texts.filter((text) => text !== undefined && glossaryKey(text) !== glossaryKey(term)) as string[]
    terms.set(term, [...new Set(others)].slice(0, MOST_SOUNDS))
    if (terms.size === MOST_TERMS) break
  }
  return fromTerms(terms)
}

function usable(value: unknown): string | undefined {
  const text = typeof value === "string" ? value.trim() : ""
  return text && text.length <= LONGEST_TEXT && glossaryKey(text) ? text : undefined
}

/** A term in several of them keeps all that it may sound like. */
export function mergeGlossaries(...glossaries: readonly Glossary[]): Glossary {
  const terms = new Map<string, string[]>()
  for (const [term, sounds] of glossaries.flatMap((glossary) => Object.entries(glossary))) {
    terms.set(term, [...new Set([...(terms.get(term) ?? []), ...sounds])])
  }
  return fromTerms(terms)
}

export function withoutTerms(glossary: Glossary, terms: readonly string[]): Glossary {
  const gone = new Set(terms.map(glossaryKey))
  return fromTerms(Object.entries(glossary).filter(([term]) => !gone.has(glossaryKey(term))))
}

/** A voice says a word as its respelling tells, and that is what is heard later. */
export function pronounceGlossary(pronounce: Record<string, string>): Glossary {
  const readable = Object.entries(pronounce).filter(([, respelling]) =>
    /^\p{L}+$/u.test(respelling.replace(/[-'’\s]/g, "")),
  )
  return cleanGlossary(fromTerms(readable.map(([word, respelling]) => [word, [respelling.replaceAll("-", " ")]])))
}

/** People name terms as they like, also `__proto__`. */
function fromTerms(terms: Iterable<[string, string[]]>): Glossary {
  return Object.fromEntries(terms)
}
