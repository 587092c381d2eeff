import { types as t } from "@babel/core"
import { addressOf, numberedId } from "../../../shared/source/address"
import { VIEW_STATE_ATTRS } from "../../../shared/source/edits"
import { USE_PROP } from "../../../shared/source/tags"
import { placeNames, useNames } from "../../edit/components/use-names"
import { attribute, isComposition, literalId, loopOf, nameOf, type SourceTree, tagOf } from "../../edit/source/tree"
import { type Literal, literalOf } from "./literal-of"

/** The editor's view of elements, by address and attribute. */
export type ElementViews = Record<string, Record<string, Literal>>

export interface Fault {
  node: t.Node
  message: string
}

/**
 * Gives a file's composition elements their addresses, and takes the editor's view state out of them. Finds the first
 * fault in how they are named.
 */
export function markElements(tree: SourceTree, file: string, views: ElementViews): Fault | undefined {
  const loops = new Map<t.Node, string>(
    tree.loops.map(({ node }, index) => [node, addressOf(file, numberedId("~", index))]),
  )
  const ids = new Set<string>()
  const named = new Map<t.Node, string>()
  // Tells a keyed element from others that get the same keys.
  const placeOf = placeNames(({ node }) => named.get(node))
  const uses = useNames(tree)
  let nameless = 0
  for (const { node } of tree.elements) {
    const use = uses.get(node)
    if (use !== undefined) node.openingElement.attributes.push(prop(USE_PROP, addressOf(file, use)))
  }
  for (const element of tree.elements.filter(isComposition)) {
    const opening = element.node.openingElement
    const loop = loopOf(element)
    const id = literalId(element)
    const written = opening.attributes.filter((given) => given.type === "JSXAttribute" && nameOf(given) === "id").length
    if (written > 1) {
      return { node: opening, message: `<${tagOf(element)}> has ${written} \`id\` attributes; an element can have one` }
    }
    if (id !== undefined && ids.has(id) && !loop) {
      const message = `id "${id}" is used by two elements in ${file}; ids must be unique within a file`
      return { node: opening, message }
    }
    if (id !== undefined) {
      ids.add(id)
      named.set(element.node, id)
    }

    const address = addressOf(file, id ?? numberedId("@", nameless++))
    const view = takeViewState(opening)
    if (view) views[address] = view
    // The address holds a written id; one that is computed arrives as a prop.
    if (id !== undefined) opening.attributes.splice(opening.attributes.indexOf(attribute(element, "id")!), 1)
    // Behind all that the author wrote, so that no spread takes their place.
    opening.attributes.push(prop("__source", address))
    if (id === undefined && written === 1) opening.attributes.push(prop("__keyed", placeOf(element)))
    if (loop) opening.attributes.push(prop("__loop", loops.get(loop.node)))
  }
}

function takeViewState(opening: t.JSXOpeningElement): Record<string, Literal> | undefined {
  const isViewState = (given: t.Node): given is t.JSXAttribute =>
    given.type === "JSXAttribute" && VIEW_STATE_ATTRS.includes(nameOf(given))
  const found = opening.attributes.filter(isViewState)
  if (found.length === 0) return undefined
  opening.attributes = opening.attributes.filter((given) => !isViewState(given))
  const view: Record<string, Literal> = {}
  for (const given of found) {
    const value = given.value ? literalOf(given.value) : true
    if (value !== undefined) view[nameOf(given)] = value
  }
  return view
}

function prop(name: string, value?: string): t.JSXAttribute {
  return t.jsxAttribute(t.jsxIdentifier(name), value === undefined ? null : t.stringLiteral(value))
}
