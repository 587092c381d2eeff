// Which of the fonts that a film names this machine doesn't have.

import { familyNames, isGenericFamily } from "../../runtime/text/style"
import { BUNDLED_FONTS } from "../../shared/fonts/bundled-fonts"
import { localFamilies } from "./local"

/** Those of the families, as elements write them, for which another font draws. Of a list one is enough. */
export async function missingFonts(written: Iterable<string>): Promise<Set<string>> {
  const unknown = Array.from(new Set(written)).filter((families) => !familyNames(families).some(isDrawn))
  if (unknown.length === 0) return new Set()
  // A font without Latin letters can't be told by what it draws.
  const installed = new Set((await localFamilies().catch(() => [])).map((family) => family.toLowerCase()))
  return new Set(unknown.filter((families) => !familyNames(families).some((name) => installed.has(name.toLowerCase()))))
}

const BUNDLED = new Set(BUNDLED_FONTS.map(({ family }) => family.toLowerCase()))

function isDrawn(name: string): boolean {
  if (name === "" || isGenericFamily(name) || BUNDLED.has(name.toLowerCase())) return true
  // Systems know fonts by more names than they list. One that isn't there leaves the words as wide as the next font does.
  return ["monospace", "serif"].some((other) => widthIn(`"${name.replaceAll('"', "")}", ${other}`) !== widthIn(other))
}

let context: OffscreenCanvasRenderingContext2D | undefined

function widthIn(families: string): number {
  context ??= new OffscreenCanvas(1, 1).getContext("2d")!
  context.font = `100px ${families}`
  return context.measureText("Hamburgefonstiv, 1234567890").width
}
