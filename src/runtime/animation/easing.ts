// The curves that every animated value goes through.

import { clamp, round } from "../../shared/numbers"

/** From progress in time to progress in value: 0 stays 0 and 1 stays 1, but a spring passes 1 on its way. */
export type Easing = (progress: number) => number

export const linear: Easing = (x) => x

export const NAMED_EASINGS = {
  linear: "",
  easeIn: "cubicBezier(0.42,0,1,1)",
  easeOut: "cubicBezier(0,0,0.58,1)",
  easeInOut: "cubicBezier(0.42,0,0.58,1)",
  gentle: "spring(0.5,628)",
  snappy: "spring(0.15,300)",
  bouncy: "spring(0.4,500)",
  strong: "spring(0.65,400)",
} as const

/** The curve of a name or an expression such as "steps(4)"; linear for what can't be read. */
export function easing(value: unknown): Easing {
  if (typeof value !== "string" || !value) return linear
  let curve = curves.get(value)
  if (!curve) {
    curve = readCurve((named.get(value) ?? value).replace(/\s/g, ""))
    if (Number.isNaN(curve(0.5))) curve = linear
    curves.set(value, curve)
  }
  return curve
}

const curves = new Map<string, Easing>()
const named = new Map<string, string>(Object.entries(NAMED_EASINGS))

function readCurve(expression: string): Easing {
  const [, name, list] = /^(\w+)\((.*)\)$/.exec(expression) ?? []
  const args = list?.split(",") ?? []
  if (name === "steps" && /^\d+(,(true|false))?$/.test(list!)) return steps(Number(args[0]), args[1] === "true")
  if (!args.every((arg) => /^-?(\d+\.?\d*|\.\d+)$/.test(arg))) return linear
  const [a, b, c, d] = args.map(Number)
  if (name === "cubicBezier" && args.length === 4) return bezier(a!, b!, c!, d!)
  if (name === "spring" && args.length === 2) return spring(a!, b!)
  return linear
}

/** The curve from (0,0) to (1,1) with two control points. */
export function bezier(x1: number, y1: number, x2: number, y2: number): Easing {
  if (x1 === y1 && x2 === y2) return linear
  return (x) => {
    if (x === 0 || x === 1) return x
    let low = 0
    let high = 1
    let t = 0.5
    for (let i = 0; i < 100; i++) {
      t = (low + high) / 2
      const off = coordinate(t, x1, x2) - x
      if (Math.abs(off) <= 1e-7) break
      if (off > 0) high = t
      else low = t
    }
    return coordinate(t, y1, y2)
  }
}

function coordinate(t: number, a: number, b: number): number {
  return (((1 - 3 * b + 3 * a) * t + (3 * b - 6 * a)) * t + 3 * a) * t
}

function steps(count: number, jumpStart: boolean): Easing {
  return (progress) => {
    const at = clamp(progress, 0, 1) * count
    return (jumpStart ? Math.ceil(at) : Math.floor(at)) / count
  }
}

/**
 * A damped spring let go at 0 that settles at 1. The duration shapes how stiff it is; the curve always spans the whole
 * animation, from letting go to rest.
 */
export function spring(bounce: number, durationMs: number): Easing {
  const b = clamp(bounce, -1, 1)
  const turn = (2 * Math.PI) / (clamp(durationMs, 10, 10_000) / 1000)
  const damp = b >= 0 ? (1 - b) * 2 * turn : (2 * turn) / (1 + b)
  const stiffness = round(clamp(turn ** 2, 1e-11, 10_000))
  const damping = round(clamp(damp, 1e-11, 300))
  const position = springPosition(stiffness, damping)
  const settled = settlingTime(position)
  return (progress) => (progress === 0 || progress === 1 ? progress : position(progress * settled))
}

function springPosition(stiffness: number, damping: number): (seconds: number) => number {
  const w0 = clamp(Math.sqrt(stiffness), 1e-11, 1000)
  const ratio = damping / (2 * Math.sqrt(stiffness))
  if (ratio === 1) return (t) => 1 - (1 + w0 * t) * Math.exp(-w0 * t)
  const wd = w0 * Math.sqrt(Math.abs(1 - ratio ** 2))
  const b = (ratio * w0) / wd
  if (ratio < 1) return (t) => 1 - Math.exp(-ratio * w0 * t) * (Math.cos(wd * t) + b * Math.sin(wd * t))
  return (t) => 1 - ((1 + b) * Math.exp((wd - ratio * w0) * t) + (1 - b) * Math.exp(-(wd + ratio * w0) * t)) / 2
}

/** When the spring has been at rest for more than ten samples, a minute at most. */
function settlingTime(position: (seconds: number) => number): number {
  let atRest = 0
  let sample = 0
  for (; sample < 3000; sample++) {
    atRest = Math.abs(position(sample * 0.02) - 1) <= 5e-4 ? atRest + 1 : 0
    if (atRest > 10) break
  }
  return sample * 0.02
}
