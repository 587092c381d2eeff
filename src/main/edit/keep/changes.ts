// How a written `keep` list turns into another one with the smallest change of its text.

import type { types as t } from "@babel/core"
import { literalText } from "../literal"
import type { SourceFile } from "../source/file"
import { indentationAt, isBlank, lineStart, nextLine } from "../source/layout"
import { applySplices, insertion, type Splice } from "../source/splice"
import { SourceTree } from "../source/tree"
import { type Range, rangeOf } from "./list"

/** A range to be written, and what goes behind it on its line. */
export interface Wanted {
  range: Range
  comment: string
}

/** A range of the list as it is written. */
interface Entry {
  range: Range
  node: t.Node
}

/** Between two ranges that stay: the entries that go and the ranges that come. */
interface Gap {
  before?: Entry
  gone: Entry[]
  come: Wanted[]
}

/** The changes after which the list holds the wanted ranges. Those that stay keep their text and their comments. */
export function listChanges(file: SourceFile, list: t.ArrayExpression, wanted: readonly Wanted[]): Splice[] {
  const { text } = file.tree
  const written = file.tree.source(list)
  const entries = list.elements.map((node) => readEntry(file.tree, node))
  if (entries.length > 0 && /\n|\/\*/.test(written)) {
    const changes = gaps(entries, wanted).flatMap((gap) => gapChanges(text, file.lineBreak, gap, entries[0]!))
    if (readsAs(wanted, written, changes, list.start!)) return changes
  }
  const commented = wanted.map(({ range, comment }) => {
    const same = entries.find((entry) => isSame(entry.range, range))
    return { range, comment: comment || (same ? lineOf(text, same).comment : "") }
  })
  const isLong = commented.length > 3 || commented.some(({ comment }) => comment)
  const next = isLong
    ? longList(commented, file, indentationAt(text, list.start!))
    : `[${commented.map(rangeText).join(", ")}]`
  return [{ start: list.start!, end: list.end!, text: next }]
}

/** A list with a line for each range. */
export function longList(
  wanted: readonly Wanted[],
  { lineBreak, indentUnit }: SourceFile,
  indentation: string,
): string {
  const lines = wanted.map((each) => `${lineBreak}${indentation}${indentUnit}${lineText(each)}`)
  return `[${lines.join("")}${lineBreak}${indentation}]`
}

const rangeText = ({ range }: Wanted) => literalText(range, 3)
const lineText = (wanted: Wanted) => `${rangeText(wanted)},${wanted.comment}`

function readEntry(tree: SourceTree, node: t.Node | null): Entry {
  const range = rangeOf(node)
  if (node && range) return { node, range }
  const entry = node ? tree.source(node) : ""
  throw new Error(
    `keep entry ${entry} is not a plain [in, out] pair of numbers, so it cannot be edited in place. Write each range as two numbers`,
  )
}

/** Ranges are written with three decimals. */
function isSame(a: Range, b: Range): boolean {
  return Math.abs(a[0] - b[0]) < 0.0005 && Math.abs(a[1] - b[1]) < 0.0005
}

function gaps(entries: readonly Entry[], wanted: readonly Wanted[]): Gap[] {
  const isSameAt = (index: number) => {
    const [entry, next] = [entries.at(index), wanted.at(index)]
    return !!entry && !!next && isSame(entry.range, next.range)
  }
  let [head, tail] = [0, 0]
  while (isSameAt(head)) head++
  while (head + tail < Math.min(entries.length, wanted.length) && isSameAt(-1 - tail)) tail++

  // Only what lies between is compared each with each: a long list changes in few places.
  const middle = gapsBetween(entries.slice(head, entries.length - tail), wanted.slice(head, wanted.length - tail))
  middle[0]!.before = entries[head - 1]
  return middle
}

function gapsBetween(entries: readonly Entry[], wanted: readonly Wanted[]): [Gap, ...Gap[]] {
  const shared = commonLengths(entries, wanted)
  const found: [Gap, ...Gap[]] = [{ gone: [], come: [] }]
  let [i, j] = [0, 0]
  while (i < entries.length || j < wanted.length) {
    const [entry, next] = [entries[i], wanted[j]]
    if (entry && next && isSame(entry.range, next.range)) {
      found.push({ before: entry, gone: [], come: [] })
      i++
      j++
    } else if (entry && (!next || shared[i + 1]![j]! >= shared[i]![j + 1]!)) {
      found.at(-1)!.gone.push(entry)
      i++
    } else {
      found.at(-1)!.come.push(next!)
      j++
    }
  }
  return found
}

/** For every two rests of the lists, how many ranges they have in common in the same order. */
function commonLengths(entries: readonly Entry[], wanted: readonly Wanted[]): Uint32Array[] {
  const lengths = Array.from({ length: entries.length + 1 }, () => new Uint32Array(wanted.length + 1))
  for (let i = entries.length - 1; i >= 0; i--) {
    for (let j = wanted.length - 1; j >= 0; j--) {
      lengths[i]![j] = isSame(entries[i]!.range, wanted[j]!.range)
        ? lengths[i + 1]![j + 1]! + 1
        : Math.max(lengths[i + 1]![j]!, lengths[i]![j + 1]!)
    }
  }
  return lengths
}

function gapChanges(text: string, lineBreak: string, { before, gone, come }: Gap, first: Entry): Splice[] {
  const replaced = gone.slice(0, come.length)
  const added = come.slice(gone.length)
  const last = replaced.at(-1) ?? before
  return [
    // Of what goes in at one place, a missing comma comes first, then a comment, then further lines.
    ...(added.length > 0 && last ? missingComma(text, last) : []),
    ...replaced.flatMap((entry, index) => replacement(text, entry, come[index]!)),
    ...gone.slice(come.length).map((entry) => removal(text, entry)),
    ...(added.length > 0
      ? [last ? additionAfter(text, lineBreak, last, added) : additionBefore(text, lineBreak, first, added)]
      : []),
  ]
}

/** What stands around an entry on its line. */
function lineOf(text: string, { node }: Entry) {
  const start = lineStart(text, node.start!)
  const rest = text.slice(node.end!, nextLine(text, node.end!))
  const [, comma = ""] = /^([ \t]*,)?/.exec(rest)!
  const afterComma = node.end! + comma.length
  const tail = /^([ \t]*(?:\/\/.*|\/\*.*\*\/)?)[ \t]*\r?\n?$/.exec(rest.slice(comma.length))
  const isAlone = tail !== null && isBlank(text.slice(start, node.start!))
  return { start, hasComma: comma !== "", afterComma, comment: tail?.[1] ?? "", isLast: tail !== null, isAlone }
}

function missingComma(text: string, entry: Entry): Splice[] {
  const { isAlone, hasComma } = lineOf(text, entry)
  return isAlone && !hasComma ? [insertion(entry.node.end!, ",")] : []
}

function replacement(text: string, entry: Entry, next: Wanted): Splice[] {
  const { start, end } = entry.node
  const { afterComma, comment, isLast } = lineOf(text, entry)
  const range = { start: start!, end: end!, text: rangeText(next) }
  if (!next.comment || !isLast) return [range]
  return [range, { start: afterComma, end: afterComma + comment.length, text: next.comment }]
}

function removal(text: string, entry: Entry): Splice {
  const { start, isAlone, isLast, afterComma } = lineOf(text, entry)
  if (isAlone) return { start, end: nextLine(text, afterComma), text: "" }
  if (isLast) return { start: text.slice(0, entry.node.start!).trimEnd().length, end: afterComma, text: "" }
  return { start: entry.node.start!, end: afterComma + /^[ \t]*/.exec(text.slice(afterComma))![0].length, text: "" }
}

function additionAfter(text: string, lineBreak: string, entry: Entry, added: readonly Wanted[]): Splice {
  const { isAlone, afterComma, comment } = lineOf(text, entry)
  if (!isAlone) return insertion(entry.node.end!, added.map((next) => `, ${rangeText(next)}`).join(""))
  const indentation = lineBreak + indentationAt(text, entry.node.start!)
  return insertion(afterComma + comment.length, added.map((next) => indentation + lineText(next)).join(""))
}

function additionBefore(text: string, lineBreak: string, entry: Entry, added: readonly Wanted[]): Splice {
  const { isAlone, start } = lineOf(text, entry)
  if (!isAlone) return insertion(entry.node.start!, added.map((next) => `${rangeText(next)}, `).join(""))
  const indentation = indentationAt(text, start)
  return insertion(start, added.map((next) => indentation + lineText(next) + lineBreak).join(""))
}

/** Lists can be written in more ways than the changes know, such as with commas at the start of lines. */
function readsAs(wanted: readonly Wanted[], written: string, changes: readonly Splice[], offset: number): boolean {
  const inside = changes.map(({ start, end, text }) => ({ start: start - offset, end: end - offset, text }))
  try {
    const [statement] = new SourceTree(`(${applySplices(written, inside)})`, "keep.tsx").ast.program.body
    const list = statement?.type === "ExpressionStatement" && statement.expression
    const ranges = list && list.type === "ArrayExpression" ? list.elements.map(rangeOf) : []
    return ranges.length === wanted.length && ranges.every((range, i) => range && isSame(range, wanted[i]!.range))
  } catch {
    return false
  }
}
