// Makes the app's own fonts ready to draw with. Those of the system need no loading: a page names them and draws.
import { CAPTION_PRESETS, presetName } from "../../runtime/captions/presets"
import type { SceneNode } from "../../runtime/scene/node"
import { BUNDLED_FONTS, type BundledFamily, namedFonts } from "../../shared/fonts/bundled-fonts"

/** From here on each font loads when something is set in it. The page hears when it has, and draws again. */
export function offerBundledFonts(): void {
  BUNDLED_FONTS.forEach(facesOf)
}

/** Resolves when text in any of the app's fonts draws as it should. */
export async function loadBundledFonts(): Promise<void> {
  await Promise.all(BUNDLED_FONTS.map(load))
}

/** Resolves when text in that family draws as it should. Takes what an element may write: one name or a list. */
export async function loadFamily(fontFamily: string): Promise<void> {
  const names = fontFamily.split(",").map((name) => name.replace(/["']/g, "").trim().toLowerCase())
  await Promise.all(BUNDLED_FONTS.filter(({ family }) => names.includes(family.toLowerCase())).map(load))
}

/** Has the fonts that a project's code names there by the time that it draws. */
export function loadNamedFonts(code: string): void {
  for (const family of namedFonts(code)) void loadFamily(family)
}

/** What an element sets its words in, as it may write it. */
export function familiesOf({ tag, props: { fontFamily, preset } }: SceneNode): string[] {
  const named = typeof fontFamily === "string" ? [fontFamily] : []
  return tag === "captions" ? [...named, captionFamily(preset)] : named
}

/** The family that captions of the preset draw with unless they name another. */
function captionFamily(preset: unknown): string {
  return CAPTION_PRESETS[presetName({ preset })].font.fontFamily
}

const known = new Map<BundledFamily, FontFace[]>()
const loading = new Map<BundledFamily, Promise<unknown>>()

function facesOf(bundled: BundledFamily): FontFace[] {
  const made = known.get(bundled)
  if (made) return made
  const { family } = bundled
  const faces = bundled.faces.map(({ src, weight, style }) => new FontFace(family, `url("${src}")`, { weight, style }))
  for (const face of faces) document.fonts.add(face)
  known.set(bundled, faces)
  return faces
}

function load(bundled: BundledFamily): Promise<unknown> {
  const loaded =
    loading.get(bundled) ?? Promise.all(facesOf(bundled).map((face) => face.load().catch(() => missing(face))))
  loading.set(bundled, loaded)
  return loaded
}

function missing({ family, weight, style }: FontFace): void {
  console.warn(`A font of the app is missing, so text in it looks different: ${family} ${weight} ${style}`)
}
