// Reads a transcript from a file: the app's own JSON, a bare list of segments, or SubRip and WebVTT captions.
// A broken piece is left out and the rest still shows; only JSON that does not parse is an error.

import { joinWords, wordsOf } from "../../shared/words"
import { writtenNumber } from "../prop-numbers"
import type { Segment, Transcript, Word } from "./transcript"

/** The file's name only tells JSON by its ending. */
export function parseTranscript(text: string, fileName = ""): Transcript {
  const content = text.trim() // the byte-order mark goes with the blanks
  const isJson = fileName.endsWith(".json") || /^[{[]/.test(content)
  return { segments: isJson ? jsonSegments(JSON.parse(content)) : cueSegments(content) }
}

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

function cueSegments(content: string): Segment[] {
  const isWebVtt = content.startsWith("WEBVTT")
  return content
    .replace(/\r\n?/g, "\n")
    .split(/\n{2,}/)
    .flatMap((block) => cue(block, isWebVtt))
    .sort((a, b) => a.words[0]!.start - b.words[0]!.start)
}

function cue(block: string, isWebVtt: boolean): Segment[] {
  const lines = block.split("\n")
  const timing = lines.findIndex((line) => line.includes("-->"))
  if (timing < 0) return []
  const [before, after] = lines[timing]!.split("-->")
  const [start, end] = [clock(before!), clock(after!)]
  const written = lines.slice(timing + 1).join(" ")
  const plain = written.replace(/<[^<>]*>|\{[^{}]*\}/g, "")
  const words = wordsOf(isWebVtt ? unescaped(plain) : plain)
  if (end <= start || words.length === 0) return []
  return [{ text: joinWords(words.map((text) => ({ text }))), words: spread(words, start, end) }]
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

function clock(text: string): number {
  const match = /(?:(\d+):)?(\d+):(\d+)[,.](\d*)/.exec(text)
  if (!match) return 0
  const [, hours = "0", minutes, seconds, fraction = ""] = match
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) + Number(`0.${fraction || 0}`)
}

const ESCAPES: Record<string, string> = { amp: "&", lt: "<", gt: ">", nbsp: "\u00A0", lrm: "\u200E", rlm: "\u200F" }

/** WebVTT escapes what SubRip writes as it stands. */
const unescaped = (text: string) => text.replace(/&(amp|lt|gt|nbsp|lrm|rlm);/g, (_, name) => ESCAPES[name]!)
