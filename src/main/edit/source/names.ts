// The names that a source uses, and where it declares them.

import { types as t } from "@babel/core"
import { nodesIn, type Place } from "./tree"

/** The nearest scope that declares a name as a place sees it; none for what is there everywhere, such as `Math`. */
export function scopeOf(place: Place, name: string): t.Node | undefined {
  return scopeAround(place, name)?.node
}

/** The same with the way up from there. */
export function scopeAround(place: Place, name: string): Place | undefined {
  for (let around: Place | undefined = place; around; around = around.up) {
    if (declares(around.node, name)) return around
  }
}

/** The statement that says what a name is where a place stands. */
export function declarationOf(place: Place, name: string): t.Statement | undefined {
  const scope = scopeOf(place, name)
  return scope && statementsOf(scope).find((statement) => isDeclaredIn(statement, name))
}

/** What the nearest `const` of a name holds. Anything else of that name hides those further out. */
export function constantNamed(place: Place, name: string): t.Node | null | undefined {
  const found = declarationOf(place, name)
  const declaration = found?.type === "ExportNamedDeclaration" ? found.declaration : found
  if (declaration?.type !== "VariableDeclaration" || declaration.kind !== "const") return undefined
  return withoutTypes(declaration.declarations.find(({ id }) => id.type === "Identifier" && id.name === name)?.init)
}

export function withoutTypes(node: t.Node | null | undefined): t.Node | null | undefined {
  const isTyped =
    node?.type === "TSAsExpression" ||
    node?.type === "TSSatisfiesExpression" ||
    node?.type === "TSNonNullExpression" ||
    node?.type === "TSTypeAssertion"
  return isTyped ? withoutTypes(node.expression) : node
}

/** The names that a node takes from around it, but for those of types. */
export function namesUsedIn(node: t.Node): Set<string> {
  return new Set(Array.from(namedIn(node), ({ name }) => name))
}

/** The places in a node that name what is declared around it. */
export function* namedIn(node: t.Node): Generator<{ place: Place; name: string }> {
  for (const place of nodesIn(node, isType)) {
    const name = referredTo(place)
    if (name !== undefined && !scopeOf(place, name)) yield { place, name }
  }
}

/** The name by which a node reads a variable or names a component. */
export function referredTo({ node, up }: Place): string | undefined {
  if (node.type === "JSXIdentifier") {
    const isObject = up?.node.type === "JSXMemberExpression" && up.node.object === node
    const isComponent = /^JSX(Open|Clos)ingElement$/.test(up?.node.type ?? "") && /^[^a-z]/.test(node.name)
    return isObject || isComponent ? node.name : undefined
  }
  const isRead = node.type === "Identifier" && (!up || t.isReferenced(node, up.node, up.up?.node))
  return isRead ? node.name : undefined
}

function declares(node: t.Node, name: string): boolean {
  const isIn = (declaration: t.Node | null | undefined) => !!declaration && name in t.getBindingIdentifiers(declaration)
  if (t.isFunction(node)) return node.params.some(isIn) || (node.type === "FunctionExpression" && isIn(node.id))
  switch (node.type) {
    case "ForStatement":
      return isIn(node.init)
    case "ForInStatement":
    case "ForOfStatement":
      return isIn(node.left)
    case "CatchClause":
      return isIn(node.param)
    default:
      return statementsOf(node).some((statement) => isDeclaredIn(statement, name))
  }
}

function isDeclaredIn(statement: t.Statement, name: string): boolean {
  const declaration = statement.type === "ExportNamedDeclaration" ? statement.declaration : statement
  if (declaration?.type === "TSEnumDeclaration") return declaration.id.name === name
  return name in t.getOuterBindingIdentifiers(statement)
}

function statementsOf(node: t.Node): readonly t.Statement[] {
  if (node.type === "SwitchCase") return node.consequent
  return node.type === "Program" || node.type === "BlockStatement" ? node.body : []
}

const isType = (node: t.Node) =>
  t.isTSType(node) || node.type === "TSTypeAnnotation" || node.type === "TSTypeParameterInstantiation"
