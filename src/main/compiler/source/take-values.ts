import { types as t } from "@babel/core"
import { USE_PROP, WRITTEN_PROPS } from "../../../shared/source/tags"
import { plainValue } from "../../edit/plain-value"
import {
  drawingOf,
  type ElementPlace,
  enclosing,
  isDrawing,
  isElement,
  loopOf,
  nameOf,
  type Place,
  type SourceTree,
  type Stretch,
  tagOf,
} from "../../edit/source/tree"
import { type Sibling, type WrittenInert, type WrittenProps, writtenElement, writtenText } from "./script"
import { Values } from "./values"

type Child = t.JSXElement["children"][number]

/** What a child is that is made for itself: null for white space and comments, and nothing for any other child. */
type SiblingOf = (child: Child) => Sibling | null | undefined

/**
 * Takes the values out of a file's elements. One that holds nothing else is a value itself, and one that can be compiled
 * apart from all around it is a script of its own: none whose code matches `bound`. So the element transform sees only what
 * can change while the composition runs, and of that only what is new. Gives the elements that are scripts.
 */
export function takeValues(tree: SourceTree, values: Values, bound: RegExp): ReadonlyMap<t.JSXElement, Values> {
  const apart = new Map<t.JSXElement, Values>()
  const inerts = inertsOf(tree)
  const scripts = scriptsOf(tree, inerts, bound)
  const taken = new Set<t.Node>()
  const siblingOf: SiblingOf = (child) => {
    const content = contentOf(child, inerts)
    if (content) taken.add(child)
    if (content !== undefined || !isIn(scripts, child)) return content
    const own = new Values(tree.text, values.file)
    apart.set(child, own)
    return { start: child.start!, end: child.end!, script: own.script }
  }
  const valuesAround = (place: Place): Values => {
    for (let at: Place | undefined = place; at; at = at.up) {
      const own = apart.get(at.node as t.JSXElement)
      if (own) return own
    }
    return values
  }
  const opened = new Set<t.Node>()
  for (const place of tree.elements.filter(isNative)) {
    const { node, up } = place
    if (up?.node.type === "JSXFragment" && !opened.has(up.node) && isDrawn(up, inerts)) {
      takeChildren(up as Place<t.JSXFragment>, siblingOf, valuesAround(up))
      opened.add(up.node)
    }
    if (taken.has(node) || (up && taken.has(up.node))) taken.add(node)
    else {
      takeChildren(place, siblingOf, valuesAround(place))
      takeProps(node.openingElement, valuesAround(place))
    }
  }
  // Ids around it are in the name by which a component is used.
  for (const { node } of tree.elements) {
    const use = node.openingElement.attributes.find((each) => each.type === "JSXAttribute" && nameOf(each) === USE_PROP)
    if (use) takeAttribute(use, values)
  }
  return apart
}

const isIn = (scripts: ReadonlySet<t.JSXElement>, child: Child): child is t.JSXElement =>
  scripts.has(child as t.JSXElement)

/** The elements that never change. */
function inertsOf(tree: SourceTree): ReadonlyMap<t.Node, WrittenInert> {
  const inerts = new Map<t.Node, WrittenInert>()
  // From the inside out.
  for (const place of tree.elements.filter(isNative).toReversed()) {
    const inert = inertOf(place, inerts)
    if (inert) inerts.set(place.node, inert)
  }
  return inerts
}

/** Names that the element transform may choose. */
const CHOSEN = /\b_\w*\$/
/** A constant that the inspector can change. */
const INSPECTED = /@inspect\b[\s\S]*?\bconst\s+([\w$]+)/g
/** Where all code is bound to its place, no element is compiled apart. */
export const ANY_CODE = /^/

/** Whether elements of a source can be compiled apart from it. */
export const isSeparable = (text: string) => !CHOSEN.test(text)

/** Finds code that refers to what stands around its element by more than names. Constants of the inspector are read live. */
export function boundIn(text: string): RegExp {
  if (!isSeparable(text)) return ANY_CODE
  const inspected = Array.from(text.matchAll(INSPECTED), ([, name]) => name!.replaceAll("$", "\\$"))
  return new RegExp(`(?<![\\w$])(${["this", "await", "yield", ...inspected].join("|")})(?![\\w$])`)
}

/** The elements that can change, and that can be compiled apart from all around them. */
function scriptsOf(
  tree: SourceTree,
  inerts: ReadonlyMap<t.Node, WrittenInert>,
  bound: RegExp,
): ReadonlySet<t.JSXElement> {
  const scripts = new Set<t.JSXElement>()
  // Elements in their code can be components and loops.
  const holders = new Set<t.Node>()
  for (const place of tree.elements) if (!isElement(place.up)) holders.add(enclosing(place)?.node ?? tree.ast)
  const isFree = (node: t.Node) => !bound.test(tree.source(node))
  const isOrdinary = (given: t.JSXAttribute | t.JSXSpreadAttribute) => {
    if (given.type === "JSXSpreadAttribute" || /^(children|ref)$|:/.test(nameOf(given))) return false
    return given.value?.type !== "JSXExpressionContainer" || isFree(given.value)
  }
  for (const { node } of tree.elements.filter(isNative).toReversed()) {
    if (inerts.has(node) || holders.has(node) || !node.openingElement.attributes.every(isOrdinary)) continue
    const isWhole = node.children.every((child) => {
      if (contentOf(child, inerts) !== undefined || isIn(scripts, child)) return true
      return child.type === "JSXExpressionContainer" && isFree(child)
    })
    if (isWhole) scripts.add(node)
  }
  return scripts
}

/** Whether an element is no component. */
function isNative(element: ElementPlace): boolean {
  return /^[a-z]/.test(tagOf(element) ?? "")
}

/** Whether a component gives a fragment of elements to be drawn, and not to other code that could look into it. */
function isDrawn({ node, up }: Place, inerts: ReadonlyMap<t.Node, WrittenInert>): boolean {
  if (up?.node.type !== "ArrowFunctionExpression" && up?.node.type !== "ReturnStatement") return false
  return (node as t.JSXFragment).children.every((child) => child.type === "JSXElement" || !contentOf(child, inerts))
}

/** What an element is that never changes; nothing for any other. */
function inertOf(place: ElementPlace, inerts: ReadonlyMap<t.Node, WrittenInert>): WrittenInert | undefined {
  const { openingElement, children, start, end } = place.node
  const { props, numbers, others } = writtenProps(openingElement)
  if (others.length > 0) return undefined
  const all: WrittenInert[] = []
  for (const child of children) {
    const content = contentOf(child, inerts)
    if (content === undefined) return undefined
    if (content) all.push(content)
  }
  const fromStart = numbers.map((place) => ({ start: place.start - start!, end: place.end - start! }))
  const { name: tag } = openingElement.name as t.JSXIdentifier
  const inside = all.length > 0 ? { all, ...(isOpen(place) && { room: roomIn(place.node) }) } : undefined
  return writtenElement({ start: start!, end: end! }, { tag, props, numbers: fromStart }, inside)
}

/** Whether elements are the same in this place as anywhere. */
function isOpen(place: Place): boolean {
  return !loopOf(place) && !isDrawing(place) && !drawingOf(place)
}

/** What lies between the tags of an element. */
function roomIn(node: t.JSXElement | t.JSXFragment): Stretch {
  const [opening, closing] =
    node.type === "JSXElement"
      ? [node.openingElement, node.closingElement]
      : [node.openingFragment, node.closingFragment]
  return { start: opening.end!, end: closing!.start! }
}

/** The props that the source writes out, and all others. */
function writtenProps({ attributes }: t.JSXOpeningElement): WrittenProps & { others: typeof attributes } {
  const [props, numbers, others]: [unknown[], Stretch[], typeof attributes] = [[], [], []]
  for (const given of attributes) {
    const value = writtenValue(given)
    if (value === undefined) others.push(given)
    else {
      const { value: written } = given as t.JSXAttribute
      props.push(nameOf(given as t.JSXAttribute), value)
      if (typeof value === "number") numbers.push(within(written as t.JSXExpressionContainer))
    }
  }
  return { props, numbers, others }
}

const within = ({ expression: { start, end } }: t.JSXExpressionContainer): Stretch => ({ start: start!, end: end! })

/** The value of a prop that the source writes out. */
function writtenValue(given: t.JSXAttribute | t.JSXSpreadAttribute): string | number | boolean | undefined {
  if (given.type === "JSXSpreadAttribute" || /^(children|ref)$|:/.test(nameOf(given))) return undefined
  if (!given.value) return true
  const written = given.value.type === "JSXExpressionContainer" ? given.value.expression : given.value
  const value = written.type === "BooleanLiteral" ? written.value : plainValue(written)
  // JSON has no number for what is too large.
  return value === Infinity || value === -Infinity ? undefined : value
}

/** What a child is that never changes: null for white space and comments, and nothing for any other child. */
function contentOf(child: Child, inerts: ReadonlyMap<t.Node, WrittenInert>): WrittenInert | null | undefined {
  switch (child.type) {
    case "JSXElement":
      return inerts.get(child)
    case "JSXText":
      return textOf(child, cleaned(child))
    case "JSXExpressionContainer":
      return textOf(child, child.expression.type === "JSXEmptyExpression" ? "" : plainValue(child.expression))
  }
}

function textOf(child: t.Node, text: string | number | undefined): WrittenInert | null | undefined {
  if (text === undefined) return undefined
  // The renderer decodes character references in each text that it gets.
  return text === "" ? null : writtenText(child, String(text).replaceAll("&", "&amp;"))
}

/** Most texts of a source are this. */
const BETWEEN_LINES = /^[ \t]*\r?\n[ \t\r\n]*$/

/** A text as it counts: references decoded, and line breaks and indentation gone. */
function cleaned(text: t.JSXText): string {
  if (BETWEEN_LINES.test(text.value)) return ""
  const [literal] = t.react.buildChildren(t.jsxFragment(t.jsxOpeningFragment(), t.jsxClosingFragment(), [text]))
  return (literal as t.StringLiteral | undefined)?.value.replace(/ {2,}/g, " ") ?? ""
}

/** Puts all siblings that follow one another into one value. */
function takeChildren(place: Place<t.JSXElement | t.JSXFragment>, siblingOf: SiblingOf, values: Values): void {
  const { node } = place
  if (node.children.length === 0) return
  const kept: t.JSXElement["children"] = []
  const room = roomIn(node)
  let siblings: Sibling[] = []
  const endSiblings = (end: number) => {
    if (siblings.length > 0) {
      const mark = values.takeSiblings(siblings, { start: room.start, end }, isOpen(place))
      kept.push(t.jsxExpressionContainer(mark))
    }
    siblings = []
  }
  for (const child of node.children) {
    const sibling = siblingOf(child)
    if (sibling) siblings.push(sibling)
    else if (sibling === undefined) {
      endSiblings(child.start!)
      kept.push(child)
      room.start = child.end!
    }
  }
  endSiblings(room.end)
  node.children = kept
}

/** Puts all props that the source writes out into one: the code is a good deal shorter. */
function takeProps(element: t.JSXOpeningElement, values: Values): void {
  const { attributes } = element
  // Behind a spread, a prop wins over it: there each stays in its place.
  if (attributes.some(({ type }) => type === "JSXSpreadAttribute")) {
    for (const given of attributes) takeAttribute(given, values)
    return
  }
  const { others, ...written } = writtenProps(element)
  if (written.props.length === 0) return
  for (const given of attributes) if (!others.includes(given)) values.hide((given as t.JSXAttribute).value)
  const all = t.jsxAttribute(t.jsxIdentifier(WRITTEN_PROPS))
  all.value = values.take(written) as unknown as t.StringLiteral
  element.attributes = [all, ...others]
}

function takeAttribute(given: t.JSXAttribute | t.JSXSpreadAttribute, values: Values): void {
  const value = writtenValue(given)
  if (value === undefined || !(given as t.JSXAttribute).value) return
  const attribute = given as t.JSXAttribute
  attribute.value = values.take(JSON.stringify(value), attribute.value) as unknown as t.StringLiteral
}
