/*
 * Checks the layout by exact numbers, with a stub context in place of a canvas, so that no
 * installed font can move a result. The helpers run `layoutText` on one plain style and reduce its
 * lines to short strings, or hand over ranges built from scene nodes. The cases go from wrapping
 * and reading direction through ranges to alignment within a box.
 */
import { expect, test } from "vitest"
import { SceneNode } from "../scene/node"
import { type LayoutBox, layoutText } from "./layout"
import type { StyledRange } from "./segments"
import type { TextContext, TextStyle } from "./style"

/** Measures ten pixels for each UTF-16 unit. */
const context = {
  save() {},
  restore() {},
  // Ascent and descent add up to a line height of 10 at any font size, so larger text in a range
  // changes neither widths nor heights here.
  measureText: (text: string) => ({
    width: text.length * 10,
    fontBoundingBoxAscent: 8,
    fontBoundingBoxDescent: 2,
  }),
} as unknown as TextContext

const plain: TextStyle = {
  fontFamily: "Inter",
  fontSize: 10,
  fontWeight: "400",
  fontStyle: "normal",
  letterSpacing: 0,
  textCase: "original",
}

const layout = (content: string, box: LayoutBox = {}, ranges: StyledRange[] = []) =>
  layoutText(context, content, plain, ranges, box)

/** Each line's runs as "text@x", those from right to left marked with "<". */
const seen = (content: string, box?: LayoutBox) =>
  layout(content, box).lines.map((line) =>
    line.tokens.map(({ chars, x, rtl }) => `${chars}@${x}${rtl ? "<" : ""}`).join("|"),
  )

// A newline takes one unit of its own: in "one\n\ntwo" the empty line begins at 4 and "two" at 5.
test.each([
  ["wrapped", "Hello big world", 100, ["0 Hello |6 big ", "10 world"]],
  ["on lines of their own", "one\n\ntwo", undefined, ["0 one", "4 ", "5 two"]],
  ["in both directions", "שלום a b", undefined, ["5 a |7 b|0 שלום "]],
  ["cut without spaces", "日本語です日本語です", 60, ["0 日本語|3 です", "5 日本語|8 です"]],
])("runs know where they begin in the text: %s", (_name, content, width, expected) => {
  const lines = layout(content, { width }).lines
  expect(lines.map(({ tokens }) => tokens.map(({ at, chars }) => `${at} ${chars}`).join("|"))).toEqual(expected)
  // Tokens stand in screen order, so the first one needn't hold the line's start. In the mixed
  // line they begin at 5, 7 and 0, and the line at 0.
  expect(lines.map(({ at }) => at)).toEqual(expected.map((line) => Math.min(...line.split("|").map(Number.parseFloat))))
})

// Widths follow from the units: "Hello " takes 60, so "big " begins at 60 and "world" at 100. An
// emoji or an Adlam letter is two units, thus 20 wide.
test.each([
  ["words keep their blank", "Hello big world", undefined, ["Hello @0|big @60|world@100"]],
  ["a wide word overflows", "to Donaudampfschifffahrt", 100, ["to @0", "Donaudampfschifffahrt@0"]],
  ["a script without spaces stays whole where it fits", "日本語です", 200, ["日本語です@0"]],
  ["Arabic wraps, its blank hanging", "واحد اثنان ثلاثة", 120, ["اثنان@0<|واحد @50<", "ثلاثة@0<"]],
  ["Latin inside Arabic", "مرحبا world", undefined, ["world@0|مرحبا @50<"]],
  ["Arabic inside Latin", "say مرحبا 12 now", undefined, ["say @0|12@40|مرحبا @60<| @120|now@130"]],
  ["an emoji before Arabic", "😀 مرحبا world", undefined, ["world@0|مرحبا @50<|😀 @110<"]],
  ["Adlam, beyond the basic plane", "𞤀𞤁 𞤂", undefined, ["𞤂@0<|𞤀𞤁 @20<"]],
  ["an empty line", "a\n\nb", undefined, ["a@0", "@0", "b@0"]],
])("%s", (_name, content, width, expected) => {
  expect(seen(content, { width })).toEqual(expected)
})

test("a long sentence without spaces wraps between words, its marks never first", () => {
  const sentence = "今日はとても天気がいいので、散歩に行きました。明日も晴れるでしょう。"
  const { lines } = layout(sentence, { width: 200 })
  // With a single line the check on leading marks would say nothing about wrapping.
  expect(lines.length).toBeGreaterThan(1)
  expect(lines.map((line) => line.tokens.map((token) => token.chars).join("")).join("")).toBe(sentence)
  for (const line of lines) {
    expect(line.width).toBeLessThanOrEqual(200)
    expect(line.tokens[0]!.chars).not.toMatch(/^[。、]/)
  }
})

const range = (props: Record<string, unknown>, ...children: SceneNode[]): StyledRange => {
  const node = new SceneNode("textRange")
  node.children = children
  return [node, props]
}

const node = (tag: string, props: Record<string, unknown> = {}) => Object.assign(new SceneNode(tag), { props })

test("ranges restyle their stretch, the later one winning on what it sets", () => {
  const paint = node("solidPaint")
  const { tokens } = layout("abcdef", {}, [
    range({ start: 1, end: 4, fill: "red", fontSize: 20 }, node("stroke", { width: 2 }), paint),
    range({ start: 3, end: 99, color: "blue", fontSize: "big", textCase: "upper" }, node("stroke", { hidden: true })),
  ])
  // The ranges cut at 1, 3 and 4, the end of 99 being held to 6. On "D" both apply: blue wins over
  // red, but the size stays 20 because "big" is no number, and the hidden stroke doesn't replace
  // the visible one.
  expect(tokens.map(({ chars, style }) => [chars, style])).toEqual([
    ["a", plain],
    ["bc", { ...plain, color: "red", fontSize: 20, strokes: [{ width: 2 }], paints: [paint] }],
    ["D", { ...plain, color: "blue", fontSize: 20, textCase: "upper", strokes: [{ width: 2 }], paints: [paint] }],
    ["EF", { ...plain, color: "blue", textCase: "upper" }],
  ])
})

test("a range that begins or ends within an emoji leaves it whole", () => {
  // Units 2 and 4 are the second halves of the two emoji. Both ends step back by one, so the range
  // covers 1 to 3, which is the first emoji alone.
  const { tokens } = layout("a😀👍b", {}, [range({ start: 2, end: 4, fill: "red" })])
  expect(tokens.map(({ chars, style }) => [chars, style.color])).toEqual([
    ["a", undefined],
    ["😀", "red"],
    ["👍b", undefined],
  ])
})

// Unknown names fall back to top and left, and a leading that isn't positive to 1. In the middle
// row the block is 10 * 2 + 10 = 30 high and begins at 35. Its baselines lie half a line lower, at
// 40 and, 20 further down, at 60.
test.each([
  ["top", "left", 1, [0, 0], [0, 10]],
  ["hanging", "justify", -3, [0, 0], [0, 10]],
  ["middle", "center", 2, [20, 40], [35, 60]],
  ["bottom", "right", 1, [40, 90], [70, 100]],
  ["alphabetic", "left", 1, [0, 8], [0, 18]],
])("two lines, %s and %s, %d apart", (textBaseline, textAlign, leading, first, second) => {
  const { tokens, blockHeight } = layout("abcdef\nghi", { width: 100, height: 100, textBaseline, textAlign, leading })
  expect(tokens.map(({ x, y }) => [x, y])).toEqual([first, second])
  expect(blockHeight).toBe(leading === 2 ? 30 : 20)
})

test("a line wider than its centred box begins left of it", () => {
  // (75 - 110) / 2 is -17.5, which is cut towards zero to -17, where rounding down would give -18.
  expect(layout("abcdefghijk", { width: 75, textAlign: "center" }).tokens[0]!.x).toBe(-17)
})
