import type { types as t } from "@babel/core"
import { MAKE_INERTS } from "../../../shared/source/tags"
import type { Stretch } from "../../edit/source/tree"

/** Names and values of props in turn, and where the source writes those of them that are numbers. */
export interface WrittenProps {
  props: readonly unknown[]
  numbers: readonly Stretch[]
}

/** An element or a text that never changes by itself, and where the source writes it. */
export interface WrittenInert extends Stretch {
  /** What an element is. The numbers are counted from its start. */
  element?: WrittenProps & { tag: string }
  /** It as a `Inert` or a text in JSON, up to the first of those in it. */
  json: string
  inside?: readonly WrittenInert[]
}

export function writtenText({ start, end }: t.Node, text: string): WrittenInert {
  return { start: start!, end: end!, json: quotable(text) }
}

export function writtenElement(
  { start, end }: Stretch,
  element: NonNullable<WrittenInert["element"]>,
  inside: readonly WrittenInert[] = [],
): WrittenInert {
  const json = quotable([element.tag, element.props])
  if (inside.length === 0) return { start, end, element, json }
  return { start, end, element, json: `${json.slice(0, -1)},[`, inside }
}

/** The code that makes siblings. */
export const codeOf = (run: readonly WrittenInert[]) => `${MAKE_INERTS}('[${run.map(jsonOf).join()}]')`

export function jsonOf({ json, inside }: WrittenInert): string {
  return inside ? `${json}${inside.map(jsonOf).join()}]]` : json
}

/** JSON as it stands between single quotes. */
const quotable = (value: unknown) => JSON.stringify(value).replace(/[\\']/g, "\\$&")
