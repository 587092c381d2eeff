// The fonts that text can be set in: those installed on this machine and the app's own.

import { BUNDLED_FONTS } from "../../shared/fonts/bundled-fonts"
import type { FontFamily, FontVariant } from "../../shared/fonts/fonts"

/** The names of the families installed on this machine. */
export async function localFamilies(): Promise<string[]> {
  return installedFamilies(await installedFaces()).map(({ family }) => family)
}

/** Every family that text can be set in, by name. Where one is also installed, the app's own is what draws. */
export async function localFaces(): Promise<FontFamily[]> {
  const own = BUNDLED_FONTS.map(({ family, styles, weights }) => ({
    family,
    variants: styles.flatMap((style) => weights.map((weight) => ({ weight, style, source: "app" as const }))),
  }))
  const ownNames = new Set(own.map(({ family }) => family))
  const others = installedFamilies(await installedFaces()).filter(({ family }) => !ownNames.has(family))
  return [...own, ...others].sort(byName)
}

/** A face as the browser lists it, its style in the font's own words: "Bold Italic". */
export type InstalledFace = { family: string; style: string }

const installedFaces = (): Promise<InstalledFace[]> =>
  (globalThis as unknown as { queryLocalFonts(): Promise<InstalledFace[]> }).queryLocalFonts()

/** The families of the faces by name. Widths of one weight and style are one variant, since text can't choose one. */
export function installedFamilies(faces: readonly InstalledFace[]): FontFamily[] {
  const families = new Map<string, Map<string, FontVariant>>()
  for (const face of faces) {
    const variants = families.get(face.family) ?? new Map<string, FontVariant>()
    families.set(face.family, variants)
    const style = /italic|oblique/i.test(face.style) ? "italic" : "normal"
    const weight = weightOf(face.style)
    variants.set(`${style} ${weight}`, { weight, style, source: "system" })
  }
  return [...families]
    .map(([family, variants]) => ({
      family,
      variants: [...variants.values()].sort((a, b) => a.weight - b.weight || b.style.localeCompare(a.style)),
    }))
    .sort(byName)
}

/** The first that a style's name holds is its weight: "ExtraBold" holds "Bold" too. */
const WEIGHT_NAMES: [RegExp, number][] = [
  [/thin|hairline/i, 100],
  [/(extra|ultra)[ -]?light/i, 200],
  [/(semi|demi)[ -]?light/i, 350],
  [/light/i, 300],
  [/medium/i, 500],
  [/(extra|ultra)[ -]?bold/i, 800],
  [/semi|demi/i, 600],
  [/black|heavy/i, 900],
  [/bold/i, 700],
]

function weightOf(style: string): number {
  return WEIGHT_NAMES.find(([name]) => name.test(style))?.[1] ?? 400
}

const byName = (a: FontFamily, b: FontFamily) => a.family.localeCompare(b.family)
