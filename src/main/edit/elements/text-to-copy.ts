// A copy must have nothing in common with what it was copied from. Markup that a variable holds is drawn once, however
// often it is named: a copy that names it, too, would take it away.

import { types as t } from "@babel/core"
import type { Address } from "../../../shared/source/edits"
import { type Batch, InLoop, refuse } from "../batch"
import { type Definition, definitionOf, givenProp, isComponent, isNamedAlone } from "../components/definitions"
import { type Drawing, drawingOf, isOneOfSeveral, standsFor } from "../components/uses"
import { indented, outdented } from "../markup"
import type { SourceFile } from "../source/file"
import { indentationAt } from "../source/layout"
import { namedIn, scopeOf, withoutTypes } from "../source/names"
import { applySplices, type Splice } from "../source/splice"
import { attribute, nameOf, nodesIn, type Place, plainString, tagOf } from "../source/tree"

/** The text of a copy, and which others of those that are copied it draws, too. */
interface CopyText {
  text: string
  others: readonly Address[]
}

/**
 * The source text for a copy of what stands at an address: what it would share is written out, and an id that a component
 * shows is no plain one, which copies get anew.
 */
export async function textToCopy(batch: Batch, address: Address, together: readonly Address[]): Promise<CopyText> {
  const found = await batch.locateSingle(address)
  const drawing = await drawingOf(batch, found)
  const isShared = drawing !== undefined && (await isOneOfSeveral(batch, found))
  const own: Definition = { file: found.file, place: found.element }
  const bound = new Set<string>()
  const text = await ownText(batch, own, drawing && { ...drawing, bound })
  if (drawing && (isShared || bound.size > 0)) {
    // What only its component knows stays there: the copy is another use of that.
    const standing = await standsFor(batch, address, together).catch((error) => {
      if (bound.size > 0 || error instanceof InLoop) throw error
    })
    if (standing?.others) {
      const { file, element, others } = standing
      return { text: await ownText(batch, { file, place: element }), others }
    }
  }
  return { text, others: [] }
}

/** The component that draws what is copied. The names that it alone knows are noted. */
interface Within extends Drawing {
  bound: Set<string>
}

async function ownText(batch: Batch, { file, place: root }: Definition, within?: Within): Promise<string> {
  const { tree } = file
  const { start, end } = root.node
  const splices: Splice[] = []
  const replace = (node: t.Node, text: string) =>
    splices.push({ start: node.start! - start!, end: node.end! - start!, text })
  for (const place of tree.elements) {
    if (place.node.start! < start! || place.node.end! > end!) continue
    const id = isComponent(tagOf(place)) ? plainString(place, "id") : undefined
    if (id === undefined || (await isNamedAlone(batch, file, place))) continue
    const { value } = attribute(place, "id")!
    replace(value!, `{${tree.source(value!)}}`)
  }
  for (const { place, name } of namedIn(root.node)) {
    if (within && scopeOf(root, name) === within.component.node) {
      const given = givenHere(place, within)
      if (given) replace(given.node, given.text)
      else within.bound.add(name)
      continue
    }
    const shared = await sharedBy(batch, file, root, place, name)
    if (!shared) {
      const scope = within && scopeOf(root, name)
      if (scope && scope.start! > within.component.node.start!) within.bound.add(name)
      continue
    }
    const { node, isChild } = whole(place)
    const text = await ownText(batch, shared, within)
    const isMarkup = t.isJSXElement(shared.place.node) || t.isJSXFragment(shared.place.node)
    if (isChild) replace(node, indented(isMarkup ? text : `{${text}}`, indentationAt(tree.text, node.start!)))
    else if (t.isObjectProperty(place.up?.node, { shorthand: true })) replace(node, `${name}: ${text}`)
    else replace(node, isMarkup || t.isArrayExpression(shared.place.node) ? text : `(${text})`)
  }
  const outermost = splices.filter((splice) => !splices.some((other) => other !== splice && holds(other, splice)))
  return outdented(tree, root.node, applySplices(tree.source(root.node), outermost))
}

/** What a component was given that it passes on there, as its use says it. */
function givenHere(place: Place, { component, use }: Within): { node: t.Node; text: string } | undefined {
  const read = place.up?.node.type === "MemberExpression" ? place.up : place
  const prop = givenProp(component.node, read.node)
  if (!use || prop === undefined) return undefined
  const { file, element } = use
  if (prop === "children") {
    const { openingElement, closingElement } = element.node
    const text = closingElement ? file.tree.text.slice(openingElement.end!, closingElement.start!).trim() : ""
    const isChild = read.up?.node.type === "JSXExpressionContainer" && read.up.up?.node.type !== "JSXAttribute"
    return isChild ? { node: read.up!.node, text } : undefined
  }
  const given = attribute(element, prop)
  if (!given) return undefined
  const value = given.value
  const holder = read.up?.node
  if (holder?.type === "JSXExpressionContainer" && read.up!.up?.node.type === "JSXAttribute" && value) {
    return { node: holder, text: file.tree.source(value) }
  }
  const expression = value?.type === "JSXExpressionContainer" ? value.expression : value
  const text =
    value?.type === "StringLiteral" ? JSON.stringify(value.value) : expression ? file.tree.source(expression) : "true"
  return { node: read.node, text: expression && !t.isLiteral(expression) ? `(${text})` : text }
}

const holds = (outer: Splice, inner: Splice) => outer.start <= inner.start && outer.end >= inner.end

/** What a copy has to write out in place of a name, if it can't go by the name itself. */
async function sharedBy(
  batch: Batch,
  file: SourceFile,
  root: Place,
  place: Place,
  name: string,
): Promise<Definition | undefined> {
  if (place.up?.node.type === "JSXClosingElement") return undefined
  const found = await definitionOf(batch, file, root, name)
  if (!found) return undefined
  const { node } = found.place
  if (!t.isFunction(node)) {
    const isCutList = t.isArrayExpression(node) && isKeep(place)
    return isCutList || (await holdsMarkup(batch, found)) ? found : undefined
  }
  // Called anew, a component makes all anew but for what stands outside of it.
  const outside = await markupAround(batch, found)
  if (outside === undefined) return undefined
  const given = place.up?.node.type === "JSXOpeningElement" ? resultOf(node) : undefined
  const drawn = given && { file: found.file, place: { node: given, up: found.place } }
  const isFixed = drawn && [...namedIn(given)].every(({ name }) => scopeOf(drawn.place, name) !== node)
  const isNear = found.file === file || (drawn && [...namedIn(given)].every(({ name }) => name === outside))
  if (!drawn || !isFixed || !isNear) {
    refuse(`\`${name}\` draws \`${outside}\`, which stands outside of it and so is there only once: write it inside`)
  }
  return (t.isIdentifier(given) && (await definitionOf(batch, found.file, drawn.place, given.name))) || drawn
}

/** The name of markup that a component draws but doesn't make. */
async function markupAround(batch: Batch, { file, place }: Definition, seen = new Set<t.Node>()) {
  if (seen.has(place.node)) return undefined
  seen.add(place.node)
  for (const { name } of namedIn(place.node)) {
    const found = await definitionOf(batch, file, place, name)
    if (!found) continue
    const isFunction = t.isFunction(found.place.node)
    if (isFunction ? await markupAround(batch, found, seen) : await holdsMarkup(batch, found)) return name
  }
  return undefined
}

/** Whether a value has markup in it, or names some that has. */
async function holdsMarkup(batch: Batch, { file, place }: Definition, seen = new Set<t.Node>()): Promise<boolean> {
  if (t.isFunction(place.node) || seen.has(place.node)) return false
  seen.add(place.node)
  for (const { node } of nodesIn(place.node)) if (t.isJSXElement(node) || t.isJSXFragment(node)) return true
  for (const { name } of namedIn(place.node)) {
    const found = await definitionOf(batch, file, place, name)
    if (found && (await holdsMarkup(batch, found, seen))) return true
  }
  return false
}

/** What a component that does nothing else returns. */
function resultOf({ body }: t.Function): t.Node | null | undefined {
  if (body.type !== "BlockStatement") return withoutTypes(body)
  const [only, ...others] = body.body
  return others.length === 0 && only?.type === "ReturnStatement" ? withoutTypes(only.argument) : undefined
}

const isKeep = ({ up }: Place) => up?.up?.node.type === "JSXAttribute" && nameOf(up.up.node) === "keep"

/** What goes with a name: the tag that it stands in, and braces among children that hold nothing else. */
function whole(place: Place): { node: t.Node; isChild: boolean } {
  let at = place.up?.node.type === "JSXOpeningElement" ? place.up.up! : place
  while (at.up && withoutTypes(at.up.node) !== at.up.node) at = at.up
  const isInBraces = at.up?.node.type === "JSXExpressionContainer" && at.up.up?.node.type !== "JSXAttribute"
  const child = isInBraces ? at.up! : at
  return { node: child.node, isChild: isInBraces || t.isJSXElement(at.up?.node) || t.isJSXFragment(at.up?.node) }
}
