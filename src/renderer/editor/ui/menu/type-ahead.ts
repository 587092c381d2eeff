import { onFirstUse } from "../on-first-use"

/** Letters that follow each other closer than that are one word. */
const SAME_WORD_MS = 700

const names = onFirstUse(() => new Intl.Collator(undefined, { sensitivity: "base" }))

/** Finds the rows of a list by what is typed: a word leads to the row that begins with it, a letter alone to the next. */
export class TypeAhead {
  private word = ""
  private at = Number.NEGATIVE_INFINITY

  /** Whether what is typed now goes on with a word. */
  isInWord(now: number): boolean {
    return now - this.at < SAME_WORD_MS
  }

  /** The place of the row that a letter leads to from the current one; below 0 where no row is the current one. */
  type(letter: string, now: number, labels: readonly string[], current: number): number | undefined {
    const word = this.isInWord(now) ? this.word + letter : letter
    const found = next(labels, word, current)
    // A letter that no longer fits begins another word.
    if (found === undefined && word !== letter) {
      this.word = ""
      return this.type(letter, now, labels, current)
    }
    this.word = word
    this.at = now
    return found
  }
}

function next(labels: readonly string[], word: string, current: number): number | undefined {
  const from = Math.max(0, current + (word.length > 1 ? 0 : 1))
  const order = [...labels.keys()]
  return [...order.slice(from), ...order.slice(0, from)].find(
    (i) => names().compare(labels[i]!.slice(0, word.length), word) === 0,
  )
}
