// Finds the fonts that an animation's texts name but its file doesn't bring.

import { BUNDLED_FONTS } from "../../../shared/fonts/bundled-fonts"
import type { LottieFont } from "../../../shared/media/lottie"

/** What the browser tells of an installed face; `blob` gives its file. */
interface InstalledFont {
  postscriptName: string
  family: string
  style: string
  blob(): Promise<Blob>
}

/** The file of the app's own font, else of an installed one. */
export async function findFont(font: LottieFont): Promise<ArrayBuffer | undefined> {
  return (await bundledFont(font)) ?? (await installedFont(font))
}

/** Stands in for fonts that aren't there. */
export const STAND_IN: LottieFont = { name: "Inter", family: "Inter", style: "", path: null }

/** The player sets the weight itself, since the app's fonts hold all of them. */
async function bundledFont({ family, style }: LottieFont): Promise<ArrayBuffer | undefined> {
  const bundled = BUNDLED_FONTS.find((known) => isSame(known.family, family))
  const slant = isSlanted(style) ? "italic" : "normal"
  // The player takes one file for each font, so of the alphabets it gets the last, which is Latin.
  const face = bundled?.faces.findLast((known) => known.style === slant) ?? bundled?.faces.at(-1)
  const answer = face && (await fetch(face.src))
  return answer?.ok ? answer.arrayBuffer() : undefined
}

async function installedFont({ name, family, style }: LottieFont): Promise<ArrayBuffer | undefined> {
  const installed = await installedFonts().catch(() => [])
  const relatives = installed.filter((known) => isSame(known.family, family))
  const font =
    installed.find(({ postscriptName }) => isSame(postscriptName, name)) ??
    relatives.find((known) => isSame(known.style, style || "Regular")) ??
    relatives.find((known) => isSlanted(known.style) === isSlanted(style)) ??
    relatives[0]
  return (await font?.blob())?.arrayBuffer()
}

const installedFonts = () =>
  (globalThis as unknown as { queryLocalFonts(): Promise<InstalledFont[]> }).queryLocalFonts()

const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()
const isSlanted = (style: string) => /italic|oblique/i.test(style)
