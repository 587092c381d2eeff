import { NAMED_EASINGS } from "../../../../runtime/animation/easing"

export type EaseMode = "hold" | "ease" | "spring"

/** Two handles, as x1, y1, x2, y2. */
export type Bezier = readonly [number, number, number, number]

export interface ParsedEasing {
  mode: EaseMode
  bezier: Bezier
  steps: number
  bounce: number
  /** In milliseconds. */
  duration: number
}

/** What the easing editor shows of an easing as it is written. */
export function parseEasing(value: unknown): ParsedEasing {
  const parsed: ParsedEasing = { mode: "ease", bezier: [0, 0, 1, 1], steps: 1, bounce: 0.3, duration: 500 }
  const written = typeof value === "string" ? value : ""
  const text = (new Map<string, string>(Object.entries(NAMED_EASINGS)).get(written) ?? written).replace(/\s/g, "")
  const curve = /^cubicBezier\((.*)\)$/.exec(text)
  if (curve) {
    const numbers = curve[1]!.split(",").map((part) => (part ? Number(part) : Number.NaN))
    const isWhole = numbers.length === 4 && numbers.every(Number.isFinite)
    return isWhole ? { ...parsed, bezier: numbers as unknown as Bezier } : parsed
  }
  const hold = /^steps\((\d+)/.exec(text)
  if (hold) return { ...parsed, mode: "hold", steps: Number(hold[1]) }
  const spring = /^spring\(([\d.-]+),([\d.-]+)\)$/.exec(text)
  if (spring) return { ...parsed, mode: "spring", bounce: Number(spring[1]), duration: Number(spring[2]) }
  return parsed
}

export const bezierText = (bezier: Bezier) => `cubicBezier(${bezier.join(",")})`
