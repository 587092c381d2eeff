// The numbers of a colour grade, as people set them.

import { clamp } from "../../shared/numbers"
import type { Props } from "../scene/node"
import type { GradeSectionId } from "./sections"

/** What the track of a number's slider shows. */
export type GradeGradient = "temperature" | "tint" | "hue"

/**
 * One number of the grade, with all that is needed to read it and to show it. Limits and fallback
 * are in the units people write, such as 100 for full contrast.
 */
export interface GradeNumber {
  /**
   * The key in `GRADE_NUMBER`, so it has to be unique. Labels need not be: "Saturation" occurs in
   * three sections.
   */
  prop: string
  label: string
  section: GradeSectionId
  /** The heading above the first number of its group. */
  group?: string
  /**
   * Both limits can be reached; a value beyond one is held at it.
   */
  min: number
  max: number
  /** Where the source sets none. */
  fallback: number
  /** Digits behind the point that the editor writes. */
  decimals: number
  gradient?: GradeGradient
}

/**
 * Shared ranges, spread into the rows below. They have to stand above `GRADE_NUMBERS`, which reads
 * them as soon as the module loads.
 */
const SIGNED = { min: -100, max: 100, fallback: 0, decimals: 1 }
const AMOUNT = { min: 0, max: 100, fallback: 0, decimals: 1 }
/**
 * A percentage that multiplies, so its neutral value is 100 and not 0.
 */
const FACTOR = { min: 0, max: 200, fallback: 100, decimals: 1 }
const STOPS = { min: -5, max: 5, fallback: 0, decimals: 1 }
/**
 * Both ends are allowed and nothing wraps here: 370 is held at 360 and does not become 10.
 */
const HUE = { min: 0, max: 360, fallback: 0, decimals: 0 }

/**
 * What a row states itself; `rows` adds the section and the group.
 */
type Row = Omit<GradeNumber, "section" | "group">

/**
 * A `fallback` or `decimals` of a row's own must come after the spread range, or the range would
 * overwrite it. That is how "Hue Range" neighbours such as `hslLumaMax` get 95 in place of 0. Rows
 * of one group stay together, as the heading belongs above the first.
 */
export const GRADE_NUMBERS: readonly GradeNumber[] = [
  ...rows("basic", "Color", [
    { prop: "temperature", label: "Temperature", ...SIGNED, gradient: "temperature" },
    { prop: "tint", label: "Tint", ...SIGNED, gradient: "tint" },
    { prop: "saturation", label: "Saturation", ...FACTOR },
  ]),
  ...rows("basic", "Light", [
    { prop: "exposure", label: "Exposure", ...STOPS },
    { prop: "contrast", label: "Contrast", ...SIGNED },
    { prop: "highlights", label: "Highlights", ...SIGNED },
    { prop: "shadows", label: "Shadows", ...SIGNED },
    { prop: "whites", label: "Whites", ...SIGNED },
    { prop: "blacks", label: "Blacks", ...SIGNED },
  ]),
  ...rows("creative", undefined, [{ prop: "lookIntensity", label: "Intensity", ...FACTOR }]),
  ...rows("creative", "Adjustments", [
    { prop: "fadedFilm", label: "Faded Film", ...AMOUNT },
    { prop: "sharpen", label: "Sharpen", ...SIGNED },
    { prop: "vibrance", label: "Vibrance", ...SIGNED },
    { prop: "creativeSaturation", label: "Saturation", ...FACTOR },
  ]),
  ...rows("wheels", undefined, [
    ...wheel("shadows", "Shadows"),
    ...wheel("midtones", "Midtones"),
    ...wheel("highlights", "Highlights"),
  ]),
  ...rows("hsl", "Key", [
    { prop: "hslHue", label: "Hue", ...HUE, gradient: "hue" },
    { prop: "hslHueRange", label: "Hue Range", min: 1, max: 180, fallback: 30, decimals: 0 },
    { prop: "hslSaturationMin", label: "Saturation Min", ...AMOUNT, fallback: 10, decimals: 0 },
    { prop: "hslLumaMin", label: "Luma Min", ...AMOUNT, fallback: 5, decimals: 0 },
    { prop: "hslLumaMax", label: "Luma Max", ...AMOUNT, fallback: 95, decimals: 0 },
    { prop: "hslSoften", label: "Soften", ...AMOUNT, fallback: 20 },
  ]),
  ...rows("hsl", "Correction", [
    { prop: "hslTemperature", label: "Temperature", ...SIGNED, gradient: "temperature" },
    { prop: "hslTint", label: "Tint", ...SIGNED, gradient: "tint" },
    { prop: "hslSaturation", label: "Saturation", ...FACTOR },
    { prop: "hslHueShift", label: "Hue Shift", min: -180, max: 180, fallback: 0, decimals: 1, gradient: "hue" },
  ]),
  ...rows("vignette", undefined, [
    { prop: "vignetteAmount", label: "Amount", ...STOPS },
    { prop: "vignetteMidpoint", label: "Midpoint", ...AMOUNT, fallback: 50 },
    { prop: "vignetteRoundness", label: "Roundness", ...SIGNED },
    { prop: "vignetteFeather", label: "Feather", ...AMOUNT, fallback: 50 },
  ]),
]

/**
 * Finds a number by its prop. With two rows for one prop the later would win here, while the list
 * would still hold both.
 */
export const GRADE_NUMBER: ReadonlyMap<string, GradeNumber> = new Map(
  GRADE_NUMBERS.map((number) => [number.prop, number]),
)

/** The prop as the grade uses it: held to its range, and its usual value where the source has no number. */
export function gradeNumber(props: Readonly<Props>, prop: string): number {
  // A prop that is not in the list has no limits and falls back to 0.
  const { min, max, fallback } = GRADE_NUMBER.get(prop) ?? { min: -Infinity, max: Infinity, fallback: 0 }
  const value = props[prop]
  // `Number.isFinite` converts nothing, so "50", NaN and a missing prop all give the fallback.
  // Infinity does too, and is not held at the maximum: an exposure of 50 gives 5, an infinite one
  // gives 0. The fallback itself is not clamped, so it has to lie within its range.
  return Number.isFinite(value) ? clamp(value as number, min, max) : fallback
}

function rows(section: GradeSectionId, group: string | undefined, numbers: Row[]): GradeNumber[] {
  // Without a group the spread adds nothing, so the key is absent and not set to undefined.
  return numbers.map((number) => ({ ...number, section, ...(group && { group }) }))
}

/**
 * The three numbers of one colour wheel. "shadows" gives `shadowsHue`, `shadowsAmount` and
 * `shadowsLevel`, which stay apart from the plain `shadows` of the basic section.
 */
function wheel(name: string, label: string): Row[] {
  return [
    { prop: `${name}Hue`, label: `${label} Hue`, ...HUE },
    { prop: `${name}Amount`, label: `${label} Amount`, ...AMOUNT },
    { prop: `${name}Level`, label: `${label} Level`, ...SIGNED },
  ]
}
