import { clamp } from "../shared/numbers"

// Props come from project code: a number counts only when it is finite, anything else as if it weren't set.

export function numberOr(value: unknown, fallback: number): number {
  return typeof value === "number" && Number.isFinite(value) ? value : fallback
}

/** An opacity, a crop or another share of a whole. */
export function shareOr(value: unknown, fallback: number): number {
  return clamp(numberOr(value, fallback), 0, 1)
}

/** As it is written: a text that reads as a number is one too. */
export function writtenNumber(value: unknown): number | undefined {
  const number = typeof value === "string" && value.trim() !== "" ? Number(value) : value
  return typeof number === "number" && Number.isFinite(number) ? number : undefined
}
