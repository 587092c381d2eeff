// Whole numbers of any size, decimals and ordinals, as English speakers write them out.

const UNITS = [
  ..."zero one two three four five six seven eight nine ten eleven twelve".split(" "),
  ..."thirteen fourteen fifteen sixteen seventeen eighteen nineteen".split(" "),
]
const TENS = ["", "", ..."twenty thirty forty fifty sixty seventy eighty ninety".split(" ")]

const PREFIXES = ["", "un", "duo", "tre", "quattuor", "quin", "sex", "sept", "octo", "novem"]
const ROOTS = [
  ..."dec vigint trigint quadragint quinquagint".split(" "),
  ..."sexagint septuagint octogint nonagint".split(" "),
]

/** Each is a thousand times the one before; the first is a thousand. */
const SCALES = [
  ..."thousand million billion trillion quadrillion quintillion sextillion septillion octillion nonillion".split(" "),
  ...ROOTS.flatMap((root) => PREFIXES.map((prefix) => `${prefix}${root}illion`)),
  "centillion",
]
const LIMIT = 1000n ** BigInt(SCALES.length + 1)

const IRREGULAR_ORDINALS = new Map(
  Object.entries({
    one: "first",
    two: "second",
    three: "third",
    four: "fourth",
    five: "fifth",
    six: "sixth",
    seven: "seventh",
    eight: "eighth",
    nine: "ninth",
    ten: "tenth",
    eleven: "eleventh",
    twelve: "twelfth",
  }),
)

/** 1999 is "one thousand, nine hundred and ninety-nine". */
export function toCardinal(whole: number | bigint): string {
  const n = BigInt(whole)
  if (n < 0n) return `minus ${toCardinal(-n)}`
  if (n >= LIMIT) throw new Error(`abs(${n}) must be less than ${LIMIT}.`)
  if (n < 1000n) return belowThousand(Number(n))
  let scale = SCALES.length
  while (n < 1000n ** BigInt(scale)) scale--
  const size = 1000n ** BigInt(scale)
  const rest = n % size
  const joint = rest < 100n ? " and " : ", "
  return `${toCardinal(n / size)} ${SCALES[scale - 1]}${rest === 0n ? "" : joint + toCardinal(rest)}`
}

function belowThousand(n: number): string {
  if (n < 20) return UNITS[n]!
  if (n < 100) return TENS[Math.floor(n / 10)]! + (n % 10 === 0 ? "" : `-${UNITS[n % 10]}`)
  return `${UNITS[Math.floor(n / 100)]} hundred${n % 100 === 0 ? "" : ` and ${belowThousand(n % 100)}`}`
}

/** 3.14 is "three point one four". */
export function toCardinalFloat(value: number): string {
  if (!Number.isFinite(value)) throw new Error(`Cannot spell ${value}`)
  if (Number.isInteger(value)) return toCardinal(value)
  const places = decimalPlaces(value)
  const whole = Math.trunc(value)
  const scaled = Math.abs(value - whole) * 10 ** places
  const nearest = Math.round(scaled)
  const fraction = Math.abs(scaled - nearest) < 0.01 ? nearest : Math.floor(scaled)
  return `${toCardinal(whole)} point ${readDigits(String(BigInt(fraction)).padStart(places, "0"))}`
}

/** In the shortest text that reads back as the value. */
function decimalPlaces(value: number): number {
  const [digits = "", exponent = "0"] = String(value).split("e")
  return (digits.split(".")[1]?.length ?? 0) - Number(exponent)
}

/** 22 is "twenty-second". */
export function toOrdinal(whole: number | bigint): string {
  if (typeof whole === "number" && !Number.isInteger(whole)) {
    throw new Error(`Cannot treat float ${whole} as ordinal.`)
  }
  if (whole < 0) throw new Error(`Cannot treat negative num ${whole} as ordinal.`)
  return toCardinal(whole).replace(/[a-z]+$/, ordinalOf)
}

/** The last word of a number as an ordinal has it: "twenty" becomes "twentieth". */
export const ordinalOf = (word: string) => IRREGULAR_ORDINALS.get(word) ?? `${word.replace(/y$/, "ie")}th`

/** Digit by digit. */
export const readDigits = (digits: string) => Array.from(digits, (digit) => UNITS[Number(digit)]).join(" ")
