// A frame's pixels counted into what scopes show of them, and the counts made into pictures. Colours are read as encoded
// BT.709 values. Nothing here needs a page.

import { clamp } from "../../../../shared/numbers"

export interface Counts {
  columns: number
  /** From the top. */
  rows: number
  /** Row by row. */
  data: Uint32Array
  /** What lights a cell fully. */
  full: number
}

/** Each code value of 8 bits has a row of its own. */
const WAVEFORM_ROWS = 256
/** Odd, so that no colour at all has a cell in the middle. */
const VECTOR_SIZE = 255
/** How far the vectorscope reaches from its middle in Cb and Cr. Every full colour lies within. */
export const VECTOR_EXTENT = 0.6

export interface YCbCr {
  y: number
  cb: number
  cr: number
}

/** Of red, green and blue from 0 to 1. */
export function ycbcr(red: number, green: number, blue: number): YCbCr {
  const y = 0.2126 * red + 0.7152 * green + 0.0722 * blue
  return { y, cb: (blue - y) / 1.8556, cr: (red - y) / 1.5748 }
}

/** How often each level of light occurs in each column of the frame. White is at the top. */
export function countWaveform({ data: pixels, width, height }: ImageData, rows = WAVEFORM_ROWS): Counts {
  const data = new Uint32Array(width * rows)
  forEachPixel(pixels, (at, red, green, blue) => {
    const row = clamp(Math.round(ycbcr(red, green, blue).y * (rows - 1)), 0, rows - 1)
    data[(rows - 1 - row) * width + (at % width)]!++
  })
  return { columns: width, rows, data, full: Math.max(1, height / 2) }
}

/** How often each colour occurs in the frame, whatever its light. Blue is at the right, red at the top. */
export function countVectors({ data: pixels }: ImageData, size = VECTOR_SIZE): Counts {
  const data = new Uint32Array(size * size)
  let landed = 0
  forEachPixel(pixels, (_, red, green, blue) => {
    const { cb, cr } = ycbcr(red, green, blue)
    const cell = vectorCell(cb, cr, size)
    if (cell === undefined) return
    data[cell]!++
    landed++
  })
  return { columns: size, rows: size, data, full: Math.max(1, landed / 64) }
}

/** Where a colour falls on a grid of so many cells each way; nothing beyond its edge. */
export function vectorCell(cb: number, cr: number, size = VECTOR_SIZE): number | undefined {
  const x = Math.round((cb / VECTOR_EXTENT / 2 + 0.5) * (size - 1))
  const y = Math.round((0.5 - cr / VECTOR_EXTENT / 2) * (size - 1))
  return x < 0 || y < 0 || x >= size || y >= size ? undefined : y * size + x
}

function forEachPixel(
  pixels: Uint8ClampedArray,
  see: (at: number, red: number, green: number, blue: number) => void,
): void {
  for (let i = 0; i < pixels.length; i += 4) {
    if (pixels[i + 3] !== 0) see(i / 4, pixels[i]! / 255, pixels[i + 1]! / 255, pixels[i + 2]! / 255)
  }
}

/** How bright a cell is, from 0 to 1: like phosphor, one hit shows, and more of them add less and less. */
export function brightness(count: number, full: number): number {
  if (count <= 0) return 0
  return Math.min(1, 0.12 + (0.88 * Math.log(1 + count)) / Math.log(1 + Math.max(1, full)))
}

export type Color = readonly [red: number, green: number, blue: number]

/** The trace of the counts as RGBA, with the colour scaled by the alpha. `glows` lights the cells around each hit, too. */
export function paint(counts: Counts, [red, green, blue]: Color, glows: boolean): Uint8ClampedArray {
  const points = new Float32Array(counts.data.length)
  for (let i = 0; i < points.length; i++) points[i] = brightness(counts.data[i]!, counts.full)
  const light = glows ? glowing(points, counts) : points
  const pixels = new Uint8ClampedArray(light.length * 4)
  for (let i = 0; i < light.length; i++) {
    const alpha = light[i]! * 255
    pixels[i * 4] = red * alpha
    pixels[i * 4 + 1] = green * alpha
    pixels[i * 4 + 2] = blue * alpha
    pixels[i * 4 + 3] = alpha
  }
  return pixels
}

/** What a cell gets of a point's light: the point itself, its neighbours, and those at its corners. */
const GLOW = [1, 0.6, 0.35]

function glowing(points: Float32Array, { columns, rows }: Counts): Float32Array {
  const light = new Float32Array(points.length)
  for (const [i, own] of points.entries()) {
    if (own === 0) continue
    const [x, y] = [i % columns, Math.floor(i / columns)]
    for (let toY = Math.max(0, y - 1); toY <= Math.min(rows - 1, y + 1); toY++) {
      for (let toX = Math.max(0, x - 1); toX <= Math.min(columns - 1, x + 1); toX++) {
        const at = toY * columns + toX
        light[at] = Math.max(light[at]!, own * GLOW[Math.abs(toX - x) + Math.abs(toY - y)]!)
      }
    }
  }
  return light
}

const MOST_W = 480
const MOST_H = 270

/** The size at which a frame is counted: a 1080p frame by every fourth pixel each way. */
export function countedSize(width: number, height: number): { width: number; height: number } {
  const scale = Math.min(1, MOST_W / Math.max(1, width), MOST_H / Math.max(1, height))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}
