import { types as t } from "@babel/core"
import { USE_PROP, WRITTEN_PROPS } from "../../../shared/source/tags"
import { plainValue } from "../../edit/plain-value"
import { type ElementPlace, nameOf, type Place, type SourceTree, type Stretch, tagOf } from "../../edit/source/tree"
import { type WrittenInert, type WrittenProps, writtenElement, writtenText } from "./inerts"
import type { Values } from "./values"

/**
 * Takes the values out of a file's elements. An element that holds nothing else is a value itself, so the element
 * transform sees only what can change while the composition runs.
 */
export function takeValues(tree: SourceTree, values: Values): void {
  const inerts = inertsOf(tree)
  const taken = new Set<t.Node>()
  const opened = new Set<t.Node>()
  for (const { node, up } of tree.elements.filter(isNative)) {
    if (up?.node.type === "JSXFragment" && !opened.has(up.node) && isDrawn(up, inerts)) {
      takeChildren(up.node, inerts, taken, values)
      opened.add(up.node)
    }
    if (taken.has(node) || (up && taken.has(up.node))) taken.add(node)
    else {
      takeChildren(node, inerts, taken, values)
      takeProps(node.openingElement, values)
    }
  }
  // Ids around it are in the name by which a component is used.
  for (const { node } of tree.elements) {
    const use = node.openingElement.attributes.find((each) => each.type === "JSXAttribute" && nameOf(each) === USE_PROP)
    if (use) takeAttribute(use, values)
  }
}

/** The elements that never change. */
export function inertsOf(tree: SourceTree): ReadonlyMap<t.Node, WrittenInert> {
  const inerts = new Map<t.Node, WrittenInert>()
  // From the inside out.
  for (const { node } of tree.elements.filter(isNative).toReversed()) {
    const inert = inertOf(node, inerts)
    if (inert) inerts.set(node, inert)
  }
  return inerts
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
function inertOf(element: t.JSXElement, inerts: ReadonlyMap<t.Node, WrittenInert>): WrittenInert | undefined {
  const { openingElement, children } = element
  const { props, numbers, others } = writtenProps(openingElement)
  if (others.length > 0) return undefined
  const inside: WrittenInert[] = []
  for (const child of children) {
    const content = contentOf(child, inerts)
    if (content === undefined) return undefined
    if (content) inside.push(content)
  }
  const [start, end] = [element.start!, element.end!]
  const fromStart = numbers.map((place) => ({ start: place.start - start, end: place.end - start }))
  const { name: tag } = openingElement.name as t.JSXIdentifier
  return writtenElement({ start, end }, { tag, props, numbers: fromStart }, inside)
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
export function contentOf(
  child: t.JSXElement["children"][number],
  inerts: ReadonlyMap<t.Node, WrittenInert>,
): WrittenInert | null | undefined {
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

function takeChildren(
  parent: t.JSXElement | t.JSXFragment,
  inerts: ReadonlyMap<t.Node, WrittenInert>,
  taken: Set<t.Node>,
  values: Values,
): void {
  const kept: t.JSXElement["children"] = []
  let run: WrittenInert[] = []
  const endRun = () => {
    if (run.length > 0) kept.push(t.jsxExpressionContainer(values.takeInerts(run)))
    run = []
  }
  for (const child of parent.children) {
    const content = contentOf(child, inerts)
    if (content) {
      run.push(content)
      taken.add(child)
    } else if (content === undefined) {
      endRun()
      kept.push(child)
    }
  }
  endRun()
  parent.children = kept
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
  all.value = values.takeProps(written) as unknown as t.StringLiteral
  element.attributes = [all, ...others]
}

function takeAttribute(given: t.JSXAttribute | t.JSXSpreadAttribute, values: Values): void {
  const value = writtenValue(given)
  if (value === undefined || !(given as t.JSXAttribute).value) return
  const attribute = given as t.JSXAttribute
  attribute.value = values.take(JSON.stringify(value), attribute.value) as unknown as t.StringLiteral
}
