// The order in which a paragraph is seen: Arabic and Hebrew from right to left, the numbers and Latin words
// within them from left to right.
import createBidi, { type Bidi } from "bidi-js"

/** Characters drawn in one go, in one style. */
export type Run = {
  chars: string
  /** Where they begin in the content, in UTF-16 units. */
  at: number
  width: number
  rtl?: true
}

const RTL = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC\u200F\u202B\u202E\u2067\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]/u

/** Its tables take a moment to build, and most projects never need them. */
let engine: Bidi | undefined

/**
 * The runs of a paragraph's lines from left to right on screen. A run that holds both directions is cut, and its
 * parts are measured anew. Without right-to-left text the lines come back as they are.
 */
export function visualOrder<R extends Run>(lines: R[][], measure: (run: R, chars: string) => number): R[][] {
  const text = lines.flatMap((runs) => runs.map((run) => run.chars)).join("")
  if (!RTL.test(text)) return lines
  engine ??= createBidi()
  const units = eachUnitByItself(text)
  const embedding = engine.getEmbeddingLevels(units)
  let start = 0
  return lines.map((runs) => {
    const owners = runs.flatMap((run) => Array<R>(run.chars.length).fill(run))
    const begins = new Map(owners.map((run, at) => [run, at] as const).reverse())
    if (owners.length === 0) return runs
    const lineStart = start
    start += owners.length
    // A blank at the line's end hangs past it, so that it never pushes right-to-left words inwards.
    const length = text.slice(lineStart, start).trimEnd().length
    const order = Array.from({ length }, (_, at) => at)
    for (const [from, to] of engine!.getReorderSegments(units, embedding, lineStart, lineStart + length - 1)) {
      reverse(order, from! - lineStart, to! - lineStart)
    }
    const levels = embedding.levels.subarray(lineStart, start)
    return stretches(order, (a, b) => owners[a] === owners[b] && levels[a] === levels[b]).map(([from, to]) => {
      const run = owners[from]!
      const chars = text.slice(lineStart + from, lineStart + to + 1)
      const width = chars.length === run.chars.length ? run.width : measure(run, chars)
      const at = run.at + from - begins.get(run)!
      return { ...run, chars, at, width, rtl: levels[from]! % 2 === 1 || undefined }
    })
  })
}

function reverse(order: number[], from: number, to: number): void {
  for (; from < to; from++, to--) [order[from], order[to]] = [order[to]!, order[from]!]
}

/** Cuts the order into stretches of neighbours that belong together, each as its lowest and highest place. */
function stretches(order: number[], belong: (a: number, b: number) => boolean): [number, number][] {
  const found: [number, number][] = []
  for (const [index, at] of order.entries()) {
    const before = order[index - 1]
    const last = found.at(-1)
    if (last && before !== undefined && Math.abs(at - before) === 1 && belong(before, at)) {
      last[0] = Math.min(last[0], at)
      last[1] = Math.max(last[1], at)
    } else found.push([at, at])
  }
  return found
}

/**
 * The engine reads UTF-16 units and takes half a pair for a Latin letter, which would turn a line around that
 * begins with an emoji. Stand-ins of the same direction and length take the pairs' place.
 */
function eachUnitByItself(text: string): string {
  return text.replace(/[\u{10000}-\u{10FFFF}]/gu, (pair) => {
    if (RTL.test(pair)) return "\u05D0\u05D0"
    return /\p{Extended_Pictographic}|\p{Emoji_Modifier}/u.test(pair) ? "\u2605\u2605" : pair
  })
}
