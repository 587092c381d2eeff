import { readDigits, toCardinal, toCardinalFloat, toOrdinal } from "../../../../shared/text/number-words"

// How a written word is spoken, in the letters that the timing model knows. It looks for what was said: "50%" has the
// sound of FIFTY|PERCENT.

export interface NormalizedWord {
  /** As it is written. */
  text: string
  /** Letters A to Z and apostrophes, with `|` between spoken words; empty where nothing can be heard, as of a dash. */
  normalized: string
}

/** A longer number without commas is read digit by digit. */
const MAX_CARDINAL_DIGITS = 4

const CURRENCIES = new Map([
  ["$", "dollars"],
  ["£", "pounds"],
  ["€", "euros"],
])

const FRACTIONS = new Map([
  ["1/2", "one half"],
  ["1/3", "one third"],
  ["2/3", "two thirds"],
  ["1/4", "one quarter"],
  ["3/4", "three quarters"],
  ["1/5", "one fifth"],
  ["1/8", "one eighth"],
])

const EDGE_PUNCTUATION = /^[.,!?;:"'()[\]{}]+|[.,!?;:"'()[\]{}]+$/g
const DASHES = /[\u2010-\u2015\u2212]/g

export function normalizeWord(text: string): NormalizedWord {
  const plain = text.replace(/’/g, "'").replace(DASHES, "-")
  const folded = plain
    .normalize("NFKD")
    // What "½" falls into has a slash of its own.
    .replace(/\u2044/g, "/")
    .replace(/[^\0-\x7f]/g, "")
  // Folding drops these two signs.
  const withSign = stripEdges(plain)
  const spoken = spellNumberToken(/^[£€]/.test(withSign) ? withSign : stripEdges(folded))
  const read = spoken ?? folded.replace(/\d+/g, (digits) => ` ${spellDigitRun(digits)} `)
  const normalized = read
    .toUpperCase()
    .replace(/[^A-Z']+/g, "|")
    .replace(/^\||\|$/g, "")
  return { text, normalized }
}

const stripEdges = (text: string) => text.trim().replace(EDGE_PUNCTUATION, "")

/** How a number, an amount of money, a percentage, an ordinal, a time or a fraction is said; nothing for anything else. */
function spellNumberToken(token: string): string | undefined {
  return spellNumber(token) ?? spellTime(token) ?? spellGroup(token)
}

function spellNumber(token: string): string | undefined {
  const parts = /^([$£€])?(\d[\d,]*)(\.\d+)?(st|nd|rd|th)?(%)?$/i.exec(token)
  if (!parts) return undefined
  if (/^\d+$/.test(token)) return spellDigitRun(token)
  const [, currency = "", grouped = "", decimals, ordinal, percent] = parts
  const whole = grouped.replaceAll(",", "")
  const value = decimals ? Number(whole + decimals) : BigInt(whole)
  const isOrdinal = ordinal && (typeof value === "bigint" || Number.isInteger(value))
  const number = isOrdinal ? toOrdinal(value) : typeof value === "bigint" ? toCardinal(value) : toCardinalFloat(value)
  return [number, CURRENCIES.get(currency), percent && "percent"].filter(Boolean).join(" ")
}

function spellTime(token: string): string | undefined {
  const parts = /^(\d{1,2}):(\d{2})(?::(\d{2}))?\s*(?:([ap])\.?m\.?)?$/i.exec(token)
  if (!parts) return undefined
  const [, hour, minute, seconds, half] = parts
  const minutes = Number(minute)
  const isFullHour = minutes === 0 && !seconds && !half
  return [
    Number(hour) === 0 ? "twelve" : toCardinal(Number(hour)),
    isFullHour ? "o'clock" : minutes === 0 ? "" : minutes < 10 ? `oh ${toCardinal(minutes)}` : toCardinal(minutes),
    seconds && toCardinal(Number(seconds)),
    half && `${half.toLowerCase()} m`,
  ]
    .filter(Boolean)
    .join(" ")
}

function spellGroup(token: string): string | undefined {
  if (!/^\d+([/-]\d+)+$/.test(token)) return undefined
  const runs = token.split(/[/-]/)
  const isRange = runs.length === 2 && token.includes("-")
  return FRACTIONS.get(token) ?? runs.map(spellDigitRun).join(isRange ? " to " : " ")
}

/** "1984" is a number, "12345" and "007" are digits. */
function spellDigitRun(digits: string): string {
  const isNumber = digits.length <= MAX_CARDINAL_DIGITS && (digits === "0" || !digits.startsWith("0"))
  return isNumber ? toCardinal(Number(digits)) : readDigits(digits)
}
