/*
 * Reads sample messages with `parseMarkdown` and `inline` and compares the outcome, for the most
 * part as short strings. `lineOf` flattens inline pieces, and `outline` builds on it for nested
 * blocks, so a whole tree fits into one expected value. Other tests cover the source text that
 * blocks keep while a reply grows, the addresses `safeHref` lets through, and the time that very
 * repetitive input takes.
 */
import { expect, test } from "vitest"
import { type Block, parseMarkdown } from "./blocks"
import { type Inline, inline, plain, safeHref } from "./inline"

const blocks = (text: string) => parseMarkdown(text).map(({ block }) => block)

/** Pieces on one line: "em(word) code(a)". */
const lineOf = (pieces: readonly Inline[]): string =>
  pieces
    .map((piece) => {
      if (piece.tag === "br") return "br"
      if (piece.tag === "text") return piece.v
      const inner = "v" in piece ? piece.v : lineOf(piece.c)
      // The address follows the label after a space. The bars from `join` show where pieces end,
      // so a text split in two by mistake would fail the comparison.
      return `${piece.tag}(${inner}${piece.tag === "link" ? ` ${piece.href}` : ""})`
    })
    .join("|")

test("a reply with everything in it", () => {
  const text = `# Title

A *word* and \`code\`
second line

- one
- two
  - inner

1. first
2. second

> quoted
on

---

| a | b |
| :- | -: |
| 1 | 2 |`
  const read = blocks(text)
  expect(read.map(({ tag }) => tag)).toEqual(["h", "p", "list", "list", "quote", "hr", "table"])
  const [, paragraph, list, numbered, , , table] = read as [Block, ...Extract<Block, { tag: never }>[]] & Block[]
  // The tag check narrows the union so that `c` can be read; with another tag the value is
  // `false`, which fails too.
  expect(paragraph!.tag === "p" && lineOf(paragraph!.c)).toBe("A |em(word)| and |code(code)|br|second line")
  expect(list!.tag === "list" && list!.items.map((item) => item.map(({ tag }) => tag))).toEqual([["p"], ["p", "list"]])
  expect(numbered).toMatchObject({ ordered: true, start: 1 })
  expect(table!.tag === "table" && [table!.align, plain(table!.rows[0]![1]!)]).toEqual([["left", "right"], "2"])
})

test("code ends with its own fence, and is open until then", () => {
  expect(blocks("```TSX\na\n```\nafter")).toMatchObject([{ lang: "tsx", v: "a", open: false }, { tag: "p" }])
  // Without a closing fence the last line break stays in `v`; the closed block above drops it.
  expect(blocks("```js\na\n")).toMatchObject([{ lang: "js", v: "a\n", open: true }])
  expect(blocks("````\n```\na\n```\n````")).toMatchObject([{ v: "```\na\n```", open: false }])
})

/** A list as its lines would be: nested items in brackets, code between bars. */
const outline = (blocks: readonly Block[]): string =>
  blocks
    .map((block) => {
      if (block.tag === "list") return `[${block.items.map(outline).join(", ")}]`
      if (block.tag === "code") return `|${block.v}|`
      return block.tag === "p" ? lineOf(block.c) : block.tag
    })
    .join(" ")

// Code in an item loses only the item's own indent: four spaces before `- y` become two, and the
// line stays code instead of starting a list.
test.each([
  ["- a\n  - b\n    - c\n    - d\n  - e\n- f", "[a [b [c, d], e], f]"],
  ["1. a\n   - b\n     - c\n2. d", "[a [b [c]], d]"],
  ["- a\n    - b\n        - c", "[a [b [c]]]"],
  ["- a\n\n  more\n- b", "[a more, b]"],
  ["- a\n  ```js\n  if (x) {\n\n\n    - y\n  }\n  ```\n- b", "[a |if (x) {\n\n\n  - y\n}|, b]"],
  ["1. a:\n   ```\n     b\n   ```\n\n2. c", "[a: |  b|, c]"],
  ["- a\nlazy\n\nafter", "[a|br|lazy] after"],
])("the list %j", (text, read) => expect(outline(blocks(text))).toBe(read))

test("what didn't change while a reply streams reads from the same lines", () => {
  const [before, after] = ["one\n\ntwo", "one\n\ntwo three"].map((text) => parseMarkdown(text).map(({ raw }) => raw))
  // `Markdown` keeps a drawn block as long as its `raw` is equal, so a changed `raw` in the first
  // block would redraw it with every addition.
  expect([before![0] === after![0], before![1] === after![1]]).toEqual([true, false])
})

// In `***d***` the outer mark closes with the last two stars, which leaves `*d*` for the inner
// call. A bare address gives back the full stop, and a closing bracket unless it opened one
// itself.
test.each([
  ["**bold** and __b__", "strong(bold)| and |strong(b)"],
  ["snake_case_name stays, 2 * 3 * 4 too", "snake_case_name stays, 2 * 3 * 4 too"],
  ["*a **b** c* ***d***", "em(a |strong(b)| c)| |strong(em(d))"],
  ["~~gone~~ \\*here\\*", "del(gone)| *here*"],
  ["``a ` b``", "code(a ` b)"],
  ["[site](https://a.b/c) <https://d.e>", "link(site https://a.b/c)| |link(https://d.e https://d.e)"],
  ["[**see https://d.e**](https://a.b/c)", "link(strong(see https://d.e) https://a.b/c)"],
  ["See HTTPS://a.b/c.", "See |link(HTTPS://a.b/c HTTPS://a.b/c)|."],
  ["See https://a.b/Cut_(film).", "See |link(https://a.b/Cut_(film) https://a.b/Cut_(film))|."],
  ["(see https://a.b/c)", "(see |link(https://a.b/c https://a.b/c)|)"],
  ["[Cut](https://a.b/Cut_(film)) on", "link(Cut https://a.b/Cut_(film))| on"],
  ["[no link] here", "[no link] here"],
])("%s", (text, pieces) => expect(lineOf(inline(text))).toBe(pieces))

test.each([
  ["HTTPS://a.b", "https://a.b"],
  ["javascript:alert(1)", undefined],
  ["file:///etc/passwd", undefined],
  ["mailto:a@b.c", undefined],
])("%s leads to %s", (target, href) => expect(safeHref(target)).toBe(href))

// The inline signs here open something that never closes. Searching the rest of the text anew from
// each of 50,000 would take time that grows with the square of the length; `missing` and the
// limits in `LINK` prevent that.
test.each(["[", "*a ", "`", "**a", "_a ", "[a](b", "| a ", "> ", "1. ", "~~a ", "<https://"])(
  "a long text of %j is read in no time",
  (piece) => {
    const startedMs = performance.now()
    parseMarkdown(piece.repeat(50_000))
    expect(performance.now() - startedMs).toBeLessThan(5000)
  },
)
