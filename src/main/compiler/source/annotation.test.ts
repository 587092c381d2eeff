import { expect, test } from "vitest"
import { parseAnnotation, prettify } from "./annotation"

test.each([
  [" @inspect number", { type: "number" }],
  ["* @inspect number min=0 max=10 ", { type: "number", min: 0, max: 10 }],
  [
    '*\n * @inspect select\n *   options="a, b,,c"\n * label="My mode"\n ',
    { type: "select", options: ["a", "b", "c"], label: "My mode" },
  ],
  ['@inspect color path="Look/Shadows//Hue"', { type: "color", group: "Look / Shadows", label: "Hue" }],
  ["@inspect font path=Hue", { type: "font", label: "Hue" }],
])("%j asks for a control", (comment, annotation) => {
  expect(parseAnnotation(comment)).toEqual(annotation)
})

test.each([
  ["@inspect", "@inspect needs a control type: one of number, boolean, color, text, font, select"],
  ["@inspect slider", "@inspect needs a control type: one of number, boolean, color, text, font, select"],
  ["@inspect number from 1 to 3", '@inspect: cannot read "from 1 to 3" — options are written as key=value'],
  ['@inspect text label="Open', '@inspect: cannot read "label="Open" — options are written as key=value'],
  ["@inspect number min=1 min=2", '@inspect: "min" is given twice'],
  ["@inspect text max=1", '@inspect: "max" only applies to a number'],
  ["@inspect number step=1px", '@inspect: "step" must be a number, not "1px"'],
  ['@inspect color options="a,b"', '@inspect: "options" only applies to a select'],
  ["@inspect text size=1", '@inspect: unknown option "size"'],
  ["@inspect text path=a label=b", '@inspect: "path" already names the label — drop "label"'],
  ['@inspect select options="a"', '@inspect: a select needs options to choose between, as options="a,b,c"'],
])("%j says what to write", (comment, sentence) => {
  expect(() => parseAnnotation(comment)).toThrow(new Error(sentence))
})

test.each([
  ["boxSize", "Box Size"],
  ["title_color", "Title color"],
  ["size2Big", "Size2 Big"],
])("%s is labelled %s", (name, label) => {
  expect(prettify(name)).toBe(label)
})
