// SubRip and WebVTT captions. Many programs write them, and people by hand: blank lines are missing, stand within a cue or
// have a blank in them. So a cue begins where two times stand, and nothing else does.

import { decode } from "html-entities"

export interface Cue {
  text: string
  /** Counted from 1. */
  line: number
  /** In seconds; not a number where that can't be read. */
  start: number
  end: number
}

/** Translating programs put blanks into times, and others write the arrow in their own way. */
const TIMES = /^\s*(\d+\s*:[^->–—]*)[-–—]+(?:>|&gt;)\s*([\d\s:.,;]*)/

/** Every cue in the order of the file. */
export function readCues(content: string): Cue[] {
  const isWebVtt = content.startsWith("WEBVTT")
  const lines = content.split(/\r\n?|\n/)
  const starts = lines.flatMap((line, i) => (TIMES.test(line) ? [i] : []))
  const texts = starts.map((at, i) => {
    const said = lines.slice(at + 1, starts[i + 1])
    // The number of the next cue stands before its times.
    if (i + 1 < starts.length && /^\s*\d+\s*$/.test(said.at(-1) ?? "")) said.pop()
    // Behind an empty line WebVTT has notes, styles and names of cues; in SubRip it can only be text.
    const end = isWebVtt ? said.indexOf("") : -1
    return plainText(said.slice(0, end < 0 ? said.length : end).join("\n")).split("\n")
  })
  const isRolling = isWebVtt && WORD_TIME.test(content)
  return starts.map((at, i) => {
    const [, start, end] = TIMES.exec(lines[at]!)!
    const text = isRolling ? texts[i]!.filter((line) => !texts[i - 1]?.includes(line)) : texts[i]!
    return { text: text.join("\n"), line: at + 1, start: clock(start!), end: clock(end!) }
  })
}

/** Captions made by machines have these before their words, and each line stays while the next one is written below it. */
const WORD_TIME = /<\d+:[\d:.]+><c>/

function clock(text: string): number {
  const parts = /^(?:(\d+):)?(\d+):(\d+(?:[,.]\d*)?)$/.exec(text.replace(/\s/g, ""))
  const [, hours = "0", minutes, seconds] = parts ?? []
  return seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds.replace(",", ".")) : Number.NaN
}

/**
 * The tags that there are in such files, so that "We <3 this" stays, how a word is pronounced, and override codes such as
 * "{\\an8}".
 */
const MARKS = /<rt>[^<]*|<\/?(?:b|i|u|s|c|v|font|lang|ruby|rt)(?:[\s.][^<>]*)?>|<[\d:.]+>|\{\\[^{}]*\}|\{\/?[bius]\}/gi

const BREAKS = /<[Bb][Rr]\s*\/?>|\\[Nh]/g

const plainText = (written: string) => decode(written.replace(BREAKS, "\n").replace(MARKS, ""), { scope: "strict" })
