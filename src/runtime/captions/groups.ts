// Which words of a transcript are on screen together, and how they share two lines.
import type { Segment, Transcript, Word } from "./transcript"

/** A group ends before its words add up to more than this. */
export type GroupRule = { seconds: number } | { characters: number }

/** Pauses up to this long are bridged: the word stays until the next one. */
const BRIDGED_PAUSE = 0.3
/** How long a word stays when a longer pause follows. */
const HOLD = 0.15

/** A group ends after a word with one of these endings, so a pause in speech is a pause on screen. */
const BREAK_AFTER = /[.!?,;。！？，、；،؛؟।]$/u

/** The transcript's segments with words that stay on screen through short pauses. */
export function paddedSegments({ segments }: Transcript): Segment[] {
  const retimed = segments.map((segment) => ({ ...segment, words: retimedWords(segment) }))
  const starts = retimed.flatMap(({ words }) => words.map((word) => word.start))
  let next = 0
  return retimed.map((segment) => {
    const { words, display } = segment
    const padded = words.map((word, index) => {
      next++
      const isDisplayEnd = display !== undefined && index === words.length - 1
      return isDisplayEnd ? word : { ...word, end: heldEnd(word, starts[next] ?? Infinity) }
    })
    return { ...segment, words: padded }
  })
}

function heldEnd({ end }: Word, nextStart: number): number {
  const gap = nextStart - end
  if (gap <= 0) return end
  return gap <= BRIDGED_PAUSE ? nextStart : end + HOLD
}

/** Spreads the words over the time in which their line is displayed. */
function retimedWords({ words, display }: Segment): Word[] {
  if (!display || words.length === 0) return words
  const spokenFrom = words[0]!.start
  const spoken = words.at(-1)!.end - spokenFrom
  const rate = spoken > 0 ? (display.end - display.start) / spoken : 0
  const at = (time: number) => display.start + (time - spokenFrom) * rate
  return words.map((word, index) => ({
    ...word,
    start: at(word.start),
    end: index === words.length - 1 ? display.end : at(word.end),
  }))
}

/** The words shown together, in order; a word past the limit by itself stands alone. */
export function groupWords(transcript: Transcript, rule: GroupRule): Word[][] {
  const [limit, measure] =
    "seconds" in rule
      ? [rule.seconds, (word: Word) => word.end - word.start]
      : [rule.characters, (word: Word) => word.text.length]
  const groups: Word[][] = []
  let group: Word[] = []
  let size = 0
  const close = () => {
    if (group.length > 0) groups.push(group)
    group = []
    size = 0
  }
  for (const { words } of paddedSegments(transcript)) {
    for (const word of words) {
      if (size + measure(word) > limit) close()
      group.push(word)
      size += measure(word)
      if (BREAK_AFTER.test(word.text)) close()
    }
    close()
  }
  return groups
}

/** Two lines of about the same length, cut at the blank nearest to the middle; the second may stay empty. */
export function splitLines(group: readonly Word[]): [Word[], Word[]] {
  const text = group.map((word) => word.text).join(" ")
  const blank = middleBlank(text)
  const count = blank === undefined ? group.length : text.slice(0, blank).split(" ").length
  return [group.slice(0, count), group.slice(count)]
}

function middleBlank(text: string): number | undefined {
  let left = Math.ceil(text.length / 2)
  for (let right = left; left > 0 && right < text.length - 1; left--, right++) {
    if (text[left] === " ") return left
    if (text[right] === " ") return right
  }
}
