import type { types as t } from "@babel/core"
import { MAKE_STILLS } from "../../../shared/source/tags"

/** An element or a text that never changes by itself, and where the source writes it. */
export interface WrittenStill {
  start: number
  end: number
  /** It as a `Still` or a text in JSON, up to the first of those in it. */
  json: string
  inside?: readonly WrittenStill[]
}

export function writtenText({ start, end }: t.Node, text: string): WrittenStill {
  return { start: start!, end: end!, json: quotable(text) }
}

export function writtenElement(
  { start, end }: t.Node,
  tag: string,
  props: readonly unknown[],
  inside: readonly WrittenStill[],
): WrittenStill {
  const json = quotable([tag, props])
  if (inside.length === 0) return { start: start!, end: end!, json }
  return { start: start!, end: end!, json: `${json.slice(0, -1)},[`, inside }
}

/** The code that makes siblings. */
export const codeOf = (run: readonly WrittenStill[]) => `${MAKE_STILLS}('[${run.map(jsonOf).join()}]')`

export function jsonOf({ json, inside }: WrittenStill): string {
  return inside ? `${json}${inside.map(jsonOf).join()}]]` : json
}

/** JSON as it stands between single quotes. */
const quotable = (value: unknown) => JSON.stringify(value).replace(/[\\']/g, "\\$&")
