// Props come from project code: a number counts only when it is finite, anything else as if it weren't set.

export function numberOr(value: unknown, fallback: number): number {
  return typeof value === "number" && Number.isFinite(value) ? value : fallback
}

export function clamp(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), high)
}

/** An opacity, a crop or another share of a whole. */
export function shareOr(value: unknown, fallback: number): number {
  return clamp(numberOr(value, fallback), 0, 1)
}
