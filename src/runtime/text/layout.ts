// Turns a string and its styled ranges into runs of glyphs with places. Wrapping looks at width alone, and the
// context is only measured with.

import { UNSPACED, unspacedWords } from "../../shared/text/words"
import { measureWith } from "./measure"
import { type StyledRange, type StyledSegment, styledSegments } from "./segments"
import { applyCase, type Baseline, canvasBaseline, type TextContext, type TextStyle } from "./style"
import { type Run, visualOrder } from "./visual-order"

/** One run as it is drawn, from its left edge. Places are whole pixels, which keeps still text still. */
export type Token = Run & {
  x: number
  /** Where the canvas baseline goes. */
  y: number
  height: number
  style: TextStyle
}

export type Line = {
  /** Where it begins in the content, in UTF-16 units. */
  at: number
  y: number
  /** From the line's top to where the canvas baseline goes. */
  baseline: number
  height: number
  width: number
  /** From left to right on screen. */
  tokens: Token[]
}

export type TextLayout = {
  width: number
  height: number
  /** Height of the lines together, which a box of fixed height may not have room for. */
  blockHeight: number
  lines: Line[]
  tokens: Token[]
  baseline: Baseline
  /** UTF-16 units of the content. */
  chars: number
  words: number
}

export type LayoutBox = {
  /** Without a size the box is as large as the text. */
  width?: number
  height?: number
  /** "center" or "right"; anything else is left. */
  textAlign?: unknown
  textBaseline?: unknown
  /** Distance of two lines in line heights. */
  leading?: number
}

/** Lays the text out in its box. Ranges come with their props at the current time. */
export function layoutText(
  context: TextContext,
  content: string,
  style: TextStyle,
  ranges: readonly StyledRange[],
  box: LayoutBox,
): TextLayout {
  const baseline = canvasBaseline(box.textBaseline)
  const leading = box.leading && box.leading > 0 ? box.leading : 1
  context.save()
  const sizeOf = measureWith(context, baseline)
  const measure: Measure = (style, chars, at) => ({ chars, at, style, ...sizeOf(style, chars) })
  const rows = wrap(styledSegments(content, style, ranges), box.width || Infinity, measure).flatMap((paragraph) =>
    visualOrder(paragraph, (piece, chars) => sizeOf(piece.style, chars).width).map((pieces, index) => ({
      at: paragraph[index]![0]?.at ?? 0,
      pieces,
      width: pieces.reduce((sum, piece) => sum + piece.width, 0),
      height: largest(pieces, (piece) => piece.height),
    })),
  )
  context.restore()

  const blockHeight = rows.reduce((sum, row, index) => sum + row.height * (index < rows.length - 1 ? leading : 1), 0)
  const width = box.width ? Math.round(box.width) : Math.ceil(largest(rows, (row) => row.width))
  const height = box.height ? Math.round(box.height) : Math.ceil(blockHeight)
  let top = baseline === "middle" ? (height - blockHeight) / 2 : baseline === "bottom" ? height - blockHeight : 0
  const lines = rows.map((row) => {
    const line = placed(row, top, width, box.textAlign, baseline)
    top += row.height * leading
    return line
  })
  return {
    width,
    height,
    blockHeight,
    lines,
    tokens: lines.flatMap((line) => line.tokens),
    baseline,
    chars: content.length,
    words: content.match(/\S+/g)?.length ?? 0,
  }
}

type Piece = Run & { style: TextStyle; height: number; ascent: number }
type Row = { at: number; pieces: Piece[]; width: number; height: number }
type Measure = (style: TextStyle, chars: string, at: number) => Piece

function placed(
  { at, pieces, width, height }: Row,
  y: number,
  boxWidth: number,
  align: unknown,
  baseline: Baseline,
): Line {
  let x = align === "center" ? (boxWidth - width) / 2 : align === "right" ? boxWidth - width : 0
  const anchor = anchorOf(pieces, height, baseline)
  const tokens = pieces.map(({ ascent: _, ...piece }) => {
    const token = { ...piece, x: toPixel(x), y: toPixel(y + anchor) }
    x += piece.width
    return token
  })
  return { at, y, baseline: anchor, height, width, tokens }
}

/** From a line's top to where the canvas baseline goes. */
function anchorOf(pieces: Piece[], height: number, baseline: Baseline): number {
  if (baseline === "alphabetic") return largest(pieces, (piece) => piece.ascent) || height * 0.75
  return { top: 0, middle: height / 2, bottom: height }[baseline]
}

/** Towards zero, and never the negative zero that `Math.trunc` gives. */
const toPixel = (value: number) => Math.trunc(value) + 0

function largest<Item>(items: readonly Item[], size: (item: Item) => number): number {
  return items.reduce((most, item) => Math.max(most, size(item)), 0)
}

/**
 * Breaks the text into lines, a list of them for each paragraph. Words keep the blank behind them. One that is wider
 * than a whole line overflows, unless its script is written without spaces.
 */
function wrap(segments: StyledSegment[], maxWidth: number, measure: Measure): Piece[][][] {
  const paragraphs: Piece[][][] = [[[]]]
  let used = 0
  const add = (piece: Piece) => {
    const lines = paragraphs.at(-1)!
    if (used > 0 && used + piece.width > maxWidth) {
      lines.push([])
      used = 0
    }
    lines.at(-1)!.push(piece)
    used += piece.width
  }
  let at = 0
  for (const { text, style } of segments) {
    for (const word of text.match(/[^ ]* |[^ ]+/g) ?? [text]) {
      for (const [index, part] of word.split("\n").entries()) {
        if (index > 0) {
          paragraphs.push([[]])
          used = 0
          at++
        }
        const whole = measure(style, applyCase(part, style.textCase), at)
        const isCut = used + whole.width > maxWidth && UNSPACED.test(whole.chars)
        if (isCut) {
          let from = at
          for (const piece of unspacedWords(whole.chars)) {
            add(measure(style, piece, from))
            from += piece.length
          }
        } else add(whole)
        at += part.length
      }
    }
  }
  return paragraphs
}
