/*
 * Pins how written weights are read, how faces are named and sorted, and which props a face leaves
 * out because they count anyway.
 */
import { expect, test } from "vitest"
import type { FontFamily } from "../../../../shared/fonts/fonts"
import { styleName, styleOptions, styleProps, weightOf } from "./font-styles"

const face = (weight: number, style: "normal" | "italic" = "normal") => ({ weight, style })
/**
 * The variants stand out of order, so the expected options also prove the sorting: by weight, and
 * upright before italic at 500.
 */
const futura: FontFamily = {
  family: "Futura",
  variants: [face(700), face(500, "italic"), face(500)].map((one) => ({ ...one, source: "system" })),
}

// 350 rounds to 400 and takes the name Regular, but the short name Italic needs exactly 400. 1100
// has no name and shows as its number.
test.each([
  [400, "normal", "Regular"],
  [400, "italic", "Italic"],
  [350, "italic", "Regular Italic"],
  [800, "italic", "Extra Bold Italic"],
  [1100, "normal", "1100"],
] as const)("%d %s is called %s", (weight, style, name) => {
  expect(styleName({ weight, style })).toBe(name)
})

// Zero is no weight, so it gives way to the fallback just as undefined does.
test.each([
  ["bold", undefined, 700],
  ["normal", 600, 400],
  [undefined, 600, 600],
  ["700", undefined, 700],
  [0, 500, 500],
])("the written weight %j, or else %j, is %d", (value, fallback, weight) => {
  expect(weightOf(value, fallback)).toBe(weight)
})

test("the written face is offered though the family lacks it", () => {
  expect(styleOptions(futura, face(400)).map(styleName)).toEqual(["Regular", "Medium", "Medium Italic", "Bold"])
  expect(styleOptions(undefined, face(700, "italic")).map(styleName)).toEqual(["Regular", "Bold Italic"])
})

test("a face writes nothing of what draws anyway", () => {
  expect(styleProps(face(400))).toEqual({ fontWeight: undefined, fontStyle: undefined })
  expect(styleProps(face(700, "italic"))).toEqual({ fontWeight: 700, fontStyle: "italic" })
  expect(styleProps(face(600), 600)).toEqual({ fontWeight: undefined, fontStyle: undefined })
})
