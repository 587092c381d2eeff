// One property of a clip, or of an effect on it, as panels with keyframes list it: in the units that people think in.

import { writtenNumber } from "../../../../runtime/prop-numbers"
import { writtenTime } from "../../../../shared/time"
import type { PropRule } from "./prop-rules"

export interface ParamDef extends PropRule {
  /** The prop of the section's owner, and so the `property` of its keyframes. */
  prop: string
  label: string
  kind: "number" | "color" | "select"
  isAnimatable: boolean
  /** What a reset writes. Without it, a reset takes the prop off. */
  reset?: number | string
  /** What counts while the source has none. */
  fallback?: number | string
  /** People see the value times this: a scale of 1 is 100. */
  factor?: number
  decimals?: number
  /** Stands right behind the number, with a blank of its own where it has one. */
  unit?: string
  /** For each dragged pixel, in the units shown. */
  step?: number
  /** The source may write it as a time: "0.5s", "15f". */
  isTime?: boolean
  /** In the units shown. */
  min?: number
  max?: number
  options?: readonly string[]
}

/** What a row shows of a value. Whatever is no number counts as none. */
export function shownNumber({ isTime, fallback = 0, factor = 1 }: ParamDef, value: unknown): number {
  const number = isTime ? writtenTime(value) : writtenNumber(value)
  return (number ?? Number(fallback)) * factor
}
