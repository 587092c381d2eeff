// Each look, curve and section of a colour grade, on a picture with all hues and greys.

import { LOOKS, MASK_VIEWS } from "../../../runtime/grade/choices"
import { HUE_CURVES, TONE_CURVES } from "../../../runtime/grade/curves"
import type { Props } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import type { Entry } from "../entry"
import { onGpu } from "../gpu"

/**
 * A grade is drawn by a shader, and drawing can't wait for one. The spread brings the step that
 * compiles the shaders before the picture is drawn, along with the media functions that run them.
 * Without that step the provider could have no program to run yet.
 */
function graded(name: string, props: Props): Entry {
  return {
    ...onGpu,
    name,
    nodes: () => [node("image", { src: "photo.jpg", width: 480, height: 270 }, node("colorGrade", props))],
  }
}

/** More contrast for tones; for hues, all but the greens lose what the curve is about. */
const TONES = [
  [0, 0],
  [0.25, 0.1],
  [0.75, 0.9],
  [1, 1],
]
/**
 * The first number of a pair is a place on the circle of hues, so 0.33 is about 120 degrees, a
 * green. The list needn't reach 1 as the tones do, since that is the same red as 0.
 */
const HUES = [
  [0, 0.1],
  [0.33, 0.5],
  [0.66, 0.9],
]

/**
 * Looks and curves are read from the lists of the grade itself, so one added there gets its
 * picture without a change here. In "greens turned red" the numbers meet at red: a hue of 120
 * shifted by -120 is 0. The first of the mask views is left out, and the others all select the
 * same greens.
 */
export const grades: Entry[] = [
  ...LOOKS.map((look) => graded(look, { look })),
  ...TONE_CURVES.map((curve) => graded(curve, { [curve]: TONES })),
  ...HUE_CURVES.map((curve) => graded(curve, { [curve]: HUES })),
  graded("warmer", { temperature: 50, tint: 20 }),
  {
    ...graded("light", { exposure: 0.5, contrast: 40, highlights: -60, shadows: 60, saturation: 130 }),
    isReference: true,
  },
  graded("wheels", { shadowsHue: 220, shadowsAmount: 60, midtonesLevel: 10, highlightsHue: 40, highlightsAmount: 60 }),
  graded("faded film", { fadedFilm: 100, vibrance: -50 }),
  graded("sharpened", { sharpen: 100 }),
  graded("softened", { sharpen: -100 }),
  graded("vignette", { vignetteAmount: -4 }),
  graded("round white vignette", { vignetteAmount: 5, vignetteRoundness: 100, vignetteFeather: 10 }),
  graded("greens turned red", { hsl: true, hslHue: 120, hslHueRange: 90, hslHueShift: -120 }),
  ...MASK_VIEWS.slice(1).map((hslShowMask) =>
    graded(hslShowMask, { hsl: true, hslHue: 120, hslHueRange: 90, hslShowMask }),
  ),
]
