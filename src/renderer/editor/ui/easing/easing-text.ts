import { NAMED_EASINGS } from "../../../../runtime/animation/easing"

export type EaseMode = "hold" | "ease" | "spring"

/** Two handles, as x1, y1, x2, y2. */
export type Bezier = readonly [number, number, number, number]

interface ParsedEasing {
  mode: EaseMode
  bezier: Bezier
  steps: number
  bounce: number
  /** In milliseconds. */
  duration: number
}

/** The curve's handles; nothing for an easing that has none, such as steps, a spring or plain linear. */
export function bezierOf(value: unknown): Bezier | undefined {
  const [, list] = /^cubicBezier\((.*)\)$/.exec(expression(value)) ?? []
  const numbers = list?.split(",").map((part) => (part ? Number(part) : Number.NaN)) ?? []
  return numbers.length === 4 && numbers.every(Number.isFinite) ? (numbers as unknown as Bezier) : undefined
}

/** What the easing editor shows of an easing as it is written. */
export function parseEasing(value: unknown): ParsedEasing {
  const parsed: ParsedEasing = { mode: "ease", bezier: [0, 0, 1, 1], steps: 1, bounce: 0.3, duration: 500 }
  const bezier = bezierOf(value)
  if (bezier) return { ...parsed, bezier }
  const text = expression(value)
  const hold = /^steps\((\d+)/.exec(text)
  if (hold) return { ...parsed, mode: "hold", steps: Number(hold[1]) }
  const spring = /^spring\(([\d.-]+),([\d.-]+)\)$/.exec(text)
  if (spring) return { ...parsed, mode: "spring", bounce: Number(spring[1]), duration: Number(spring[2]) }
  return parsed
}

const named = new Map<string, string>(Object.entries(NAMED_EASINGS))

function expression(value: unknown): string {
  const written = typeof value === "string" ? value : ""
  return (named.get(written) ?? written).replace(/\s/g, "")
}

export const bezierText = (bezier: Bezier) => `cubicBezier(${bezier.join(",")})`
