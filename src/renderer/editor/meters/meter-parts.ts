// Where everything in the meters' panel goes. In less room it shows less, and never one part over another.

import type { Rect } from "../../../runtime/draw/box"
import { barPitch, hasWideGaps, RANGE_DB } from "../ui/meter/bar"

/** How large a text is, in pixels. */
export type Measure = (text: string, fontSize: number, isMono: boolean) => { width: number; height: number }

export const SCALE_FONT = 8.5
export const READOUT_FONT = 9.5
const NAME_FONT = 10

export interface MeterParts {
  /** The bars. */
  area: Rect
  scale: { db: number; place: Rect }[]
  /** The scale's "dB". */
  unit?: Rect
  /** What stands under each bar. */
  names: Rect[]
  readout?: { place: Rect; hasUnits: boolean }
}

const EDGE = 8
const LABEL_EDGE = 6
const LEAST_SCALE_W = 26
/** A higher panel has a readout, a lower one no names. */
const READOUT_FROM_H = 260
const READOUT_H = 64
const NAMES_FROM_H = 90
const NAMES_H = 30
const STEPS = [3, 6, 12, 24] as const
const LOWEST_LABEL = 57

export function meterParts(width: number, height: number, bars: number, measure: Measure): MeterParts {
  const readout = readoutOf(width, height, measure)
  const hasNames = height >= NAMES_FROM_H
  const foot = height - (readout ? READOUT_H : 0) - (hasNames ? NAMES_H : EDGE)
  const barH = Math.max(0, foot - EDGE)

  const scaleW = Math.max(LEAST_SCALE_W, measure(`-${LOWEST_LABEL}`, SCALE_FONT, false).width + 10)
  const isRoomy = hasWideGaps(width - EDGE - scaleW, bars)
  const labelH = measure("0", SCALE_FONT, false).height
  const step = isRoomy ? STEPS.find((step) => (barH * step) / RANGE_DB >= labelH) : undefined
  const area: Rect = {
    x: EDGE,
    y: EDGE,
    width: Math.max(0, width - (step ? scaleW : EDGE) - EDGE),
    height: barH,
  }

  /** On the right edge, with its middle at that height. */
  const beside = (text: string, y: number): Rect => {
    const size = measure(text, SCALE_FONT, false)
    return { x: width - LABEL_EDGE - size.width, y: y - size.height / 2, ...size }
  }
  const scale = Array.from({ length: step ? Math.floor(LOWEST_LABEL / step) + 1 : 0 }, (_, i) => {
    const down = i * step!
    return { db: down === 0 ? 0 : -down, place: beside(String(-down), EDGE + (barH * down) / RANGE_DB) }
  })
  const names = hasNames ? namesUnder(area, bars, measure) : []
  const unit = hasNames && step ? beside("dB", EDGE + barH + 10) : undefined
  const isFree = unit && ![...names, ...scale.map(({ place }) => place)].some((other) => overlap(unit, other))
  return { area, scale, unit: isFree ? unit : undefined, names, readout }
}

function readoutOf(width: number, height: number, measure: Measure): MeterParts["readout"] {
  if (height <= READOUT_FROM_H) return undefined
  const label = measure("TP", READOUT_FONT, false).width
  const fits = (value: string) => label + 6 + measure(value, READOUT_FONT, true).width <= width - 20
  if (!fits("-88.8")) return undefined
  return {
    place: { x: 4, y: height - READOUT_H, width: width - 8, height: READOUT_H - 4 },
    hasUnits: fits("-88.8 dBTP"),
  }
}

/** None where one of them is wider than its bar's place. */
function namesUnder(area: Rect, bars: number, measure: Measure): Rect[] {
  const { bar, pitch } = barPitch(area.width, bars)
  const size = measure("S", NAME_FONT, false)
  if (size.width >= pitch) return []
  return Array.from({ length: bars }, (_, i) => ({
    x: area.x + i * pitch + (bar - size.width) / 2,
    y: area.y + area.height + 16 - size.height / 2,
    ...size,
  }))
}

function overlap(a: Rect, b: Rect): boolean {
  const meet = (from: number, size: number, other: number, otherSize: number) =>
    from < other + otherSize && other < from + size
  return meet(a.x, a.width, b.x, b.width) && meet(a.y, a.height, b.y, b.height)
}
