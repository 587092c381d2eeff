// The ready-made looks of a colour grade.

import { each, luma, type Rgb, share, smooth, toward } from "./rgb"

type Look = (color: Rgb, light: number, grey: Rgb) => Rgb

/** In the order of `LOOKS`, without "none". */
const RECIPES: readonly Look[] = [
  ([r, g, b], l) => curved([r + 0.1 * l, g + 0.08 * (1 - l) + 0.04 * l, b + 0.1 * (1 - l) - 0.06 * l], 0.35),
  ([r, g, b], _, grey) => each(toward([1.06 * r + 0.02, g + 0.01, 0.9 * b], grey, 0.15), (v) => v * 0.94 + 0.04),
  ([r, g, b]) => curved([0.9 * r, 0.98 * g, 1.1 * b + 0.02], 0.2),
  (color, _, grey) => curved(toward(color, grey, 0.55), 0.6),
  (color, _, grey) => each(toward(color, grey, 0.25), (v) => 0.08 + v * 0.84),
  (_color, _, grey) => curved(grey, 0.3),
  ([r, g, b]) => curved([1.1 * r + 0.03, 1.02 * g + 0.01, 0.82 * b], 0.15),
  ([r, g, b]) => [0.75 * r * 0.8, 0.85 * g * 0.8, 1.15 * b * 0.8],
]

/** `look` is a place in `LOOKS`. */
export function applyLook(look: number, color: Rgb): Rgb {
  const light = luma(color)
  return RECIPES[look - 1]?.(color, light, [light, light, light]) ?? color
}

/** More contrast about mid grey. */
function curved(color: Rgb, strength: number): Rgb {
  return each(color, (value) => {
    const x = share(value)
    return x + (smooth(x) - x) * strength
  })
}
