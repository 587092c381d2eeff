// Values that are written out in source, not computed.

import type { types as t } from "@babel/core"

/** The number or text that an expression writes out; nothing for any other expression. */
export function plainValue(node: t.Node | null | undefined): number | string | undefined {
  if (node?.type === "StringLiteral") return node.value
  if (node?.type === "TemplateLiteral" && node.expressions.length === 0)
    return node.quasis[0]!.value.cooked ?? undefined
  return plainNumber(node)
}

export function plainNumber(node: t.Node | null | undefined): number | undefined {
  if (node?.type === "NumericLiteral") return node.value
  if (node?.type === "UnaryExpression" && node.operator === "-" && node.argument.type === "NumericLiteral") {
    return -node.argument.value
  }
}

/** Whether an expression is a literal through and through: a list or a record may hold further ones. */
export function isLiteral(node: t.Node | null): boolean {
  switch (node?.type) {
    case "BooleanLiteral":
    case "NullLiteral":
      return true
    case "ArrayExpression":
      return node.elements.every(isLiteral)
    case "ObjectExpression":
      return node.properties.every(
        (property) =>
          property.type === "ObjectProperty" && !property.computed && !property.shorthand && isLiteral(property.value),
      )
    default:
      return plainValue(node) !== undefined
  }
}
