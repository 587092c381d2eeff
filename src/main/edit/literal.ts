// Values as a person would write them into source.

import { round } from "../../shared/numbers"

/** Every digit that the number has. */
export const EXACT = "exact"
type Places = number | typeof EXACT

/** Three decimals keep the frame that a time names. */
const TIMES = ["start", "end", "sourceIn", "sourceOut", "duration", "time", "keep", "workarea"]
/** People set them in percent, with a decimal. What a keyframe says can be one. */
const SHARES = [
  ...["cropLeft", "cropTop", "cropRight", "cropBottom"],
  ...["scale", "scaleX", "scaleY", "opacity", "backgroundOpacity", "value"],
]
const PLACES: ReadonlyMap<string, Places> = new Map<string, Places>([
  ["uniforms", EXACT],
  ["playbackRate", 4],
  ...[...TIMES, ...SHARES].map((name) => [name, 3] as const),
])

/** A value as a literal; throws for one that source can't hold. */
export function literalText(value: unknown, places: Places = 2): string {
  if (value === null) return "null"
  switch (typeof value) {
    case "undefined":
    case "boolean":
      return String(value)
    case "number":
      return String(places === EXACT || Number.isInteger(value) ? value : round(value, places))
    case "string":
      return JSON.stringify(value)
    case "object":
      if (Array.isArray(value)) return `[${value.map((item) => literalText(item, places)).join(", ")}]`
      return recordText(value, places)
    default:
      throw new Error(`Cannot write ${typeof value} into source`)
  }
}

function recordText(record: object, places: Places): string {
  const fields = Object.entries(record)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => {
      const name = /^[A-Za-z_$][\w$]*$/.test(key) ? key : JSON.stringify(key)
      return `${name}: ${literalText(value, places)}`
    })
  return fields.length > 0 ? `{ ${fields.join(", ")} }` : "{}"
}

/** What stands behind the equals sign of an attribute; nothing for true, which needs none. */
export function attributeValue(name: string, value: unknown): string | undefined {
  if (value === true) return undefined
  // A quoted attribute knows no escapes.
  if (typeof value === "string" && !/["&\p{Cc}\p{Cs}\u2028\u2029]/u.test(value)) return `"${value}"`
  return `{${literalText(value, PLACES.get(name))}}`
}

export function attributeText(name: string, value: unknown): string {
  if (!/^[\p{ID_Start}$_][\p{ID_Continue}$-]*(:[\p{ID_Start}$_][\p{ID_Continue}$-]*)?$/u.test(name)) {
    throw new Error(`Cannot write a prop named ${JSON.stringify(name)} into source`)
  }
  const text = attributeValue(name, value)
  return text === undefined ? name : `${name}=${text}`
}

/** Text as the content of an element. Runs of white space would be drawn as one blank unless they are quoted. */
export function elementContent(text: string): string {
  return /[{}<>&\p{Cc}\p{Cs}]|^\s|\s$|\s\s|[^\S ]/u.test(text) ? `{${JSON.stringify(text)}}` : text
}
