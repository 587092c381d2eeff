import { invalidInput } from "../../shared/failure"

const NAME_MAX = 60

export function cleanName(value: unknown): string {
  const name = String(value ?? "")
    .replace(/\s+/g, " ")
    .trim()
    .slice(0, NAME_MAX)
    .trimEnd()
  if (!name) throw invalidInput("A workspace needs a name; pass one.")
  return name
}

/** The first character, if it is an emoji as people see one: a family, a flag, a keycap. */
export function cleanIcon(value: unknown): string {
  const text = String(value ?? "").trim()
  const [first] = new Intl.Segmenter(undefined, { granularity: "grapheme" }).segment(text)
  const icon = first?.segment ?? ""
  return /\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20E3/u.test(icon) ? icon : ""
}
