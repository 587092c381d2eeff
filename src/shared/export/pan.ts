// The preview and the export place sound between left and right by one law.

import { clamp } from "../numbers"

export const PAN_MIN = -100
export const PAN_MAX = 100

export function clampPan(value: unknown): number {
  return Number.isFinite(value) ? clamp(value as number, PAN_MIN, PAN_MAX) : 0
}

/** Full level on both sides in the middle; towards one side only the other gets quieter. */
export function panGains(pan: number): { left: number; right: number } {
  const angle = ((clampPan(pan) / 100 + 1) * Math.PI) / 4
  return { left: Math.min(1, Math.cos(angle) * Math.SQRT2), right: Math.min(1, Math.sin(angle) * Math.SQRT2) }
}
