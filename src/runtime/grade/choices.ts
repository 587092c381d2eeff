// What a colour grade offers by name. Its place in a list is the number that the GPU knows it by.

import type { Props } from "../scene/node"

export const LOOKS = [
  "none",
  "tealOrange",
  "warmFilm",
  "coolBlue",
  "bleachBypass",
  "fadedMatte",
  "monochrome",
  "goldenHour",
  "night",
] as const

export const LOOK_LABELS: readonly string[] = [
  "None",
  "Teal & Orange",
  "Warm Film",
  "Cool Blue",
  "Bleach Bypass",
  "Faded Matte",
  "Monochrome",
  "Golden Hour",
  "Night",
]

/** What HSL Secondary shows in place of the corrected picture, so that people see what their key holds. */
export const MASK_VIEWS = ["off", "colorGray", "colorBlack", "whiteBlack"] as const

export const MASK_LABELS: readonly string[] = ["Off", "Color/Gray", "Color/Black", "White/Black"]

export function lookOf({ look }: Readonly<Props>): number {
  return placeOf(LOOKS, look)
}

export function maskViewOf({ hslShowMask }: Readonly<Props>): number {
  return placeOf(MASK_VIEWS, hslShowMask)
}

/** The first stands for all that isn't in the list. */
const placeOf = (list: readonly unknown[], value: unknown) => Math.max(0, list.indexOf(value))
