// The fonts that come with the app, so that a project looks the same on every machine. The app's pages and the realm have
// the same faces.

export type BundledFace = {
  style: "normal" | "italic"
  /** The weights that the face answers to, as a style sheet writes them. */
  weight: string
  /** The address of the file, beside the page that loads it. */
  src: string
}

export type BundledFamily = {
  family: string
  faces: BundledFace[]
  /** The weights that look different, in each of `styles`. */
  weights: readonly number[]
  styles: readonly BundledFace["style"][]
}

const LIGHT_TO_BLACK = [300, 400, 500, 600, 700, 800, 900]
const UPRIGHT_AND_ITALIC = ["normal", "italic"] as const

export const BUNDLED_FONTS: readonly BundledFamily[] = [
  bundled("Inter", [100, 200, ...LIGHT_TO_BLACK], UPRIGHT_AND_ITALIC, {
    files: "inter-*-wght",
    alphabets: ["vietnamese", "greek-ext", "greek", "cyrillic-ext", "cyrillic", "latin-ext", "latin"],
  }),
  bundled("Montserrat", [100, 200, ...LIGHT_TO_BLACK], UPRIGHT_AND_ITALIC, {
    files: "montserrat-*-wght",
    alphabets: ["vietnamese", "cyrillic-ext", "cyrillic", "latin-ext", "latin"],
  }),
  bundled("Figtree", LIGHT_TO_BLACK, UPRIGHT_AND_ITALIC, {
    files: "figtree-*-wght",
    alphabets: ["latin-ext", "latin"],
  }),
  // Rubik Black stands in for it: as heavy, and it speaks more alphabets. Its one weight is the captions' 500.
  bundled("The Bold Font", [500], ["normal"], {
    files: "rubik-*-900",
    alphabets: ["arabic", "hebrew", "cyrillic-ext", "cyrillic", "latin-ext", "latin"],
  }),
]

/** The families that a project's code names. */
export function namedFonts(code: string): string[] {
  const families = BUNDLED_FONTS.map(({ family }) => family)
  return families.filter((family) => new RegExp(`\\b${family}\\b`, "i").test(code))
}

/**
 * Each alphabet has a file of its own. A character is looked for in the last face first, and that one also gives the
 * family its line height: so Latin, which holds the blank, must come last.
 */
function bundled(
  family: string,
  weights: readonly number[],
  styles: readonly BundledFace["style"][],
  { files, alphabets }: { files: string; alphabets: string[] },
): BundledFamily {
  const faces = styles.flatMap((style) =>
    alphabets.map((alphabet) => ({
      style,
      weight: "100 900",
      src: `assets/${files.replace("*", alphabet)}-${style}.woff2`,
    })),
  )
  return { family, faces, weights, styles }
}
