// What a colour grade does to one pixel. The grade's shader in `pass.ts` takes the same steps, so that a change to one
// is a change to both; tests hold the two against each other.

import { applyLook } from "./looks"
import { each, fract, hslToRgb, luma, type Rgb, rgbToHsl, share, smooth, toLinear, toSrgb, toward } from "./rgb"
import { sample } from "./tables"
import type { GradeValues } from "./values"

/** Lifting a pixel darker than this scales it no further, or the noise in black turns into coloured specks. */
const LIFT_FLOOR = 0.02

/** `u` and `v` place the pixel in its box, from the top left corner; `aspect` is the box's width over its height. */
export function gradePixel(values: GradeValues, color: Rgb, ...place: [u?: number, v?: number, aspect?: number]): Rgb {
  const exposed = each(color, (x, i) => expose(values, x, i))
  return gradeExposed(values, exposed, ...place)
}

/** The first steps, which treat each channel by itself. */
export function expose({ gains, exposure, whites, blacks }: GradeValues, x: number, channel: 0 | 1 | 2): number {
  const black = -blacks * 0.15
  const range = Math.max(0.001, 1 - whites * 0.15 - black)
  return (toSrgb(Math.max(0, toLinear(x) * gains[channel] * exposure)) - black) / range
}

/** All other steps. */
export function gradeExposed(values: GradeValues, exposed: Rgb, u = 0.5, v = 0.5, aspect = 16 / 9): Rgb {
  const { look, lookIntensity, hsl } = values
  let c = correct(values, exposed, u, v, aspect)
  if (look > 0) c = toward(c, applyLook(look, c), lookIntensity)
  c = applyCurves(values, applyWheels(values, c))
  return hsl ? correctSecondary(values, c) : c
}

function correct(values: GradeValues, exposed: Rgb, u: number, v: number, aspect: number): Rgb {
  const { contrast, faded } = values
  let c = applyShadowsAndHighlights(values, exposed)
  const hasContrast = Math.abs(contrast) > 1e-4
  if (hasContrast || faded > 0) {
    c = each(c, (x) => (hasContrast ? withContrast(share(x), contrast) : x) * (1 - 0.25 * faded) + 0.12 * faded)
  }
  c = applySaturation(values, c)
  return each(applyVignette(values, c, u, v, aspect), share)
}

/** Scaling a pixel keeps its hue; what the floor holds back of the lift is added evenly. */
function applyShadowsAndHighlights({ shadows, highlights }: GradeValues, color: Rgb): Rgb {
  if (shadows === 0 && highlights === 0) return color
  const light = luma(color)
  const target = Math.max(0, light + shadows * 0.35 * cube(share(1 - light)) + highlights * 0.35 * cube(share(light)))
  const most = 1 + Math.max(0, target - light) / LIFT_FLOOR
  const scale = light > 1e-5 ? Math.min(target / light, most) : 1
  const rest = target - Math.max(0, light) * scale
  return each(color, (x) => x * scale + rest)
}

/** Much faster than a power. */
const cube = (x: number) => x * x * x

function withContrast(x: number, contrast: number): number {
  return contrast >= 0 ? x + (smooth(x) - x) * contrast : 0.5 + (x - 0.5) * (1 + contrast)
}

/** Vibrance leaves those colours alone that are strong already. */
function applySaturation({ saturation, vibrance }: GradeValues, color: Rgb): Rgb {
  if (saturation === 1 && vibrance === 0) return color
  const light = luma(color)
  const spread = share(Math.max(...color) - Math.min(...color))
  const factor = saturation * (1 + vibrance * (1 - spread))
  return each(color, (x) => light + (x - light) * factor)
}

function applyVignette({ vignette }: GradeValues, color: Rgb, u: number, v: number, aspect: number): Rgb {
  const [amount, midpoint, roundness, feather] = vignette
  if (Math.abs(amount) <= 1e-4) return color
  const stretch = aspect > 0 && Number.isFinite(aspect) ? aspect ** roundness : 1
  const distance = Math.hypot((u - 0.5) * 2 * stretch, (v - 0.5) * 2) / Math.SQRT2
  const edge = share((distance - midpoint * 0.9) / Math.max(0.01, feather * 0.9))
  const change = amount * 0.2 * smooth(edge)
  return each(color, (x) => (amount < 0 ? x * Math.max(0, 1 + change) : x + (1 - x) * change))
}

function applyWheels({ wheels, wheel }: GradeValues, color: Rgb): Rgb {
  if (!wheels) return color
  const [shadows, midtones, highlights] = wheel
  const light = share(luma(color))
  const [dark, bright] = [(1 - light) ** 2, light ** 2]
  const middle = Math.max(0, 1 - dark - bright)
  return each(color, (x, i) => {
    const added =
      (shadows.offset[i] + shadows.level) * 0.3 * dark + (midtones.offset[i] + midtones.level) * 0.3 * middle
    return (x + added) * (1 + (highlights.offset[i] + highlights.level) * 0.5 * bright)
  })
}

function applyCurves({ tone: [all, ...channels], side }: GradeValues, color: Rgb): Rgb {
  const c = each(color, (x, i) => {
    const y = all ? sample(all, x) : x
    return share(channels[i] ? sample(channels[i], y) : y)
  })
  return side.some(Boolean) ? each(applyHueCurves(side, c), share) : c
}

/** Each curve is read at the hue that the pixel came with. */
function applyHueCurves(side: GradeValues["side"], color: Rgb): Rgb {
  const [hueVsSat, hueVsHue, hueVsLuma, lumaVsSat, satVsSat] = side
  const [hue, saturation, lightness] = rgbToHsl(...color)
  const factor = (table: typeof hueVsSat, at: number) => (table ? 2 * sample(table, at) : 1)
  return hslToRgb(
    hueVsHue ? fract(hue + sample(hueVsHue, hue) - 0.5) : hue,
    share(saturation * factor(hueVsSat, hue) * factor(lumaVsSat, lightness) * factor(satVsSat, saturation)),
    hueVsLuma ? share(lightness + (sample(hueVsLuma, hue) - 0.5) * 0.5) : lightness,
  )
}

/** HSL Secondary: corrects the colours that its key holds, or shows what these are. */
function correctSecondary({ hslKey, hslMask, hslFix }: GradeValues, color: Rgb): Rgb {
  const [keyHue, range, satMin, lumaMin, lumaMax, soft] = hslKey
  const [hue, saturation, lightness] = rgbToHsl(...color)
  const apart = Math.min(Math.abs(hue - keyHue), 1 - Math.abs(hue - keyHue))
  const inside =
    (1 - share((apart - range / 2) / soft)) *
    share((saturation - satMin) / soft) *
    Math.min(share((lightness - lumaMin) / soft), share((lumaMax - lightness) / soft))
  if (hslMask === 1) return each(color, (x) => lightness + (x - lightness) * inside)
  if (hslMask === 2) return each(color, (x) => x * inside)
  if (hslMask === 3) return [inside, inside, inside]
  const [temperature, tint, factor, shift] = hslFix
  const [red, green, blue] = hslToRgb(fract(hue + shift), share(saturation * factor), lightness)
  const fixed: Rgb = [red * (1 + 0.25 * temperature), green * (1 - 0.2 * tint), blue * (1 - 0.25 * temperature)]
  return each(toward(color, fixed, inside), share)
}
