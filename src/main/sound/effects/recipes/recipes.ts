/*
 * Gathers the recipes of the neighbouring modules under their own names. `satisfies` checks each
 * against `Recipe` yet keeps the exact keys in the type, so a misspelt name fails to compile.
 */
import { reverseSwell, riser, swish, whoosh } from "./air"
import { cutHit, impact, knock, subDrop } from "./hits"
import type { Recipe } from "./recipe"
import { drip, mallet, notify, uiPop } from "./tones"
import { click, glitch, hover, keypress, shutter, toggle, typing } from "./touches"

export const RECIPES = {
  uiPop,
  click,
  whoosh,
  riser,
  impact,
  notify,
  keypress,
  typing,
  knock,
  cutHit,
  mallet,
  drip,
  shutter,
  reverseSwell,
  glitch,
  hover,
  toggle,
  swish,
  subDrop,
} satisfies Record<string, Recipe>
