// The curves of a colour grade, each a prop with a list of points.

import { clamp } from "../../shared/numbers"
import type { Props } from "../scene/node"

/** Pairs of x and y, both from 0 to 1. */
export type CurvePoints = readonly (readonly [x: number, y: number])[]

/** They lead from black to white: a value to its new value. */
export const TONE_CURVES = ["lumaCurve", "redCurve", "greenCurve", "blueCurve"] as const

/** They change nothing at 0.5. The first three run around the circle of hues. */
export const HUE_CURVES = ["hueVsSat", "hueVsHue", "hueVsLuma", "lumaVsSat", "satVsSat"] as const

export type GradeCurve = (typeof TONE_CURVES)[number] | (typeof HUE_CURVES)[number]

export const CURVE_LABELS: Readonly<Record<GradeCurve, string>> = {
  lumaCurve: "Luma",
  redCurve: "Red",
  greenCurve: "Green",
  blueCurve: "Blue",
  hueVsSat: "Hue vs Sat",
  hueVsHue: "Hue vs Hue",
  hueVsLuma: "Hue vs Luma",
  lumaVsSat: "Luma vs Sat",
  satVsSat: "Sat vs Sat",
}

/** The curve's points from left to right, without what is no point. */
export function curvePoints(props: Readonly<Props>, prop: string): CurvePoints {
  const value = props[prop]
  if (!Array.isArray(value)) return []
  return value
    .filter(isPoint)
    .map(([x, y]) => [clamp(x, 0, 1), clamp(y, 0, 1)] as const)
    .sort(([a], [b]) => a - b)
}

export function isPoint(value: unknown): value is [x: number, y: number] {
  return Array.isArray(value) && value.length === 2 && value.every(Number.isFinite)
}
