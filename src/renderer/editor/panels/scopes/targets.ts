// The colours of colour bars, as the vectorscope marks them.

import type { Size } from "../../../../runtime/draw/box"
import type { Point } from "../../../../runtime/draw/matrix"
import { type Color, ycbcr } from "./counting"

export interface ColorTarget {
  name: string
  color: Color
  cb: number
  cr: number
}

const BARS: readonly (readonly [name: string, color: Color])[] = [
  ["R", [1, 0, 0]],
  ["Mg", [1, 0, 1]],
  ["B", [0, 0, 1]],
  ["Cy", [0, 1, 1]],
  ["G", [0, 1, 0]],
  ["Yl", [1, 1, 0]],
]

/** Of bars of that amplitude: 0.75 or 1. */
export const colorTargets = (amplitude: number): ColorTarget[] =>
  BARS.map(([name, color]) => {
    const { cb, cr } = ycbcr(...color)
    return { name, color, cb: cb * amplitude, cr: cr * amplitude }
  })

/** The side of a target's box: of bars at 75%, which carry the names, and of full ones. */
export const TARGET_BOX = 9
export const FULL_BOX = 5
const CLEARANCE = 2

/**
 * Where the names of the targets at 75% stand, counted from the middle of a scope with so many pixels for each unit of Cb
 * and Cr: outside their boxes, or all of them inside where one would cover the box of a full target.
 */
export function nameSpots(targets: readonly ColorTarget[], scale: number, names: readonly Size[]): Point[] {
  const spots = targets.map(({ cb, cr }, i) => {
    const { width, height } = names[i]!
    const distance = Math.hypot(cb, cr) || 1
    const [dx, dy] = [cb / distance, -cr / distance]
    const reach = (half: number, part: number) => (Math.abs(part) < 1e-6 ? Infinity : half / Math.abs(part))
    const clear = TARGET_BOX / 2 + CLEARANCE
    const along = Math.min(reach(clear + width / 2, dx), reach(clear + height / 2, dy))
    const at = { x: cb * scale, y: -cr * scale }
    const outside = { x: at.x + along * dx, y: at.y + along * dy }
    const inside = { x: at.x - along * dx, y: at.y - along * dy }
    // The same bar's full target.
    const full = { x: at.x / 0.75, y: at.y / 0.75 }
    const side = FULL_BOX + 2 * CLEARANCE
    const isCrowded =
      Math.abs(outside.x - full.x) < (width + side) / 2 && Math.abs(outside.y - full.y) < (height + side) / 2
    return { outside, inside, isCrowded }
  })
  const areInside = spots.some(({ isCrowded }) => isCrowded)
  return spots.map(({ outside, inside }) => (areInside ? inside : outside))
}
