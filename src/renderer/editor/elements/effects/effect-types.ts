// The effects, animations and transitions that there are, by what people call them and in the order of menus.

import { titleOf } from "../words"

export const EFFECT_NAMES = {
  blur: "Blur",
  brightness: "Brightness",
  contrast: "Contrast",
  grayscale: "Grayscale",
  hueRotate: "Hue Rotate",
  invert: "Invert",
  saturate: "Saturation",
  sepia: "Sepia",
  opacity: "Opacity",
} as const

export const ANIMATION_NAMES = {
  fade: "Fade",
  slideLeft: "Slide Left",
  slideRight: "Slide Right",
  slideUp: "Slide Up",
  slideDown: "Slide Down",
  grow: "Grow",
  shrink: "Shrink",
  spin: "Spin",
  twist: "Twist",
  blur: "Blur",
  appearWord: "Word by Word",
  appearChar: "Character by Character",
  scramble: "Scramble",
  gain: "Volume Fade",
} as const

export const TRANSITION_NAMES = {
  dissolve: "Cross Dissolve",
  fadeToBlack: "Dip to Black",
  fadeToWhite: "Dip to White",
  slideFromLeft: "Slide from Left",
  slideFromRight: "Slide from Right",
} as const

export const effectName = (type: unknown): string => nameIn(EFFECT_NAMES, type)
export const animationName = (type: unknown): string => nameIn(ANIMATION_NAMES, type)

/** What a new effect has, and one that is reset: enough to be seen. */
export function effectDefault(type: unknown): number {
  if (type === "blur") return 8
  return type === "hueRotate" ? 90 : 0.5
}

export const NEW_STROKE = { color: "#000000", width: 4 }
export const NEW_SHADOW = { color: "#000000", blur: 20, offsetY: 6, opacity: 0.5 }

function nameIn(names: Readonly<Record<string, string>>, type: unknown): string {
  const word = String(type ?? "")
  return Object.hasOwn(names, word) ? names[word]! : titleOf(word)
}
