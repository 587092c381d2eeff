// Where a caret stands among drawn words, and which letter a pointer means. Places in the text are in UTF-16 units.

import type { Rect } from "../../../../runtime/draw/box"
import type { Point } from "../../../../runtime/draw/matrix"
import type { Line, TextLayout, Token } from "../../../../runtime/text/layout"
import type { TextStyle } from "../../../../runtime/text/style"
import { onFirstUse } from "../../ui/on-first-use"

/** How wide letters are drawn. */
export type WidthOf = (style: TextStyle, chars: string) => number

/** A thin rectangle, as high as its line. */
export function caretAt({ lines }: TextLayout, at: number, widthOf: WidthOf): Rect {
  const line = lines[lineOf(lines, at)]
  if (!line) return { x: 0, y: 0, width: 0, height: 0 }
  return { x: edgeIn(line, at, widthOf), y: line.y, width: 0, height: line.height }
}

/** What lies behind selected letters. */
export function selected({ lines }: TextLayout, from: number, to: number, widthOf: WidthOf): Rect[] {
  const rects: Rect[] = []
  for (const { y, height, tokens } of lines) {
    let last: Rect | undefined
    for (const token of tokens) {
      const [start, end] = [Math.max(from, token.at), Math.min(to, token.at + token.chars.length)]
      if (start >= end) continue
      const [a, b] = [edgeOf(token, start, widthOf), edgeOf(token, end, widthOf)]
      const [left, right] = [Math.min(a, b), Math.max(a, b)]
      // Words stand on whole pixels, which leaves thin gaps between them.
      if (last && left - last.x - last.width < SEAM) last.width = right - last.x
      else {
        last = { x: left, y, width: right - left, height }
        rects.push(last)
      }
    }
  }
  return rects
}

const SEAM = 2

/** The place between two letters that is nearest to a point. */
export function placeAt(words: TextLayout, text: string, point: Point, widthOf: WidthOf): number {
  const below = words.lines.findIndex(({ y, height }) => point.y < y + height)
  return nearestIn(words, text, below < 0 ? words.lines.length - 1 : below, point.x, widthOf)
}

/** The place above or below; the start or the end of the text where there is no such line. */
export function placeBeside(words: TextLayout, text: string, at: number, by: 1 | -1, widthOf: WidthOf): number {
  const line = lineOf(words.lines, at) + by
  if (line < 0) return 0
  if (line >= words.lines.length) return text.length
  return nearestIn(words, text, line, caretAt(words, at, widthOf).x, widthOf)
}

/** From where a line begins to where it ends, without the blank or line feed that breaks it. */
export function lineEnds({ lines }: TextLayout, text: string, line: number): [start: number, end: number] {
  const start = lines[line]?.at ?? 0
  const next = lines[line + 1]?.at ?? text.length + 1
  return [start, Math.max(start, /\s/.test(text[next - 1] ?? " ") ? next - 1 : next)]
}

export function lineOf(lines: readonly Line[], at: number): number {
  return Math.max(
    0,
    lines.findLastIndex((line) => line.at <= at),
  )
}

const letters = onFirstUse(() => new Intl.Segmenter(undefined, { granularity: "grapheme" }))

function nearestIn(words: TextLayout, text: string, index: number, x: number, widthOf: WidthOf): number {
  const line = words.lines[index]
  if (!line) return 0
  const [start, end] = lineEnds(words, text, index)
  const places = [...letters().segment(text.slice(start, end))].map(({ index }) => start + index)
  const distance = (at: number) => Math.abs(edgeIn(line, at, widthOf) - x)
  return [...places, end].reduce((best, at) => (distance(at) < distance(best) ? at : best))
}

function edgeIn({ tokens }: Line, at: number, widthOf: WidthOf): number {
  const holding = tokens.find((token) => token.at <= at && at < token.at + token.chars.length)
  if (holding) return edgeOf(holding, at, widthOf)
  const last = tokens.reduce<Token | undefined>((last, token) => (last && last.at > token.at ? last : token), undefined)
  if (!last) return 0
  // Blanks at the end of a line from right to left are not drawn, and yet the caret goes on.
  const blanks = at - last.at - last.chars.length
  const beyond = blanks > 0 ? widthOf(last.style, " ".repeat(blanks)) : 0
  return edgeOf(last, last.at + last.chars.length, widthOf) + (last.rtl ? -beyond : beyond)
}

function edgeOf({ at: start, chars, x, width, rtl, style }: Token, at: number, widthOf: WidthOf): number {
  const before = at - start >= chars.length ? width : widthOf(style, chars.slice(0, at - start))
  return rtl ? x + width - before : x + before
}
