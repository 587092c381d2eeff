import { isRecord } from "../../shared/is-record"
import { firstAbove, round } from "../../shared/numbers"
import type { PlainTrim } from "../edit/read-source"

// Cuts a recording by what is said in it: runs of words go in, the stretches of the file that the clip plays come out.

export interface NumberedWord {
  /** Its number, in the order of time. */
  i: number
  text: string
  /** Seconds in the file. */
  start: number
  end: number
}

/** Seconds in the file, from the first up to the second. */
export type TimeRange = readonly [start: number, end: number]

/** The numbers of the first and the last word. */
export type WordRun = [from: number, to: number]

/** What a cut took out. */
export interface Removal {
  from?: number
  to?: number
  text: string
  reason: "asked" | "filler" | "pause"
  start: number
  end: number
}

export interface CutPlan {
  /** In the order in which they play. */
  ranges: TimeRange[]
  removed: Removal[]
}

/** "like" and "you know" are not among them: they can be meant. */
const FILLERS = new Set(["um", "uh", "er", "erm", "ah", "hmm", "uhm", "umm", "mm", "eh"])

/** What plays for fewer frames would only flash. */
const FEWEST_FRAMES = 2
const LONGEST_RETAKE = 6
const LONGEST_NOTE = 90

/** The words of a transcript file that have a time. */
export function wordsOf(transcript: unknown): NumberedWord[] {
  const listIn = (value: unknown, name: string) => (isRecord(value) && Array.isArray(value[name]) ? value[name] : [])
  return listIn(transcript, "segments")
    .flatMap((segment: unknown) => listIn(segment, "words"))
    .filter(isTimed)
    .toSorted((a, b) => a.start - b.start)
    .map(({ text, start, end }, i) => ({ i, text: text.trim(), start, end }))
}

function isTimed(word: unknown): word is Omit<NumberedWord, "i"> {
  if (!isRecord(word)) return false
  const { text, start, end } = word
  return typeof text === "string" && typeof start === "number" && typeof end === "number" && end >= start
}

const plain = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}']/gu, "")

/** A word plays where its middle does. */
const middleOf = ({ start, end }: NumberedWord) => (start + end) / 2

const playsIn = (word: NumberedWord, range: TimeRange) => range[0] <= middleOf(word) && middleOf(word) < range[1]

/** Finds what a range says without going through an hour of words for each of its thousand ranges. */
function wordFinder(words: readonly NumberedWord[]): (range: TimeRange) => NumberedWord[] {
  const inOrder = words.toSorted((a, b) => middleOf(a) - middleOf(b))
  const middles = Float64Array.from(inOrder, middleOf)
  return ([from, to]) => {
    let first = firstAbove(middles, from)
    while (first > 0 && middles[first - 1] === from) first--
    const found: NumberedWord[] = []
    for (let i = first; i < middles.length && middles[i]! < to; i++) found.push(inOrder[i]!)
    return found.sort((a, b) => a.i - b.i)
  }
}

/** The words that the ranges play, in order. */
function keptWords(words: readonly NumberedWord[], ranges: readonly TimeRange[]): NumberedWord[] {
  const kept = new Set(ranges.flatMap(wordFinder(words)))
  return words.filter((word) => kept.has(word))
}

/** The runs of words that the ranges play. */
export function keptRuns(words: readonly NumberedWord[], ranges: readonly TimeRange[]): WordRun[] {
  const runs: WordRun[] = []
  for (const word of keptWords(words, ranges)) {
    const last = runs.at(-1)
    if (last && last[1] === word.i - 1) last[1] = word.i
    else runs.push([word.i, word.i])
  }
  return runs
}

/** `frame` is how much of the recording a frame of the film plays, in seconds. */
export function planCut(
  words: readonly NumberedWord[],
  current: readonly TimeRange[],
  asked: { keep?: readonly WordRun[]; remove?: readonly WordRun[]; fillers?: boolean; pausesOver?: number },
  frame: number,
): CutPlan {
  let ranges: TimeRange[] = asked.keep ? rangesForRuns(words, asked.keep) : [...current]
  const removed: Removal[] = []
  const takeOut = ([start, end]: TimeRange, what: () => Omit<Removal, "start" | "end">) => {
    const rest = subtract(ranges, [start, end])
    // What a span doesn't touch stays the same range.
    if (rest.length === ranges.length && rest.every((range, i) => range === ranges[i])) return
    ranges = rest
    removed.push({ ...what(), start: round(start), end: round(end) })
  }
  const takeWords = ([from, to]: WordRun, reason: "asked" | "filler") => {
    const text = () => textOf(words.slice(from, to + 1))
    takeOut(removalSpan(words, [from, to], ranges), () => ({ from, to, text: text(), reason }))
  }

  for (const run of asked.remove ?? []) takeWords(run, "asked")
  if (asked.fillers) for (const run of fillers(words, ranges)) takeWords(run, "filler")
  if (asked.pausesOver !== undefined) {
    for (const span of pauses(words, ranges, asked.pausesOver)) {
      const next = words.find(({ start }) => start >= span[1] - 1e-6)
      takeOut(span, () => ({ text: next ? `before "${next.text}"` : "", reason: "pause" }))
    }
  }
  return { ranges: widenShort(ranges, FEWEST_FRAMES * frame), removed }
}

const textOf = (words: readonly NumberedWord[]) => words.map(({ text }) => text).join(" ")

function rangesForRuns(words: readonly NumberedWord[], runs: readonly WordRun[]): TimeRange[] {
  return runs.flatMap(([from, to]) => {
    const [first, last] = [words[from], words[to]]
    return first && last && to >= from ? [[round(first.start), round(last.end)]] : []
  })
}

/** The ranges without a span. What it doesn't touch stays as it is written. */
function subtract(ranges: readonly TimeRange[], [from, to]: TimeRange): TimeRange[] {
  if (to <= from) return [...ranges]
  const rest: TimeRange[] = []
  for (const range of ranges) {
    const [start, end] = range
    if (to <= start || from >= end) {
      rest.push(range)
      continue
    }
    if (from > start + 0.001) rest.push([start, round(from)])
    if (to < end - 0.001) rest.push([round(to), end])
  }
  return rest
}

/** Words take the silence on both sides with them, as far as their own range goes. */
function removalSpan(words: readonly NumberedWord[], [from, to]: WordRun, ranges: readonly TimeRange[]): TimeRange {
  const [first, last] = [words[from]!, words[to]!]
  const [previous, next] = [words[from - 1], words[to + 1]]
  const rangeOf = (word: NumberedWord) => ranges.find((range) => playsIn(word, range))
  const [headRange, tailRange] = [rangeOf(first), rangeOf(last)]
  const start = !headRange ? first.start : previous && playsIn(previous, headRange) ? previous.end : headRange[0]
  const end = !tailRange ? last.end : next && playsIn(next, tailRange) ? next.start : tailRange[1]
  return [Math.min(start, first.start), Math.max(end, last.end)]
}

/** The filler words that still play. */
export function fillers(words: readonly NumberedWord[], ranges: readonly TimeRange[]): WordRun[] {
  return keptWords(words, ranges)
    .filter(({ text }) => FILLERS.has(plain(text)))
    .map(({ i }) => [i, i])
}

/** The silences longer than `over` seconds inside what plays. */
export function pauses(words: readonly NumberedWord[], ranges: readonly TimeRange[], over: number): TimeRange[] {
  const wordsIn = wordFinder(words)
  return ranges.flatMap((range) => {
    const said = wordsIn(range)
    if (said.length === 0) return []
    const starts = [range[0], ...said.map(({ end }) => end)]
    const ends = [...said.map(({ start }) => start), range[1]]
    return starts
      .map((start, i): TimeRange => [start, ends[i]!])
      .filter(([start, end]) => end - start > over)
      .map(([start, end]): TimeRange => [round(start), round(end)])
  })
}

/** First takes that were broken off and said again. Only proposed: repetition can be meant. */
export function retakes(words: readonly NumberedWord[], ranges: readonly TimeRange[]): WordRun[] {
  const said = keptWords(words, ranges)
  const texts = said.map(({ text }) => plain(text))
  const runs: WordRun[] = []
  for (let at = 0; at < said.length; ) {
    const again = restartOf(said, texts, at)
    if (again) runs.push([said[at]!.i, said[again - 1]!.i])
    at = again ?? at + 1
  }
  return runs
}

/** Where the phrase that begins at a word is begun anew, a few words later at most. The longest match counts. */
function restartOf(said: readonly NumberedWord[], texts: readonly string[], at: number): number | undefined {
  for (let length = Math.min(LONGEST_RETAKE, said.length - at); length >= 2; length--) {
    const phrase = texts.slice(at, at + length)
    // Who ends a clause has said it: what follows is a parallel, not a restart.
    const isWhole = said.slice(at, at + length).some(({ text }) => /[,.;:!?]$/.test(text))
    if (isWhole || phrase.every((text) => !text)) continue
    for (let again = at + length; again <= at + length + 3 && again + length <= said.length; again++) {
      if (phrase.every((text, i) => texts[again + i] === text)) return again
    }
  }
  return undefined
}

/** What each range says, short enough for a line of source. */
export function rangeNotes(words: readonly NumberedWord[], ranges: readonly TimeRange[]): string[] {
  const wordsIn = wordFinder(words)
  return ranges.map((range) => {
    // A transcript is a file from outside: a line break in a word would end the comment that this becomes.
    const said = textOf(wordsIn(range)).replace(/[\s\p{Cc}]+/gu, " ")
    return said.length > LONGEST_NOTE ? `${said.slice(0, LONGEST_NOTE - 3)}...` : said
  })
}

/** A range that would only flash grows into the silence that was cut around it, never over its neighbours. */
function widenShort(ranges: readonly TimeRange[], shortest: number): TimeRange[] {
  const sorted = ranges.toSorted((a, b) => a[0] - b[0])
  return ranges.map((range) => {
    const [start, end] = range
    const need = shortest - (end - start)
    if (need <= 0) return range
    const place = sorted.indexOf(range)
    // What is kept may overlap or repeat: a range never gets shorter than it was.
    const low = Math.min(start, sorted[place - 1]?.[1] ?? 0)
    const high = Math.max(end, sorted[place + 1]?.[0] ?? Number.POSITIVE_INFINITY)
    const until = Math.min(high, Math.max(low, start - need / 2) + shortest)
    const from = Math.max(low, Math.min(start, until - shortest))
    return [round(from), round(Math.max(end, until))]
  })
}

export function cutSeconds(ranges: readonly TimeRange[]): number {
  return round(ranges.reduce((sum, [start, end]) => sum + end - start, 0))
}

/** How much later than before the cut the recording says what it said at a second since its beginning. */
export function laterBy(before: readonly TimeRange[], after: readonly TimeRange[], time: number): number {
  let at = time
  const said = before.find(([start, end]) => {
    if (at < end - start) return true
    at -= end - start
    return false
  })
  // Behind the recording all comes by as much as that got shorter.
  if (!said) return round(cutSeconds(after) - cutSeconds(before))
  const moment = said[0] + at
  let passed = 0
  for (const [start, end] of after) {
    if (moment < end) return round(passed + Math.max(0, moment - start) - time)
    passed += end - start
  }
  return round(passed - time)
}

/** The stretch of its file that a plain clip plays, or null where nothing tells how long. */
export function plainRange(
  trim: PlainTrim,
  mediaDuration: number,
  onTimeline?: { sourceStart: number; duration: number; rate: number },
): TimeRange | null {
  const within = (time: number) => round(mediaDuration > 0 ? Math.min(time, mediaDuration) : time)
  if (onTimeline && onTimeline.duration > 0) {
    const start = Math.max(0, onTimeline.sourceStart)
    return [round(start), within(start + onTimeline.duration * onTimeline.rate)]
  }
  const start = Math.max(0, trim.sourceIn ?? 0)
  const length = trim.end === undefined ? trim.duration : trim.end - (trim.start ?? 0)
  const ends = [
    trim.sourceOut,
    length === undefined ? undefined : start + length * (trim.playbackRate ?? 1),
    mediaDuration,
  ].filter((end) => end !== undefined && end > start) as number[]
  return ends.length > 0 ? [round(start), within(Math.min(...ends))] : null
}
