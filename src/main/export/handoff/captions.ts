// Caption files: words gathered into cues that read well on any player.

import type { HandoffWord } from "../../../shared/handoff/plan"
import { escapeMarkup } from "../../../shared/text/escape-markup"
import { joinWords } from "../../../shared/text/words"

interface Cue {
  /** Seconds. */
  start: number
  end: number
  /** One or two. */
  lines: string[]
}

const LINE_LENGTH = 42
const CUE_LENGTH = 2 * LINE_LENGTH
const LONGEST_CUE = 7
const SHORTEST_CUE = 0.7
/** Seconds of silence that end a cue. */
const PAUSE = 1

const SENTENCE_END = /[.!?。！？…]["”»)]*$/
const CLAUSE_END = /[,;:，；：、]["”»)]*$/

/** The words as cues in time order, none over another. */
export function captionCues(words: readonly HandoffWord[]): Cue[] {
  const cues = groupWords(speakable(words)).map((group) => ({
    start: group[0]!.start,
    end: group.at(-1)!.end,
    lines: splitLines(joinWords(group)),
  }))
  return cues
    .map((cue, i) => {
      const room = cues[i + 1]?.start ?? Infinity
      return { ...cue, end: Math.min(room, Math.max(cue.end, cue.start + SHORTEST_CUE)) }
    })
    .filter(({ start, end }) => end > start)
}

export function toSrt(cues: readonly Cue[]): string {
  return cues
    .map(({ start, end, lines }, i) => {
      // The arrow marks a line of times, and there is no way to escape it.
      const text = lines.join("\n").replaceAll("-->", "→")
      return `${i + 1}\n${timestamp(start, ",")} --> ${timestamp(end, ",")}\n${text}\n`
    })
    .join("\n")
}

export function toVtt(cues: readonly Cue[]): string {
  const blocks = cues.map(({ start, end, lines }) => {
    return `${timestamp(start, ".")} --> ${timestamp(end, ".")}\n${escapeMarkup(lines.join("\n"))}\n`
  })
  return `WEBVTT\n\n${blocks.join("\n")}`
}

/** A line break inside a word could end its cue early. */
function speakable(words: readonly HandoffWord[]): HandoffWord[] {
  return words
    .map((word) => ({ ...word, text: word.text.replace(/[\p{Cc}\u2028\u2029]+/gu, " ").trim() }))
    .filter(({ text, start, end }) => text !== "" && end > start)
    .sort((a, b) => a.start - b.start)
}

function groupWords(words: readonly HandoffWord[]): HandoffWord[][] {
  const groups: HandoffWord[][] = []
  let group: HandoffWord[] = []
  const close = () => {
    if (group.length > 0) groups.push(group)
    group = []
  }
  for (const word of words) {
    if (group.length > 0 && !fits(group, word)) close()
    group.push(word)
    const isFullLine = joinWords(group).length >= LINE_LENGTH
    if (SENTENCE_END.test(word.text) || (isFullLine && CLAUSE_END.test(word.text))) close()
  }
  close()
  return groups
}

function fits(group: readonly HandoffWord[], word: HandoffWord): boolean {
  return (
    joinWords([...group, word]).length <= CUE_LENGTH &&
    word.end - group[0]!.start <= LONGEST_CUE &&
    word.start - group.at(-1)!.end < PAUSE
  )
}

/** Cuts a long text at the blank nearest to its middle. */
function splitLines(text: string): string[] {
  if (text.length <= LINE_LENGTH) return [text]
  const middle = text.length / 2
  let cut = -1
  for (let at = text.indexOf(" "); at >= 0; at = text.indexOf(" ", at + 1)) {
    if (cut < 0 || Math.abs(at - middle) < Math.abs(cut - middle)) cut = at
  }
  return cut < 0 ? [text] : [text.slice(0, cut), text.slice(cut + 1)]
}

function timestamp(seconds: number, separator: string): string {
  const ms = Math.max(0, Math.round(seconds * 1000))
  const fields = [ms / 3_600_000, (ms / 60_000) % 60, (ms / 1000) % 60]
  const clock = fields.map((field) => String(Math.floor(field)).padStart(2, "0")).join(":")
  return `${clock}${separator}${String(ms % 1000).padStart(3, "0")}`
}
