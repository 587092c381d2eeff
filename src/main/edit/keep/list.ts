// The `keep` list of a cut clip, where its source writes it.

import type { types as t } from "@babel/core"
import { plainNumber } from "../plain-value"
import { constantNamed, withoutTypes } from "../source/names"
import { attribute, type ElementPlace, type SourceTree } from "../source/tree"

export type Range = readonly [sourceIn: number, sourceOut: number]

/** Finds the list; none for a plain clip. Throws a sentence for one that can't be edited in place. */
export function keepArray(tree: SourceTree, element: ElementPlace): t.ArrayExpression | undefined {
  const keep = attribute(element, "keep")
  if (!keep) return undefined
  const list = keep.value?.type === "JSXExpressionContainer" ? listIn(element, keep.value.expression) : undefined
  if (list) return list
  const source = keep.value ? tree.source(keep.value) : "nothing"
  throw new Error(
    `keep comes from ${source}, which is not a list in this file. Write keep={[[in, out], ...]} on the element, or as a const in the same file.`,
  )
}

/** The list that an expression writes out or names. */
export function listIn(element: ElementPlace, expression: t.Node): t.ArrayExpression | undefined {
  const written = withoutTypes(expression)
  const list = written?.type === "Identifier" ? constantNamed(element, written.name) : written
  return list?.type === "ArrayExpression" ? list : undefined
}

/** The range that an entry writes out; none for anything else. */
export function rangeOf(entry: t.Node | null): Range | undefined {
  if (entry?.type !== "ArrayExpression" || entry.elements.length !== 2) return undefined
  const [sourceIn, sourceOut] = entry.elements.map(plainNumber)
  return sourceIn === undefined || sourceOut === undefined ? undefined : [sourceIn, sourceOut]
}
