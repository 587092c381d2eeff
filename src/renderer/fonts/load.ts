// Makes the app's own fonts ready to draw with. Those of the system need no loading: a page names them and draws.
import { CAPTION_PRESETS, presetName } from "../../runtime/captions/presets"
import { BUNDLED_FONTS, type BundledFamily } from "./bundled"

/** Resolves when text in any of the app's fonts draws as it should. */
export async function loadBundledFonts(): Promise<void> {
  await Promise.all(BUNDLED_FONTS.map(load))
}

/** Resolves when text in that family draws as it should. Takes what an element may write: one name or a list. */
export async function loadFamily(fontFamily: string): Promise<void> {
  const names = fontFamily.split(",").map((name) => name.replace(/["']/g, "").trim().toLowerCase())
  await Promise.all(BUNDLED_FONTS.filter(({ family }) => names.includes(family.toLowerCase())).map(load))
}

/** The family that captions of the preset draw with unless they name another. */
export function captionFamily(preset: unknown): string {
  return CAPTION_PRESETS[presetName({ preset })].font.fontFamily
}

const loading = new Map<BundledFamily, Promise<unknown>>()

function load(bundled: BundledFamily): Promise<unknown> {
  const known = loading.get(bundled)
  if (known) return known
  const loaded = Promise.all(
    bundled.faces.map(async ({ src, weight, style }) => {
      const face = new FontFace(bundled.family, src, { weight, style })
      // Added before it has loaded, so that the page hears when it has and draws again.
      document.fonts.add(face)
      await face.load().catch(() => console.warn(`A font of the app is missing, so text in it looks different: ${src}`))
    }),
  )
  loading.set(bundled, loaded)
  return loaded
}
