import { clamp, round } from "../../../../../shared/numbers"

interface NumberRange {
  min?: number
  max?: number
}

/** Keeps a number within its range, and to three decimals. */
export function clampNumber(value: number, { min = -Infinity, max = Infinity }: NumberRange): number {
  return round(clamp(value, min, max))
}

/** What a box shows of a value. */
export function numberText(value: unknown): string {
  return typeof value === "number" ? String(round(value)) : String(value ?? "")
}

/** A value that can be counted up from. Absent is 0; a time written as text is no number. */
export function countable(value: unknown): number | undefined {
  const number = value === undefined || value === null ? 0 : typeof value === "number" ? value : Number.NaN
  return Number.isFinite(number) ? number : undefined
}

/** Where a drag of `dx` pixels leads: one step for each, at whole steps counted from 0. */
export function scrubbed(start: number, dx: number, step: number, range: NumberRange): number {
  return clampNumber(Math.round((start + dx * step) / step) * step, range)
}

/**
 * The number that somebody has typed, by whatever keyboard and in the way of any country: 0,5 is a half, and 1.234,5 as
 * much as 1,234.5. Nothing for any other text.
 */
export function readNumber(text: string): number | undefined {
  const plain = text
    .normalize("NFKC")
    .replace(/[\s'’]/g, "")
    .replace("\u2212", "-")
  // A single mark parts the decimals, whichever it is.
  const [, group] = /^[+-]?\d{1,3}([.,])\d{2,3}(?:\1\d{3}|(?!\1)[.,])/.exec(plain) ?? []
  const whole = (group ? plain.replaceAll(group, "") : plain).replace(",", ".")
  const number = Number(whole)
  return whole !== "" && Number.isFinite(number) ? number : undefined
}

/**
 * What somebody has typed into a field that opened with `opened`; nothing when they left it as it was. The value can have
 * more decimals than the field shows, and would lose them.
 */
export function typedNumber(text: string, opened: string): number | undefined {
  return text.trim() === opened.trim() ? undefined : readNumber(text.replace(/[^\d.,]*$/, ""))
}
