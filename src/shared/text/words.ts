// Words of scripts that are written without spaces between them. All that cuts or joins words does so by these rules, so
// a transcript reads the same wherever it goes.

/** A character of a script written without spaces, or of the punctuation that goes with one. */
export const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}ー、。，！？「」『』（）]/u

const startsUnspaced = new RegExp(`^${UNSPACED.source}`, "u")
const endsUnspaced = new RegExp(`${UNSPACED.source}$`, "u")

/** The words' texts as they read: a blank between two words, none between words of scripts that write none. */
export function joinWords(words: readonly { text: string }[]): string {
  let joined = ""
  for (const [index, { text }] of words.entries()) {
    // Two units hold the last character, also one outside the basic plane.
    const runsOn = endsUnspaced.test(joined.slice(-2)) && startsUnspaced.test(text)
    joined += index === 0 || runsOn ? text : ` ${text}`
  }
  return joined
}

/** The words of a text, also where none stands between blanks. */
export function wordsOf(text: string, locale?: string): string[] {
  const runs = text.split(/\s+/).filter(Boolean)
  return runs.flatMap((run) => (UNSPACED.test(run) ? unspacedWords(run, locale) : [run]))
}

/**
 * A word without the characters before its first and behind its last that belong to it. One pattern for both ends would
 * take minutes for a long row of dots.
 */
export function withoutEdges(word: string, first: RegExp, last = first): string {
  const characters = Array.from(word)
  const start = characters.findIndex((character) => first.test(character))
  const end = characters.findLastIndex((character) => last.test(character))
  return start < 0 ? "" : characters.slice(start, end + 1).join("")
}

/** The longer a text is, the longer segmenters take for each of its words: they get so many characters at once. */
const PIECE = 1000
/** What follows tells where the last words end. */
const UNSURE = 50

const segmenters = new Map<string, Intl.Segmenter>()

/** Cuts a run into words that join back to it; punctuation and space stay on the word before them. */
export function unspacedWords(run: string, locale = "und"): string[] {
  const segmenter = segmenters.get(locale) ?? new Intl.Segmenter(locale, { granularity: "word" })
  segmenters.set(locale, segmenter)
  const words: string[] = []
  for (let at = 0; at < run.length; ) {
    const piece = run.slice(at, at + PIECE)
    const sure = at + piece.length < run.length ? piece.length - UNSURE : piece.length
    for (const { segment, isWordLike, index } of segmenter.segment(piece)) {
      if (index > 0 && index >= sure) break
      if (isWordLike || words.length === 0) words.push(segment)
      else words[words.length - 1] += segment
      at += segment.length
    }
  }
  return words
}
