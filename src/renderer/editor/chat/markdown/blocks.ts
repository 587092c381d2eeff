/*
 * Turns Markdown text into a list of blocks, each with the lines it came from. `readBlocks` walks
 * the lines and skips blank ones; `readBlock` picks the kind from the first line and hands over to
 * a reader, which returns the block and the index after its last line. Quotes and lists strip
 * their marks and send the inner lines through `readBlocks` again, one level deeper. Text within a
 * line is left to `inline`.
 */
import { type Inline, inline } from "./inline"

export type Align = "left" | "center" | "right" | undefined

export type Block =
  | { tag: "p"; c: Inline[] }
  | { tag: "h"; level: number; c: Inline[] }
  /** `open` until its end has come. */
  | { tag: "code"; lang: string; v: string; open: boolean }
  | { tag: "list"; ordered: boolean; start: number; items: Block[][] }
  | { tag: "quote"; c: Block[] }
  | { tag: "hr" }
  | { tag: "table"; head: Inline[][]; align: Align[]; rows: Inline[][][] }

/** A block with the lines that it was read from: as long as they are the same, so is what was drawn. */
export interface Part {
  raw: string
  block: Block
}

/**
 * The rest of the line may hold no backtick, so a line like ```a``` is not taken for the start of
 * a block.
 */
const FENCE = /^ {0,3}(`{3,}|~{3,})\s*([^`\s]*)[^`]*$/
/**
 * A blank must follow the signs: "#tag" is a paragraph, while "#" alone is an empty heading.
 */
const HEADING = /^ {0,3}(#{1,6})(?:\s+(.*))?$/
const RULE = /^ {0,3}([-*_])(?:\s*\1){2,}\s*$/
const QUOTE = /^ {0,3}> ?/
const ITEM = /^( *)([-*+]|\d{1,9}[.)])(?:\s+(.*))?$/
const TABLE_RULE = /^\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?$/

const isBlank = (line: string | undefined) => line === undefined || line.trim() === ""
/**
 * A line with a bar is a table only if a rule such as "|:--|--:|" follows, which is why the
 * callers pass the next line too.
 */
const isTable = (line: string, next: string | undefined) =>
  line.includes("|") && next !== undefined && TABLE_RULE.test(next.trim())
const startsBlock = (line: string, next: string | undefined) =>
  [FENCE, HEADING, RULE, QUOTE, ITEM].some((shape) => shape.test(line)) || isTable(line, next)

/** Reads a message that may still be growing. */
export function parseMarkdown(text: string): Part[] {
  return readBlocks(text.replace(/\r\n?/g, "\n").split("\n"))
}

/**
 * `end` is the first line not read. It must lie beyond the start, or the loop in `readBlocks`
 * would never finish.
 */
type Read = readonly [block: Block, end: number]

/** What lies deeper in quotes and lists is plain text: nobody reads it, and it could go down without end. */
const DEEPEST = 12

function readBlocks(lines: readonly string[], depth = 0): Part[] {
  const parts: Part[] = []
  // The message itself is depth 0, so depths up to 12 are parsed and 13 comes out as one
  // paragraph.
  if (depth > DEEPEST) return [{ raw: "", block: { tag: "p", c: [{ tag: "text", v: lines.join("\n") }] } }]
  let at = 0
  while (at < lines.length) {
    if (isBlank(lines[at])) {
      at++
      continue
    }
    const [block, end] = readBlock(lines, at, depth)
    parts.push({ raw: lines.slice(at, end).join("\n"), block })
    at = end
  }
  return parts
}

const blocksOf = (lines: readonly string[], depth: number) => readBlocks(lines, depth + 1).map(({ block }) => block)

function readBlock(lines: readonly string[], at: number, depth: number): Read {
  const line = lines[at]!
  const [, fence, lang] = FENCE.exec(line) ?? []
  if (fence) return readCode(lines, at, fence, lang!.toLowerCase())
  const [, signs, title = ""] = HEADING.exec(line) ?? []
  // Closing signs are dropped only after a blank: "## Title ##" gives "Title", but "C#" keeps its
  // sign.
  if (signs) return [{ tag: "h", level: signs.length, c: inline(title.replace(/(^|\s)#+\s*$/, "").trim()) }, at + 1]
  // Must come before the list test, as "- - -" has the shape of an item too.
  if (RULE.test(line)) return [{ tag: "hr" }, at + 1]
  if (QUOTE.test(line)) return readQuote(lines, at, depth)
  if (ITEM.test(line)) return readList(lines, at, depth)
  if (isTable(line, lines[at + 1])) return readTable(lines, at)
  let end = at + 1
  // A paragraph needs no blank line after it: a heading, list or other block ends it.
  while (!isBlank(lines[end]) && !startsBlock(lines[end]!, lines[end + 1])) end++
  return [{ tag: "p", c: inline(lines.slice(at, end).join("\n")) }, end]
}

function readCode(lines: readonly string[], at: number, fence: string, lang: string): Read {
  // The number of code lines before the closing fence, or -1. With the fence at 0, one line of
  // code and the end at 2, this is 1, `end` is 2 and reading goes on at 3.
  const length = lines.slice(at + 1).findIndex((line) => isClosing(line, fence))
  const end = length < 0 ? lines.length : at + 1 + length
  const v = lines.slice(at + 1, end).join("\n")
  return [{ tag: "code", lang, v, open: length < 0 }, length < 0 ? end : end + 1]
}

function isClosing(line: string, fence: string): boolean {
  const mark = line.trim()
  // The closing mark has the same sign and at least the same length: four backticks close three,
  // but "```js" closes nothing.
  return mark.length >= fence.length && mark === fence[0]!.repeat(mark.length)
}

function readQuote(lines: readonly string[], at: number, depth: number): Read {
  let end = at
  // A line without the sign still belongs to the quote unless it is blank or starts a block.
  while (!isBlank(lines[end]) && (QUOTE.test(lines[end]!) || !startsBlock(lines[end]!, lines[end + 1]))) end++
  return [
    {
      tag: "quote",
      c: blocksOf(
        lines.slice(at, end).map((line) => line.replace(QUOTE, "")),
        depth,
      ),
    },
    end,
  ]
}

function readList(lines: readonly string[], at: number, depth: number): Read {
  const isOrdered = (bullet: string) => /\d/.test(bullet)
  const [, blanks = "", first = ""] = ITEM.exec(lines[at]!)!
  const ordered = isOrdered(first)
  const base = blanks.length
  const items: string[][] = []
  /** How far in the current item's own lines begin, known from the first of them. */
  let inner: number | undefined
  let widest = 0
  /** The fence of code that has not ended yet. */
  let fence: string | undefined
  let end = at
  for (; end < lines.length; end++) {
    const line = lines[end]!
    const indent = /^ */.exec(line)![0].length
    // Inside a fence a line like "- x" is code, not a new item.
    const [, , bullet = "", text = ""] = (!fence && ITEM.exec(line)) || []
    // Deeper bullets are not items here. They become lines of the current item and turn into a
    // nested list when it is read.
    if (bullet && indent <= base + 1 && isOrdered(bullet) === ordered) {
      items.push([text])
      inner = undefined
      // Where text begins after the bullet: 2 for "- a", 4 for "10. a". It caps `inner`, so
      // further indentation, as in code, is kept.
      widest = indent + bullet.length + 1
      fence = FENCE.exec(text)?.[1]
      continue
    }
    if (isBlank(line)) {
      const next = lines[end + 1]
      // After a blank line the list goes on with an indented line or a bullet at the list's own
      // indentation.
      const goesOn = next !== undefined && (/^\s{2,}\S/.test(next) || ITEM.exec(next)?.[1]?.length === base)
      if (!goesOn) {
        // Code may have more blank lines than one.
        const later = fence ? nextWords(lines, end) : undefined
        if (later === undefined || !/^\s{2}/.test(lines[later]!)) break
        items.at(-1)!.push(...lines.slice(end, later).map(() => ""))
        end = later - 1
        continue
      }
    } else if (indent < 2 && !/^\t/.test(line) && startsBlock(line, lines[end + 1])) break
    else inner ??= Math.min(indent, widest)
    // Takes off the item's indentation, but never more than the blanks this line has.
    const own = line.slice(Math.min(indent, inner ?? 0))
    items.at(-1)!.push(own)
    if (!fence) fence = FENCE.exec(own)?.[1]
    else if (isClosing(own, fence)) fence = undefined
  }
  const start = ordered ? Number.parseInt(first, 10) : 1
  return [{ tag: "list", ordered, start, items: items.map((item) => blocksOf(item, depth)) }, end]
}

/** The next line that isn't blank. */
function nextWords(lines: readonly string[], at: number): number | undefined {
  let next = at
  while (next < lines.length && isBlank(lines[next])) next++
  return next < lines.length ? next : undefined
}

function readTable(lines: readonly string[], at: number): Read {
  // A bar after a backslash doesn't split, and appears as a plain bar. The outer bars go first, or
  // they would add empty cells.
  const cellsOf = (line: string) =>
    line
      .trim()
      .replace(/^\|/, "")
      .replace(/(?<!\\)\|$/, "")
      .split(/(?<!\\)\|/)
      .map((cell) => cell.trim().replaceAll("\\|", "|"))
  const head = cellsOf(lines[at]!)
  const rules = cellsOf(lines[at + 1]!)
  let end = at + 2
  while (!isBlank(lines[end]) && lines[end]!.includes("|")) end++
  const rows = lines.slice(at + 2, end).map((line) => {
    const cells = cellsOf(line)
    // The head sets the number of columns: missing cells become empty, surplus ones are dropped.
    return head.map((_, column) => inline(cells[column] ?? ""))
  })
  const align = head.map((_, column) => alignOf(rules[column]))
  return [{ tag: "table", head: head.map((cell) => inline(cell)), align, rows }, end]
}

function alignOf(rule = ""): Align {
  if (rule.endsWith(":")) return rule.startsWith(":") ? "center" : "right"
  return rule.startsWith(":") ? "left" : undefined
}
