/*
 * Builds the fields of a colour grade from the runtime's own lists, so that a number or curve
 * added there gets its field here. After the switch come the part's choice, its numbers and, for
 * curves only, the curves. A number steps by its last decimal, or by ten of them if its range is
 * wider than 20: with 2 decimals and 0 to 100, by 0.1.
 */
import { LOOK_LABELS, LOOKS, MASK_LABELS, MASK_VIEWS } from "../../../../runtime/grade/choices"
import { CURVE_LABELS, HUE_CURVES, TONE_CURVES } from "../../../../runtime/grade/curves"
import { GRADE_NUMBERS } from "../../../../runtime/grade/numbers"
import { GRADE_SECTIONS, type GradeSectionId } from "../../../../runtime/grade/sections"
import { animated, choice, data, flag, type Prop } from "../props/prop"

/**
 * Values and labels are paired by position, so both lists must have the same order and length.
 */
const labelled = (name: string, label: string, values: readonly string[], labels: readonly string[]) =>
  choice(name, label, values, { options: values.map((value, i) => ({ value, label: labels[i]! })) })

const CHOICES: Partial<Record<GradeSectionId, Prop>> = {
  creative: labelled("look", "Look", LOOKS, LOOK_LABELS),
  hsl: labelled("hslShowMask", "Show", MASK_VIEWS, MASK_LABELS),
}

const CURVES = [...TONE_CURVES, ...HUE_CURVES].map((name) =>
  data(name, CURVE_LABELS[name], { placeholder: "[[0, 0], [1, 1]]" }),
)

/** The parts of a colour grade, each with its switch first. */
export const GRADE_PARTS = GRADE_SECTIONS.map(({ id, title, on }) => ({
  title,
  props: [
    flag(id, "On", { usual: on }),
    ...(CHOICES[id] ? [CHOICES[id]] : []),
    ...GRADE_NUMBERS.filter(({ section }) => section === id).map(({ prop, label, min, max, fallback, decimals }) =>
      animated(prop, label, { min, max, usual: fallback, step: 10 ** -decimals * (max - min > 20 ? 10 : 1) }),
    ),
    ...(id === "curves" ? CURVES : []),
  ],
}))
