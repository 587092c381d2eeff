// How a run of text looks, and how a canvas is made ready to measure or draw it.
import { clamp } from "../../shared/numbers"
import type { Props, SceneNode } from "../scene/node"

export type TextStyle = {
  fontFamily: string
  /** In pixels, as is `letterSpacing`. */
  fontSize: number
  fontWeight: string | number
  fontStyle: string
  letterSpacing: number
  /** "upper" and "lower" change the letters, anything else leaves them as written. */
  textCase: string
  color?: string
  /** Set by a range, these replace the element's own for its glyphs. */
  strokes?: Props[]
  shadows?: Props[]
  paints?: SceneNode[]
}

export type TextContext = CanvasText & CanvasTextDrawingStyles & CanvasState

export type Baseline = "top" | "middle" | "bottom" | "alphabetic"

const WEIGHTS: Record<string, string> = { normal: "400", bold: "700" }

/** A weight as the number that a font knows it by, or nothing for what is no weight. */
export function fontWeight(weight: unknown): string | undefined {
  const written = String(weight ?? "").trim()
  const number = WEIGHTS[written] ?? written
  return number !== "" && Number.isFinite(Number(number)) ? number : undefined
}

/**
 * The style as a canvas font. What the family has no glyph for is drawn in Inter, then in whatever the system has.
 * A canvas passes over a font that can't be and keeps the one before, so a size or weight that overshoots is held.
 */
export function fontString({ fontFamily, fontSize, fontStyle, fontWeight: weight }: TextStyle): string {
  const family = /[,"']/.test(fontFamily) ? familyList(fontFamily) : `"${fontFamily}"`
  const slant = /^(italic|oblique)\b/.test(fontStyle) ? `${fontStyle} ` : ""
  const heaviness = clamp(Number(fontWeight(weight) ?? 400), 1, 1000)
  return `${slant}${heaviness} ${Math.max(0, Math.round(fontSize))}px ${family}, "Inter", sans-serif`
}

const GENERIC = /^(serif|sans-serif|monospace|cursive|fantasy|system-ui|ui-[a-z-]+|math|emoji)$/i

/** The families of a list, each in quotes of its own: a name may hold an apostrophe or begin with a digit. */
function familyList(fontFamily: string): string {
  return familyNames(fontFamily)
    .map((name) => (isGenericFamily(name) ? name : `"${name.replaceAll('"', "")}"`))
    .join(", ")
}

/** The names in what an element may write: one or a list. */
export const familyNames = (fontFamily: string): string[] =>
  fontFamily.split(",").map((name) => name.trim().replace(/^(["'])(.*)\1$/, "$2"))

/** Whether every machine has a font for it. */
export const isGenericFamily = (name: string): boolean => GENERIC.test(name)

export function applyCase(text: string, textCase: string): string {
  if (textCase === "upper") return text.toUpperCase()
  return textCase === "lower" ? text.toLowerCase() : text
}

export function canvasBaseline(value: unknown): Baseline {
  return value === "middle" || value === "bottom" || value === "alphabetic" ? value : "top"
}

export function setFont(context: TextContext, style: TextStyle, baseline?: Baseline): void {
  context.font = fontString(style)
  context.letterSpacing = `${style.letterSpacing || 0}px`
  if (baseline) context.textBaseline = baseline
}

/** Makes the context ready to draw one run from its left edge. */
function setRun(context: TextContext, { style, rtl }: StyledRun, baseline: Baseline): void {
  setFont(context, style, baseline)
  context.textAlign = "left"
  context.direction = rtl ? "rtl" : "ltr"
}

type StyledRun = { style: TextStyle; rtl?: true }

/** As `setRun` for one run after the other: most look like the one before, and setting a font takes its time. */
export function runSetter(context: TextContext, baseline: Baseline): (run: StyledRun) => void {
  let last: StyledRun | undefined
  return (run) => {
    if (last?.style !== run.style || last.rtl !== run.rtl) setRun(context, run, baseline)
    last = run
  }
}
