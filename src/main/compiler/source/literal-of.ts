import type { types as t } from "@babel/core"
import { plainValue } from "../../edit/plain-value"

export type Literal = string | number | boolean | null | (Literal | undefined)[]

/** The value that an attribute or a constant writes out; nothing for one that is computed. */
export function literalOf(node: t.Node | null | undefined): Literal | undefined {
  switch (node?.type) {
    case "BooleanLiteral":
      return node.value
    case "NullLiteral":
      return null
    case "ArrayExpression":
      return node.elements.map(literalOf)
    case "JSXExpressionContainer":
      return literalOf(node.expression)
    default:
      return plainValue(node)
  }
}
