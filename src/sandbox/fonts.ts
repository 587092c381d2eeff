import type { RealmFont } from "../runtime/patch/messages"

/** The default family and those of the caption presets: a composition may measure text as it renders. */
const EAGER_FONTS: readonly string[] = ["Inter", "Montserrat", "Figtree", "The Bold Font"]

const FONT_WAIT_MS = 3000

/** Gives the page the app's fonts, for text that a project draws on its own canvases. */
export async function loadFonts(fonts: readonly RealmFont[]): Promise<void> {
  if (typeof FontFace === "undefined" || typeof document === "undefined") return
  const eager: Promise<unknown>[] = []
  for (const { family, source, weight, style } of fonts) {
    try {
      const face = new FontFace(family, source, { weight, style })
      document.fonts.add(face)
      if (EAGER_FONTS.includes(family)) eager.push(face.load().catch(() => {}))
    } catch {
      // A face that the page refuses: its text falls back to another font.
    }
  }
  await Promise.race([Promise.all(eager), new Promise((late) => setTimeout(late, FONT_WAIT_MS))])
}
