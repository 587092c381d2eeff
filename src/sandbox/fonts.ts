import { BUNDLED_FONTS, namedFonts } from "../shared/fonts/bundled-fonts"
import { within } from "../shared/within"

const FONT_WAIT_MS = 3000
/** By then a project that was waiting for the realm is on show. */
const SPARE_MS = 400

const faces = new Map(
  BUNDLED_FONTS.map(({ family, faces }) => [
    family,
    faces.map(({ src, weight, style }) => new FontFace(family, `url("${src}")`, { weight, style })),
  ]),
)

/** Gives the page the app's fonts, for text that a project draws on its own canvases. */
export function offerFonts(): void {
  for (const face of [...faces.values()].flat()) document.fonts.add(face)
  setTimeout(load, SPARE_MS, [...faces.keys()])
}

/** Waits for the fonts that a project names: it may measure text as it renders. */
export async function loadNamedFonts(code: string): Promise<void> {
  await within(FONT_WAIT_MS, load(namedFonts(code)))
}

async function load(families: string[]): Promise<void> {
  await Promise.all(families.flatMap((family) => faces.get(family)!.map((face) => face.load().catch(() => {}))))
}
