// Where the parts of a colour wheel are for its values, and what a press on it means. Hues run clockwise from the right.

import { clamp, round } from "../../../../../shared/numbers"

/** Of a press so far right of the middle and below it; the puck goes as far as `reach`. */
export function wheelAt(dx: number, dy: number, reach: number): { hue: number; amount: number } {
  const share = Math.min(1, Math.hypot(dx, dy) / Math.max(1, reach))
  const degrees = share < 0.001 ? 0 : (Math.atan2(dy, dx) * 180) / Math.PI
  return { hue: (Math.round(degrees) + 360) % 360, amount: round(share * 100, 1) }
}

/** Where the puck is, from the middle. */
export function puckAt(hue: number, amount: number, reach: number): [x: number, y: number] {
  const angle = (hue * Math.PI) / 180
  const distance = (clamp(amount, 0, 100) / 100) * reach
  return [Math.cos(angle) * distance, Math.sin(angle) * distance]
}

/** The level of a press so far above the middle of its slider, which has `half` on each side. */
export const levelAt = (up: number, half: number): number => round(clamp((up / Math.max(1, half)) * 100, -100, 100), 1)
