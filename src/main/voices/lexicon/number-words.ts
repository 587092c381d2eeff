// Numbers as they are said, each word by itself: a lexicon may have "twenty" and "one", and no "twenty-one".

const UNITS = (
  "zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen " +
  "eighteen nineteen"
).split(" ")
const TENS = ["", "", ..."twenty thirty forty fifty sixty seventy eighty ninety".split(" ")]
const SCALES = ["", "thousand", "million", "billion", "trillion"]

const ORDINALS: Record<string, string> = {
  one: "first",
  two: "second",
  three: "third",
  five: "fifth",
  eight: "eighth",
  nine: "ninth",
  twelve: "twelfth",
}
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
  const groups = Number(n).toLocaleString("en-US").split(",").map(Number)
  const words = groups.flatMap((group, i) => {
    const scale = SCALES[groups.length - 1 - i]
    return group === 0 ? [] : [...belowThousand(group), ...(scale ? [scale] : [])]
  })
  return words.length > 0 ? words : [UNITS[0]!]
}

function belowThousand(n: number): string[] {
  const [hundreds, rest] = [Math.floor(n / 100), n % 100]
  const [tens, unit] = rest < 20 ? [0, rest] : [Math.floor(rest / 10), rest % 10]
  return [
    ...(hundreds > 0 ? [UNITS[hundreds]!, "hundred"] : []),
    ...(tens > 0 ? [TENS[tens]!] : []),
    ...(unit > 0 ? [UNITS[unit]!] : []),
  ]
}

const digits = (written: string) => [...written].map((digit) => UNITS[Number(digit)]!)

export function year(n: number): string[] {
  const [century, rest] = [Math.floor(n / 100), n % 100]
  if (n >= 2000 && n < 2010) return cardinal(n)
  if (rest === 0) return [...cardinal(century), "hundred"]
  return [...cardinal(century), ...(rest < 10 ? ["oh"] : []), ...cardinal(rest)]
}

function ordinal(n: number): string[] {
  const words = cardinal(n)
  const last = words.pop()!
  return [...words, ORDINALS[last] ?? `${last.replace(/y$/, "ie")}th`]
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
  if (/^(st|nd|rd|th)$/.test(end)) return decimals ? undefined : ordinal(n)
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
