import { readFile } from "node:fs/promises"

// How words sound to a voice that reads by a list of them. A word that the list lacks is silently left out, so every
// such word is given another form first.

/** From a word in lower case to its phonemes. */
export type Lexicon = Pick<ReadonlyMap<string, string>, "has" | "get">

/** Reads lexicon files, a word and its phonemes on each line; the first that has a word counts. */
export async function loadLexicon(paths: readonly string[]): Promise<Lexicon> {
  const words = new Map<string, string>()
  for (const path of paths) {
    for (const line of (await readFile(path, "utf8")).split("\n")) {
      const blank = line.indexOf(" ")
      const word = line.slice(0, Math.max(0, blank))
      if (word && !words.has(word)) words.set(word, line.slice(blank + 1))
    }
  }
  return words
}

/** The text of a lexicon file. */
export const lexiconLines = (entries: Record<string, string>): string =>
  Object.entries(entries)
    .map(([word, phonemes]) => `${word} ${phonemes}\n`)
    .join("")
