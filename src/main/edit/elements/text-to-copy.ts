// A copy must have nothing in common with what it was copied from. Markup that a variable holds is drawn once, however
// often it is named: a copy that names it, too, would take it away.

import { types as t } from "@babel/core"
import { type Batch, refuse } from "../batch"
import { indented, outdented } from "../markup"
import type { SourceFile } from "../source/file"
import { indentationAt } from "../source/layout"
import { namedIn, scopeOf, withoutTypes } from "../source/names"
import { applySplices, type Splice } from "../source/splice"
import { attribute, type ElementPlace, nameOf, nodesIn, type Place, plainString, tagOf } from "../source/tree"
import { type Definition, definitionOf, isComponent, isNamedAlone } from "./components"

/**
 * The source text of an element for a copy: what it would share is written out, and an id that a component shows is no
 * plain one, which copies get anew.
 */
export async function textToCopy(batch: Batch, file: SourceFile, element: ElementPlace): Promise<string> {
  return ownText(batch, { file, place: element })
}

async function ownText(batch: Batch, { file, place: root }: Definition): Promise<string> {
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
    const shared = await sharedBy(batch, file, root, place, name)
    if (!shared) continue
    const { node, isChild } = whole(place)
    const text = await ownText(batch, shared)
    const isMarkup = t.isJSXElement(shared.place.node) || t.isJSXFragment(shared.place.node)
    if (isChild) replace(node, indented(isMarkup ? text : `{${text}}`, indentationAt(tree.text, node.start!)))
    else if (t.isObjectProperty(place.up?.node, { shorthand: true })) replace(node, `${name}: ${text}`)
    else replace(node, isMarkup || t.isArrayExpression(shared.place.node) ? text : `(${text})`)
  }
  const outermost = splices.filter((splice) => !splices.some((other) => other !== splice && holds(other, splice)))
  return outdented(tree, root.node, applySplices(tree.source(root.node), outermost))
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
