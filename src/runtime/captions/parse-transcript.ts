// Reads a transcript from a file: the app's own JSON, a bare list of segments, or SubRip and WebVTT captions.
// A broken piece is left out and the rest still shows; only JSON that does not parse is an error.

import { joinWords, wordsOf } from "../../shared/text/words"
import { writtenNumber } from "../prop-numbers"
import { type Cue, readCues } from "./caption-file"
import type { Segment, Transcript, Word } from "./transcript"

/** The file's name only tells JSON by its ending. `warnings` says what of the file can't be shown. */
export function parseTranscript(text: string, fileName = ""): Transcript & { warnings?: string[] } {
  const content = text.trim() // the byte-order mark goes with the blanks
  if (isJson(content, fileName)) return { segments: jsonSegments(JSON.parse(content)) }
  const cues = readCues(content)
  const unread = cues.filter(({ start, end }) => Number.isNaN(end - start))
  const warnings = unread.length > 0 ? [unreadTimes(unread)] : undefined
  return { segments: cueSegments(cues), warnings }
}

/** Other captions begin with a bracket, too: "[Script Info]", "{25}{50}". */
export const isJson = (text: string, fileName = "") =>
  fileName.endsWith(".json") || /^\s*[{[]\s*(?:["{}\]]|$)/.test(text)

type Fields = Record<string, unknown>

function jsonSegments(parsed: unknown): Segment[] {
  return records(Array.isArray(parsed) ? parsed : (parsed as Fields | null)?.segments).map((segment) => {
    const words = records(segment.words).flatMap(jsonWord)
    const display = segment.display ? jsonSpan(segment.display as Fields) : undefined
    return { text: String(segment.text ?? joinWords(words)), words, ...(display && { display }) }
  })
}

function jsonWord(word: Fields): Word[] {
  const span = jsonSpan(word)
  return span ? [{ text: String(word.text ?? word.word ?? "").trim(), ...span }] : []
}

/** A time that is no number would make every time after it none either. */
function jsonSpan({ start, end }: Fields): { start: number; end: number } | undefined {
  const [from, to] = [writtenNumber(start), writtenNumber(end)]
  return from === undefined || to === undefined ? undefined : { start: from, end: to }
}

function records(list: unknown): Fields[] {
  return Array.isArray(list) ? list.filter((entry) => typeof entry === "object" && entry !== null) : []
}

function unreadTimes([first, ...others]: readonly Cue[]): string {
  const where = `in line ${first!.line}`
  const which = others.length > 0 ? `${others.length + 1} captions, the first one ${where},` : `The caption ${where}`
  return `${which} can't be shown: write its times like "00:01:02,500 --> 00:01:04,000".`
}

function cueSegments(cues: readonly Cue[]): Segment[] {
  return inTurn(cues.filter(({ text, start, end }) => end > start && text.trim())).map(({ text, start, end }) => {
    const words = wordsOf(text)
    return { text: joinWords(words.map((word) => ({ text: word }))), words: spread(words, start, end) }
  })
}

/** Only one caption is on screen at a time: it makes way for the next one, and those that start together are one. */
function inTurn(cues: readonly Cue[]): Cue[] {
  const shown: Cue[] = []
  for (const cue of cues.toSorted((a, b) => a.start - b.start)) {
    const last = shown.at(-1)
    if (last?.start !== cue.start) {
      if (last) last.end = Math.min(last.end, cue.start)
      shown.push({ ...cue })
      continue
    }
    last.end = Math.max(last.end, cue.end)
    // Programs write a line once more for its shadow.
    if (!`\n${last.text}\n`.includes(`\n${cue.text}\n`)) last.text += `\n${cue.text}`
  }
  return shown
}

/** A cue times its line alone, so each word gets a share of it by its length. */
function spread(words: string[], start: number, end: number): Word[] {
  const total = words.join("").length
  let before = 0
  return words.map((text, index) => {
    const from = start + (before / total) * (end - start)
    before += text.length
    const isLast = index === words.length - 1
    return { text, start: from, end: isLast ? end : start + (before / total) * (end - start) }
  })
}
