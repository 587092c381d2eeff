// The `keep` list of a cut clip, where its source writes it.

import { types as t } from "@babel/core"
import { plainNumber } from "../plain-value"
import { attribute, type ElementPlace, type Place, type SourceTree } from "../source/tree"

export type Range = readonly [sourceIn: number, sourceOut: number]

/** Finds the list; none for a plain clip. Throws a sentence for one that can't be edited in place. */
export function keepArray(tree: SourceTree, element: ElementPlace): t.ArrayExpression | undefined {
  const keep = attribute(element, "keep")
  if (!keep) return undefined
  const written = keep.value?.type === "JSXExpressionContainer" ? withoutTypes(keep.value.expression) : undefined
  const list = written?.type === "Identifier" ? withoutTypes(constant(element, written.name)) : written
  if (list?.type === "ArrayExpression") return list
  const source = keep.value ? tree.source(keep.value) : "nothing"
  throw new Error(
    `keep comes from ${source}, which is not a list in this file. Write keep={[[in, out], ...]} on the element, or as a const in the same file.`,
  )
}

/** The range that an entry writes out; none for anything else. */
export function rangeOf(entry: t.Node | null): Range | undefined {
  if (entry?.type !== "ArrayExpression" || entry.elements.length !== 2) return undefined
  const [sourceIn, sourceOut] = entry.elements.map(plainNumber)
  return sourceIn === undefined || sourceOut === undefined ? undefined : [sourceIn, sourceOut]
}

/** What the nearest `const` of a name holds. Anything else of that name hides those further out. */
function constant(place: Place, name: string): t.Node | null | undefined {
  for (let around = place.up; around; around = around.up) {
    const { node } = around
    if (t.isFunction(node) && node.params.some((param) => name in t.getBindingIdentifiers(param))) return undefined
    const found = statementsOf(node).find((statement) => name in t.getOuterBindingIdentifiers(statement))
    if (!found) continue
    const declaration = found.type === "ExportNamedDeclaration" ? found.declaration : found
    if (declaration?.type !== "VariableDeclaration" || declaration.kind !== "const") return undefined
    return declaration.declarations.find(({ id }) => id.type === "Identifier" && id.name === name)?.init
  }
}

function statementsOf(node: t.Node): readonly t.Statement[] {
  if (node.type === "SwitchCase") return node.consequent
  return node.type === "Program" || node.type === "BlockStatement" ? node.body : []
}

function withoutTypes(node: t.Node | null | undefined): t.Node | null | undefined {
  const isTyped =
    node?.type === "TSAsExpression" ||
    node?.type === "TSSatisfiesExpression" ||
    node?.type === "TSNonNullExpression" ||
    node?.type === "TSTypeAssertion"
  return isTyped ? withoutTypes(node.expression) : node
}
