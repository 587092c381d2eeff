import { isRecord } from "../is-record"

// The names and terms of a recording, each with the spellings that a speech recogniser may produce for it instead.

/** From each term, as it is to be written, to what may be heard for it. */
export type Glossary = Record<string, string[]>

const GLOSSARY_LIMITS = { terms: 200, soundsLike: 20, length: 80 }

/** What spellings are compared by: letters and digits, whatever their case and accents. "GNU/Linux" is "gnulinux". */
export function glossaryKey(text: string): string {
  return text
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replace(/[^\p{L}\p{Nd}]/gu, "")
}

/** Takes anything, a hand-edited file or an agent's argument; what cannot be used drops out. */
export function cleanGlossary(raw: unknown): Glossary {
  const glossary = new Map<string, string[]>()
  for (const [name, heard] of Object.entries(isRecord(raw) ? raw : {})) {
    const term = name.trim()
    if (!isUsable(term)) continue
    const spellings = (Array.isArray(heard) ? heard : [])
      .filter((spelling) => typeof spelling === "string")
      .map((spelling) => spelling.trim())
      .filter((spelling) => isUsable(spelling) && glossaryKey(spelling) !== glossaryKey(term))
    glossary.set(term, [...new Set(spellings)].slice(0, GLOSSARY_LIMITS.soundsLike))
    if (glossary.size === GLOSSARY_LIMITS.terms) break
  }
  return Object.fromEntries(glossary)
}

function isUsable(text: string): boolean {
  return text.length <= GLOSSARY_LIMITS.length && glossaryKey(text) !== ""
}

/** A term in several of them keeps all that may be heard for it. */
export function mergeGlossaries(...glossaries: readonly Glossary[]): Glossary {
  const merged = new Map<string, string[]>()
  for (const [term, heard] of glossaries.flatMap((glossary) => Object.entries(glossary))) {
    merged.set(term, [...new Set([...(merged.get(term) ?? []), ...heard])])
  }
  return Object.fromEntries(merged)
}

export function withoutTerms(glossary: Glossary, terms: readonly string[]): Glossary {
  const gone = new Set(terms.map(glossaryKey))
  return Object.fromEntries(Object.entries(glossary).filter(([term]) => !gone.has(glossaryKey(term))))
}

/**
 * The respellings by which a voice reads a script: what it says is what a recogniser hears. One in phonetic signs is heard
 * by none.
 */
export function pronounceGlossary(pronounce: Record<string, string> = {}): Glossary {
  const isHeard = (respelling: string) => /^\p{L}+$/u.test(respelling.replace(/[-'’\s]/g, ""))
  const heard = Object.entries(pronounce).filter(([, respelling]) => isHeard(respelling))
  return cleanGlossary(Object.fromEntries(heard.map(([word, said]) => [word, [said.replaceAll("-", " ")]])))
}
