// Colours as a composition writes them: hex, and whatever a 2D canvas understands.

import { clamp } from "../shared/numbers"

/** Red, green and blue up to 255, not rounded, and alpha up to 1. */
export type RGBA = readonly [red: number, green: number, blue: number, alpha: number]

const BLACK: RGBA = [0, 0, 0, 1]

/** Opaque black for what is no colour. */
export function parseColor(value: unknown): RGBA {
  const text = typeof value === "string" ? value.trim() : ""
  const known = parsed.get(text)
  if (known) return known
  const color = parseHex(text) ?? probeColor(text) ?? BLACK
  // A colour in motion is a new text on every frame.
  if (parsed.size > 5000) parsed.clear()
  parsed.set(text, color)
  return color
}

const parsed = new Map<string, RGBA>()

/** Whether `parseColor` understands the text. Without a canvas to ask, all but malformed hex counts. */
export function isColor(value: string): boolean {
  const text = value.trim()
  if (text.startsWith("#")) return /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.test(text)
  const canvas = probe()
  if (!canvas) return true
  // A canvas ignores what it does not understand and keeps the colour it had.
  const over = (color: string) => {
    canvas.fillStyle = color
    canvas.fillStyle = text
    return canvas.fillStyle
  }
  return over("#000") === over("#fff")
}

/** The colour as CSS, with `alpha` in place of its own. */
export function cssColor(color: unknown, alpha = 1): string {
  const [red, green, blue] = parseColor(color)
  return `rgba(${Math.round(red)},${Math.round(green)},${Math.round(blue)},${clamp(alpha, 0, 1)})`
}

/** The colour on the way from one to another. `progress` may overshoot, as a spring does. */
export function mixColors(from: string, to: string, progress: number): string {
  const a = parseColor(from)
  const b = parseColor(to)
  const channel = (i: 0 | 1 | 2 | 3) => a[i] + (b[i] - a[i]) * progress
  const mixed = [channel(0), channel(1), channel(2)].map(Math.round)
  const alpha = clamp(channel(3), 0, 1)
  return alpha === 1 ? `rgb(${mixed})` : `rgba(${mixed},${alpha})`
}

function parseHex(text: string): RGBA | undefined {
  if (!/^#[\da-f]{3,8}$/i.test(text)) return undefined
  const digits = text.length < 6 ? text.slice(1).replace(/./g, "$&$&") : text.slice(1)
  const pair = (i: number) => Number.parseInt(digits.slice(i * 2, i * 2 + 2), 16)
  return [pair(0), pair(1), pair(2), digits.length === 8 ? pair(3) / 255 : 1]
}

function probeColor(text: string): RGBA | undefined {
  const canvas = probe()
  if (!canvas || !text) return undefined
  canvas.fillStyle = "#000"
  canvas.fillStyle = text
  const normal = String(canvas.fillStyle)
  if (normal.startsWith("#")) return parseHex(normal)
  const [red, green, blue, alpha = 1] = (/^rgba?\((.*)\)$/.exec(normal)?.[1] ?? "").split(",").map(Number)
  if (red !== undefined && green !== undefined && blue !== undefined) return [red, green, blue, alpha]
  // Colours of wider spaces, such as oklch(), keep their form: only a painted pixel tells what they are.
  canvas.clearRect(0, 0, 1, 1)
  canvas.fillRect(0, 0, 1, 1)
  const [r = 0, g = 0, b = 0, a = 255] = canvas.getImageData(0, 0, 1, 1).data
  return [r, g, b, a / 255]
}

let context: OffscreenCanvasRenderingContext2D | null | undefined

/** A canvas to ask about colours, where there is one. */
function probe(): OffscreenCanvasRenderingContext2D | null {
  if (context === undefined) {
    const canvas = typeof OffscreenCanvas === "undefined" ? undefined : new OffscreenCanvas(1, 1)
    context = canvas?.getContext("2d", { willReadFrequently: true }) ?? null
  }
  return context
}
