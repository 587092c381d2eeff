import type { types as t } from "@babel/core"
import { constantNamed, scopeOf, withoutTypes } from "../source/names"
import { attribute, type ElementPlace, type Place, type SourceTree, tagOf } from "../source/tree"

/**
 * The spread behind an attribute that gives its prop anew, so that a change of the attribute would do nothing. What
 * other files spread is not known.
 */
export function spreadOver(tree: SourceTree, element: ElementPlace, prop: string): t.JSXSpreadAttribute | undefined {
  const { attributes } = element.node.openingElement
  const present = attributes.indexOf(attribute(element, prop)!)
  return attributes
    .slice(present + 1)
    .filter((other) => other.type === "JSXSpreadAttribute")
    .find(({ argument }) => present >= 0 && gives(tree, element, argument, prop))
}

/** Whether a prop that isn't written may still come from a spread: only one whose values are all known gives nothing else. */
export function mayBeSpread(tree: SourceTree, element: ElementPlace, prop: string): boolean {
  return element.node.openingElement.attributes.some(
    (other) => other.type === "JSXSpreadAttribute" && gives(tree, element, other.argument, prop, true),
  )
}

/** Whether a component gives an element all props that it is given itself. */
export function passesAll({ params: [given] }: t.Function, { node }: ElementPlace): boolean {
  return node.openingElement.attributes.some((other) => {
    const spread = other.type === "JSXSpreadAttribute" ? withoutTypes(other.argument) : undefined
    return spread?.type === "Identifier" && given?.type === "Identifier" && spread.name === given.name
  })
}

/** `unknown` is the answer for what can't be told from the source. */
function gives(
  tree: SourceTree,
  place: Place,
  spread: t.Node,
  prop: string,
  unknown = false,
  seen = new Set<t.Node>(),
): boolean {
  const node = withoutTypes(spread)
  if (!node || seen.has(node)) return false
  seen.add(node)
  const inside = (other: t.Node) => gives(tree, place, other, prop, unknown, seen)
  switch (node.type) {
    case "ObjectExpression":
      return node.properties.some((property) =>
        property.type === "SpreadElement"
          ? inside(property.argument)
          : property.computed
            ? unknown
            : isNamed(property.key, prop),
      )
    case "LogicalExpression":
      return inside(node.left) || inside(node.right)
    case "ConditionalExpression":
      return inside(node.consequent) || inside(node.alternate)
    case "Identifier": {
      const value = constantNamed(place, node.name)
      if (value) return inside(value)
      return unknown || callersOf(tree, place, node.name).some((caller) => attribute(caller, prop))
    }
    default:
      return unknown
  }
}

function isNamed(key: t.Node, name: string): boolean {
  return (key.type === "Identifier" && key.name === name) || (key.type === "StringLiteral" && key.value === name)
}

/** Where a file uses the component that gets its props under this name. */
function callersOf(tree: SourceTree, place: Place, name: string): ElementPlace[] {
  const scope = scopeOf(place, name)
  let around: Place | undefined = place
  while (around && around.node !== scope) around = around.up
  const holder = around?.up?.node
  const id =
    around?.node.type === "FunctionDeclaration" ? around.node.id : holder?.type === "VariableDeclarator" && holder.id
  return id && id.type === "Identifier" ? tree.elements.filter((element) => tagOf(element) === id.name) : []
}
