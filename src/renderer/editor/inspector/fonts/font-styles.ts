import type { FontFamily } from "../../../../shared/fonts/fonts"

/** One look of a family. */
export interface FontFace {
  weight: number
  style: "normal" | "italic"
}

const WEIGHT_NAMES: Record<number, string> = {
  100: "Thin",
  200: "Extra Light",
  300: "Light",
  400: "Regular",
  500: "Medium",
  600: "Semi Bold",
  700: "Bold",
  800: "Extra Bold",
  900: "Black",
  1000: "Extra Black",
}

/** A weight as it is written: a number, a text of one, "bold" or "normal". */
export function weightOf(value: unknown, fallback = 400): number {
  if (value === "bold") return 700
  if (value === "normal") return 400
  const weight = value === null || value === "" ? Number.NaN : Number(value)
  return Number.isFinite(weight) && weight > 0 ? weight : fallback
}

export function styleName({ weight, style }: FontFace): string {
  if (style === "italic" && weight === 400) return "Italic"
  const name = WEIGHT_NAMES[Math.round(weight / 100) * 100] ?? String(weight)
  return style === "italic" ? `${name} Italic` : name
}

/** Two faces are the same when their keys are. */
export const styleKey = ({ weight, style }: FontFace) => `${weight}${style === "italic" ? "i" : ""}`

export function hasStyle(family: FontFamily | undefined, face: FontFace): boolean {
  return family?.variants.some((variant) => styleKey(variant) === styleKey(face)) ?? false
}

/** The family's faces, and the current one even where the family lacks it. */
export function styleOptions(family: FontFamily | undefined, current: FontFace): FontFace[] {
  const faces: readonly FontFace[] = family?.variants ?? [{ weight: 400, style: "normal" }]
  const isThere = faces.some((face) => styleKey(face) === styleKey(current))
  return [...faces, ...(isThere ? [] : [current])].toSorted(
    (a, b) => a.weight - b.weight || b.style.localeCompare(a.style),
  )
}

/** What a chosen face writes: nothing of what counts anyway. */
export function styleProps({ weight, style }: FontFace, defaultWeight = 400) {
  return {
    fontWeight: weight === defaultWeight ? undefined : weight,
    fontStyle: style === "italic" ? ("italic" as const) : undefined,
  }
}
