// What the props of a colour grade come to in one frame.

import type { Props } from "../scene/node"
import { lookOf, maskViewOf } from "./choices"
import { curvePoints, HUE_CURVES, TONE_CURVES } from "./curves"
import { gradeNumber } from "./numbers"
import { luma, type Rgb, share } from "./rgb"
import { isSectionOn } from "./sections"
import { type LookupTable, tableOf } from "./tables"

export interface GradeValues {
  /** Factors in linear light. */
  gains: Rgb
  exposure: number
  contrast: number
  highlights: number
  shadows: number
  whites: number
  blacks: number
  /** A factor. */
  saturation: number
  vibrance: number
  faded: number
  /** Place in `LOOKS`. */
  look: number
  lookIntensity: number
  sharpen: number
  /** Whether the wheels change anything. */
  wheels: boolean
  /** Of the shadows, the midtones and the highlights. */
  wheel: readonly [Wheel, Wheel, Wheel]
  /** Of `TONE_CURVES`, where they change anything. */
  tone: readonly (LookupTable | undefined)[]
  /** Of `HUE_CURVES`, where they have points. */
  side: readonly (LookupTable | undefined)[]
  hsl: boolean
  /** Which colours HSL Secondary is about: all from 0 to 1, hue and range in turns. */
  hslKey: readonly [hue: number, range: number, satMin: number, lumaMin: number, lumaMax: number, soft: number]
  /** Place in `MASK_VIEWS`. */
  hslMask: number
  hslFix: readonly [temperature: number, tint: number, saturation: number, hueShift: number]
  vignette: readonly [amount: number, midpoint: number, roundness: number, feather: number]
}

export interface Wheel {
  offset: Rgb
  level: number
}

const SLIGHT = 1e-5

/** `props` are those of a `<colorGrade>` with its keyframe tracks applied. */
export function gradeValues(props: Readonly<Props>): GradeValues {
  const number = (prop: string) => gradeNumber(props, prop)
  const percent = (prop: string) => number(prop) / 100
  const basic = isSectionOn(props, "basic")
  const creative = isSectionOn(props, "creative")
  const wheelOf = (name: string): Wheel => ({
    offset: wheelOffset(number(`${name}Hue`), percent(`${name}Amount`)),
    level: percent(`${name}Level`),
  })
  const wheel = [wheelOf("shadows"), wheelOf("midtones"), wheelOf("highlights")] as const
  return {
    gains: basic ? whiteBalance(percent("temperature"), percent("tint")) : [1, 1, 1],
    exposure: basic ? 2 ** number("exposure") : 1,
    contrast: basic ? percent("contrast") : 0,
    highlights: basic ? percent("highlights") : 0,
    shadows: basic ? percent("shadows") : 0,
    whites: basic ? percent("whites") : 0,
    blacks: basic ? percent("blacks") : 0,
    saturation: (basic ? percent("saturation") : 1) * (creative ? percent("creativeSaturation") : 1),
    vibrance: creative ? percent("vibrance") : 0,
    faded: creative ? percent("fadedFilm") : 0,
    look: creative ? lookOf(props) : 0,
    lookIntensity: percent("lookIntensity"),
    sharpen: creative ? percent("sharpen") : 0,
    wheels:
      isSectionOn(props, "wheels") &&
      wheel.some(({ offset, level }) => [...offset, level].some((value) => Math.abs(value) > SLIGHT)),
    wheel,
    ...tablesOf(props),
    hsl: isSectionOn(props, "hsl"),
    hslKey: [
      number("hslHue") / 360,
      Math.max(0.001, number("hslHueRange") / 360),
      percent("hslSaturationMin"),
      percent("hslLumaMin"),
      percent("hslLumaMax"),
      Math.max(0.01, percent("hslSoften") * 0.3),
    ],
    hslMask: maskViewOf(props),
    hslFix: [percent("hslTemperature"), percent("hslTint"), percent("hslSaturation"), number("hslHueShift") / 360],
    vignette: [
      isSectionOn(props, "vignette") ? number("vignetteAmount") : 0,
      percent("vignetteMidpoint"),
      percent("vignetteRoundness"),
      percent("vignetteFeather"),
    ],
  }
}

function tablesOf(props: Readonly<Props>): Pick<GradeValues, "tone" | "side"> {
  const isOn = isSectionOn(props, "curves")
  return {
    tone: TONE_CURVES.map((curve) => {
      const points = isOn ? curvePoints(props, curve) : []
      return points.some(([x, y]) => Math.abs(x - y) >= 1e-4) ? tableOf("tone", points) : undefined
    }),
    side: HUE_CURVES.map((curve) => {
      const points = isOn ? curvePoints(props, curve) : []
      return points.length > 0 ? tableOf(curve.startsWith("hue") ? "periodic" : "plain", points) : undefined
    }),
  }
}

/** Gains that warm a picture or turn it to magenta, in stops, and leave a grey as light as it was. */
export function whiteBalance(temperature: number, tint: number): Rgb {
  const [red, green, blue] = [2 ** temperature, 2 ** (-0.75 * tint), 2 ** -temperature]
  const light = luma([red, green, blue])
  return temperature === 0 && tint === 0 ? [1, 1, 1] : [red / light, green / light, blue / light]
}

/** What a wheel adds to the channels. It never lightens: the three sum to nothing. */
export function wheelOffset(hue: number, amount: number): Rgb {
  const push = share(amount)
  if (push < SLIGHT) return [0, 0, 0]
  const angle = (hue * Math.PI) / 180
  const third = (2 * Math.PI) / 3
  return [Math.cos(angle) * push, Math.cos(angle - third) * push, Math.cos(angle + third) * push]
}
