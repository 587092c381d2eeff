// Numbers as they are said, each word by itself: a lexicon may have "twenty" and "one", and no "twenty-one".

import { ordinalOf, readDigits, toCardinal } from "../../../shared/text/number-words"

const CURRENCIES: Record<string, string> = { $: "dollars", "€": "euros", "£": "pounds" }
const SCALE_ENDINGS: Record<string, string> = {
  k: "thousand",
  m: "million",
  b: "billion",
  bn: "billion",
  t: "trillion",
}

/** A number, or its digits as they are written: very long ones are read one by one. */
export function cardinal(n: number | string): string[] {
  if (Number(n) >= 1e15) return digits(String(n))
  const words = toCardinal(Number(n)).split(/[ ,-]+/)
  return words.filter((word) => word !== "and")
}

const digits = (written: string) => readDigits(written).split(" ")

export function year(n: number): string[] {
  const [century, rest] = [Math.floor(n / 100), n % 100]
  if (n >= 2000 && n < 2010) return cardinal(n)
  if (rest === 0) return [...cardinal(century), "hundred"]
  return [...cardinal(century), ...(rest < 10 ? ["oh"] : []), ...cardinal(rest)]
}

function ordinal(written: string): string[] {
  const words = cardinal(written)
  return [...words.slice(0, -1), ordinalOf(words.at(-1)!)]
}

const NUMBER = /^([$€£]?)(\d{1,3}(?:,\d{3})+|\d+)(?:\.(\d+))?(st|nd|rd|th|%|k|m|bn|b|t|s)?$/i

/** How a number, a sum, a share or a year is said; nothing for what is none of them. */
export function numberWords(token: string): string[] | undefined {
  const [, currency = "", whole = "", decimals, ending = ""] = NUMBER.exec(token) ?? []
  const end = ending.toLowerCase()
  // In scripts for video 4K is a resolution; only $4K is money.
  if (!whole || (end === "k" && !currency)) return undefined
  const written = whole.replaceAll(",", "")
  const n = Number(written)
  if (/^(st|nd|rd|th)$/.test(end)) return decimals ? undefined : ordinal(written)
  const isYear = !currency && !decimals && /^\d{4}$/.test(whole) && n >= 1100 && n < 2100 && end !== "%"
  if (end === "s") return isYear ? plural(year(n)) : undefined
  return [
    ...(isYear ? year(n) : cardinal(written)),
    ...(decimals ? ["point", ...digits(decimals)] : []),
    ...(SCALE_ENDINGS[end] ? [SCALE_ENDINGS[end]] : []),
    ...(end === "%" ? ["percent"] : []),
    ...(CURRENCIES[currency] ? [CURRENCIES[currency]] : []),
  ]
}

function plural(words: string[]): string[] {
  const last = words.at(-1)!
  return [...words.slice(0, -1), last.endsWith("y") ? `${last.slice(0, -1)}ies` : `${last}s`]
}
