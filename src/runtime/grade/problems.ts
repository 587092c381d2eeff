/*
 * Checks the props written on a colour grade and words a message for each one it can't take as
 * written. gradeProblems passes over unset props and those that aren't the grade's own, and hands
 * the rest to problem. That looks the name up among numbers, switches, curves and choices in turn,
 * and tests the value by the rule of the first group that has it.
 */
import { clamp } from "../../shared/numbers"
import { nearest } from "../../shared/text/nearest"
import type { Props } from "../scene/node"
import { LOOKS, MASK_VIEWS } from "./choices"
import { HUE_CURVES, isPoint, TONE_CURVES } from "./curves"
import { GRADE_NUMBER } from "./numbers"
import { GRADE_SECTIONS } from "./sections"

/** Props that every paint has. */
const PAINT_PROPS: ReadonlySet<string> = new Set(["id", "name", "hidden", "opacity", "blendMode"])
const SWITCHES: ReadonlySet<string> = new Set(GRADE_SECTIONS.map(({ id }) => id))
const CURVES: ReadonlySet<string> = new Set([...TONE_CURVES, ...HUE_CURVES])
const CHOICES = new Map<string, readonly unknown[]>([
  ["look", LOOKS],
  ["hslShowMask", MASK_VIEWS],
])

/** One sentence for each value that the grade reads otherwise than it is written. */
export function gradeProblems(props: Readonly<Props>): string[] {
  return Object.entries(props).flatMap(([prop, value]) => {
    const isOurs = prop.startsWith("__") || PAINT_PROPS.has(prop)
    // An undefined answer becomes an empty list, which flatMap drops, so a sound prop leaves no
    // gap.
    return isOurs || value === undefined || value === null ? [] : (problem(prop, value) ?? [])
  })
}

function problem(prop: string, value: unknown): string | undefined {
  const number = GRADE_NUMBER.get(prop)
  if (number) {
    const { min, max, fallback } = number
    // Number.isFinite converts nothing, so the string "5" is reported just as NaN and Infinity
    // are.
    if (!Number.isFinite(value)) return `${prop} must be a number from ${min} to ${max}; the grade uses ${fallback}`
    const used = clamp(value as number, min, max)
    return used === value ? undefined : `${prop} is ${value}, outside ${min} to ${max}; the grade uses ${used}`
  }
  if (SWITCHES.has(prop)) {
    if (typeof value === "boolean") return undefined
    return `${prop} switches its section on or off, so write ${prop}={true} or ${prop}={false}`
  }
  if (CURVES.has(prop)) {
    // An empty list passes, since every holds for no points. isPoint goes first, so that
    // point.every runs only on what it accepted.
    const isCurve = Array.isArray(value) && value.every((point) => isPoint(point) && point.every(isShare))
    return isCurve
      ? undefined
      : `${prop} must be a list of [x, y] points from 0 to 1, such as [[0, 0], [0.5, 0.6], [1, 1]]`
  }
  const choices = CHOICES.get(prop)
  if (!choices) {
    const meant = nearest(prop, [...GRADE_NUMBER.keys(), ...SWITCHES, ...CURVES, ...CHOICES.keys()])
    const help = meant ? `. Did you mean ${meant}?` : ""
    return `<colorGrade> has no prop "${prop}"; the language reference lists the ones it reads${help}`
  }
  return choices.includes(value) ? undefined : `${prop} "${value}" is not one of ${choices.join(", ")}`
}

/**
 * Both ends count; NaN fails both comparisons.
 */
const isShare = (value: number) => value >= 0 && value <= 1
