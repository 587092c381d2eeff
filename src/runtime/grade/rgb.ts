// Arithmetic on colours whose channels are sRGB-encoded, from 0 to 1.

import { clamp } from "../../shared/numbers"

export type Rgb = readonly [red: number, green: number, blue: number]

export const share = (value: number) => clamp(value, 0, 1)

export function each([red, green, blue]: Rgb, change: (value: number, channel: 0 | 1 | 2) => number): Rgb {
  return [change(red, 0), change(green, 1), change(blue, 2)]
}

export function toward(from: Rgb, to: Rgb, amount: number): Rgb {
  return each(from, (value, i) => value + (to[i] - value) * amount)
}

export function luma([red, green, blue]: Rgb): number {
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** Rises slowly, fast in the middle and slowly again. */
export const smooth = (x: number) => x * x * (3 - 2 * x)

export function toLinear(value: number): number {
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
}

export function toSrgb(value: number): number {
  return value <= 0.0031308 ? 12.92 * value : 1.055 * value ** (1 / 2.4) - 0.055
}

/** Hue in turns, saturation and lightness. */
export function rgbToHsl(red: number, green: number, blue: number): [number, number, number] {
  const high = Math.max(red, green, blue)
  const low = Math.min(red, green, blue)
  const lightness = (high + low) / 2
  const range = high - low
  if (range < 1e-7) return [0, 0, lightness]
  const saturation = range / (lightness > 0.5 ? 2 - high - low : high + low)
  if (high === red) return [((green - blue) / range + (green < blue ? 6 : 0)) / 6, saturation, lightness]
  if (high === green) return [((blue - red) / range + 2) / 6, saturation, lightness]
  return [((red - green) / range + 4) / 6, saturation, lightness]
}

export function hslToRgb(hue: number, saturation: number, lightness: number): Rgb {
  if (saturation <= 0) return [lightness, lightness, lightness]
  const high = lightness < 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation
  const low = 2 * lightness - high
  // Up a sixth of a turn, on top for a third, down a sixth, and on the ground.
  const channel = (turn: number) => low + (high - low) * share(Math.min(6 * fract(turn), 4 - 6 * fract(turn)))
  return [channel(hue + 1 / 3), channel(hue), channel(hue - 1 / 3)]
}

export const fract = (x: number) => x - Math.floor(x)
