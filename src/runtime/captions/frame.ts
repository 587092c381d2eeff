// What captions show at a moment: the words, their style, and the stretch that moves with the speech.

import { joinWords } from "../../shared/text/words"
import { writtenNumber } from "../prop-numbers"
import { fontWeight, type TextStyle } from "../text/style"
import { groupWords, splitLines } from "./groups"
import {
  CAPTION_PRESETS,
  type CaptionBox,
  type CaptionPreset,
  type CaptionPresetName,
  captionBox,
  positive,
  presetName,
} from "./presets"
import type { Transcript, Word } from "./transcript"

/** A stretch of the shown text, in UTF-16 units, that looks different. */
export type CaptionRange = {
  start: number
  end: number
  props: { color?: string; fontWeight?: string; fontSize?: number }
}

export type CaptionFrame = CaptionBox & {
  /** A line feed stands between the two lines of a preset that has two. */
  text: string
  style: TextStyle
  textAlign: string
  textBaseline: string
  leading: number
  color?: string
  /** The words are drawn as the difference to what is behind them, in front of the element's own paints. */
  differencePaint: boolean
  ranges: CaptionRange[]
}

type Props = Record<string, unknown>

/** The captions at a time on their source clock; null when nothing is said around then. */
export function captionFrame(
  transcript: Transcript,
  time: number,
  props: Props,
  parentWidth: number,
  parentHeight: number,
): CaptionFrame | null {
  const name = presetName(props)
  const group = groupsOf(transcript, name).find(({ words }) => words[0]!.start <= time && words.at(-1)!.end >= time)
  if (!group) return null
  const preset: CaptionPreset = CAPTION_PRESETS[name]
  const style = styleOf(preset, props)
  const isStark = name === "stark"
  return {
    ...WORDING[name]({ group, time, fontSize: style.fontSize, props }),
    style,
    textAlign: text(props.textAlign) ?? preset.textAlign,
    textBaseline: text(props.textBaseline) ?? preset.textBaseline,
    leading: positive(props.leading) ?? preset.leading,
    color: text(props.fill) ?? text(props.color) ?? (isStark ? undefined : "#FFFFFF"),
    differencePaint: isStark,
    ...captionBox(props, parentWidth, parentHeight),
  }
}

function styleOf({ font, textCase }: CaptionPreset, props: Props): TextStyle {
  const fontSize = positive(props.fontSize)
  return {
    fontFamily: text(props.fontFamily) ?? font.fontFamily,
    fontWeight: fontWeight(props.fontWeight) ?? font.fontWeight,
    fontSize: fontSize === undefined ? font.fontSize : Math.round(fontSize),
    fontStyle: text(props.fontStyle) ?? "normal",
    textCase: text(props.textCase) ?? textCase,
    letterSpacing: writtenNumber(props.letterSpacing) ?? 0,
  }
}

function text(value: unknown): string | undefined {
  return (typeof value === "string" && value.trim()) || undefined
}

type Group = {
  words: Word[]
  lines: [Word[], Word[]]
  /** Line states that were on screen before this group's, when the captions play from the start. */
  statesBefore: number
}

/** Groups depend on nothing but the transcript and the preset, and every frame asks for them. */
const grouped = new WeakMap<Transcript, Map<CaptionPresetName, Group[]>>()

function groupsOf(transcript: Transcript, preset: CaptionPresetName): Group[] {
  const byPreset = grouped.get(transcript) ?? new Map<CaptionPresetName, Group[]>()
  grouped.set(transcript, byPreset)
  const known = byPreset.get(preset)
  if (known) return known
  let statesBefore = 0
  const groups = groupWords(transcript, CAPTION_PRESETS[preset].group).map((words) => {
    const group = { words, lines: splitLines(words), statesBefore }
    statesBefore += group.lines[1].length > 0 ? 2 : 1
    return group
  })
  byPreset.set(preset, groups)
  return groups
}

type Moment = { group: Group; time: number; fontSize: number; props: Props }
type Wording = Pick<CaptionFrame, "text" | "ranges">

const WORDING: Record<CaptionPresetName, (moment: Moment) => Wording> = {
  classic: wholeGroup,
  whisper: wholeGroup,
  stark: wholeGroup,
  cascade: startedWords,
  spotlight: litWord,
  paper: (moment) => activeLine(moment, () => ({ fontWeight: "500" })),
  punch: (moment) =>
    activeLine(moment, (state) => ({ fontSize: Math.round(moment.fontSize * 1.1), color: punchColor(moment, state) })),
}

function wholeGroup({ group, props }: Moment): Wording {
  return { text: joinWords(shown(group.words, props)), ranges: [] }
}

/** Words appear one by one. */
function startedWords({ group, time, props }: Moment): Wording {
  const started = group.words.filter((word) => word.start <= time)
  return { text: joinWords(shown(started, props)), ranges: [] }
}

const SPOTLIGHT = "#24D5FF"

/** The word being said is lit. */
function litWord({ group, time, props }: Moment): Wording {
  const words = shown(group.words, props)
  const lit = words.findLastIndex((word) => word.start <= time && word.end >= time)
  const range = {
    start: joinWords(words.slice(0, lit)).length,
    end: joinWords(words.slice(0, lit + 1)).length,
    props: { color: colorAt(props, 0) ?? SPOTLIGHT },
  }
  return { text: joinWords(words), ranges: lit < 0 ? [] : [range] }
}

/** Two lines, of which the one being said stands out. */
function activeLine({ group, time, props }: Moment, look: (state: number) => CaptionRange["props"]): Wording {
  const [first, second] = group.lines.map((line) => joinWords(shown(line, props))) as [string, string]
  const isSecond = group.lines[1].length > 0 && group.lines[1][0]!.start <= time
  const start = isSecond ? first.length + 1 : 0
  const range = {
    start,
    end: start + (isSecond ? second : first).length,
    props: look(group.statesBefore + (isSecond ? 2 : 1)),
  }
  return { text: second ? `${first}\n${second}` : first, ranges: range.end > range.start ? [range] : [] }
}

const PUNCH_COLORS = ["#F55353", "#FEB139", "#F6F54D"]
/** Reads as random, and is the same each time the captions play. */
const PUNCH_ORDER = [0, 1, 0, 2, 1, 1, 0, 0, 1, 0, 2, 1, 0, 2, 1, 0, 2, 1]

function punchColor({ props }: Moment, state: number): string {
  const index = PUNCH_ORDER[state % PUNCH_ORDER.length]!
  return colorAt(props, index) ?? PUNCH_COLORS[index]!
}

function colorAt({ colors }: Props, index: number): string | undefined {
  return Array.isArray(colors) ? text(colors[index]) : undefined
}

/** The words as they are shown; one that was only punctuation shows nothing. */
function shown(words: readonly Word[], { punctuation }: Props): Word[] {
  return words
    .map((word) => ({ ...word, text: captionWord(word.text, punctuation) }))
    .filter((word) => word.text !== "")
}

const EDGE_PUNCTUATION = /^[.,;:…"“”„«»。，、；：．،؛।]+|[.,;:…"“”„«»。，、；：．،؛।]+$/gu

/** A word without the punctuation around it, unless the captions ask for it. Question and exclamation marks stay. */
export function captionWord(text: string, punctuation: unknown = "hide"): string {
  return punctuation === "show" ? text : text.replace(EDGE_PUNCTUATION, "")
}
