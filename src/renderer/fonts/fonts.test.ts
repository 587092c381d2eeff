/*
 * Checks how faces are grouped into families, which families a piece of code names, and that the
 * bundled fonts are complete. One test reads the built app in dist, so a build has to come first.
 */
import { readdirSync } from "node:fs"
import { expect, test } from "vitest"
import { CAPTION_FAMILIES } from "../../runtime/captions/presets"
import { BUNDLED_FONTS, namedFonts } from "../../shared/fonts/bundled-fonts"
import { installedFamilies } from "./local"

test("faces become families whose variants text can choose", () => {
  const styles = [
    "Condensed Bold",
    "Bold",
    "Book",
    "Demi Oblique",
    "ExtraLight",
    "Extra Bold",
    "Black Italic",
    "Italic",
  ]
  const faces = [...styles.map((style) => ({ family: "Sample", style })), { family: "Another", style: "DemiLight" }]
  // Another comes first although it was given last.
  const [another, sample] = installedFamilies(faces)
  expect(another).toEqual({ family: "Another", variants: [{ weight: 350, style: "normal", source: "system" }] })
  // Eight styles make seven variants: "Condensed Bold" and "Bold" both come to 700 normal, which
  // is listed once.
  expect(sample!.variants.map(({ weight, style }) => `${weight} ${style}`)).toEqual([
    "200 normal",
    "400 normal",
    "400 italic",
    "600 italic",
    "700 normal",
    "800 normal",
    "900 italic",
  ])
})

test("the built app has the file of each of its faces", () => {
  const needed = BUNDLED_FONTS.flatMap(({ faces }) => faces.map(({ src }) => src.replace("assets/", "")))
  // Equal in both directions: a font file that no face uses fails as well.
  expect(needed.sort()).toEqual(readdirSync("dist/renderer/assets").filter((file) => file.endsWith(".woff2")))
})

// Names are found in any case and given back as the family writes itself. "Inter" inside
// `setInterval` or `interpolate` doesn't count.
test.each([
  [`context.font = "40px Inter"`, ["Inter"]],
  [`setProp(text, "fontFamily", "montserrat, 'The Bold Font'")`, ["Montserrat", "The Bold Font"]],
  ["setInterval(interpolate)", []],
])("%s names %j", (code, families) => {
  expect(namedFonts(code)).toEqual(families)
})

test("captions look the same on every machine", () => {
  expect(BUNDLED_FONTS.map(({ family }) => family)).toEqual(expect.arrayContaining([...CAPTION_FAMILIES]))
})
