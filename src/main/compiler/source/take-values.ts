import { types as t } from "@babel/core"
import { USE_PROP, WRITTEN_PROPS } from "../../../shared/source/tags"
import { plainValue } from "../../edit/plain-value"
import { type ElementPlace, nameOf, type SourceTree, tagOf } from "../../edit/source/tree"
import { type WrittenStill, writtenElement, writtenText } from "./stills"
import type { Values } from "./values"

/**
 * Takes the values out of a file's elements. An element that holds nothing else is a value itself, so the element
 * transform sees only what can change while the composition runs.
 */
export function takeValues(tree: SourceTree, values: Values): void {
  const stills = stillsOf(tree)
  const taken = new Set<t.Node>()
  for (const { node, up } of tree.elements.filter(isNative)) {
    if (taken.has(node) || (up && taken.has(up.node))) taken.add(node)
    else {
      takeChildren(node, stills, taken, values)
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
export function stillsOf(tree: SourceTree): ReadonlyMap<t.Node, WrittenStill> {
  const stills = new Map<t.Node, WrittenStill>()
  // From the inside out.
  for (const { node } of tree.elements.filter(isNative).toReversed()) {
    const still = stillOf(node, stills)
    if (still) stills.set(node, still)
  }
  return stills
}

/** Whether an element is no component. */
function isNative(element: ElementPlace): boolean {
  return /^[a-z]/.test(tagOf(element) ?? "")
}

/** What an element is that never changes; nothing for any other. */
function stillOf(element: t.JSXElement, stills: ReadonlyMap<t.Node, WrittenStill>): WrittenStill | undefined {
  const { openingElement, children } = element
  const props: unknown[] = []
  for (const given of openingElement.attributes) {
    const value = writtenValue(given)
    if (value === undefined) return undefined
    props.push(nameOf(given as t.JSXAttribute), value)
  }
  const inside: WrittenStill[] = []
  for (const child of children) {
    const content = contentOf(child, stills)
    if (content === undefined) return undefined
    if (content) inside.push(content)
  }
  return writtenElement(element, (openingElement.name as t.JSXIdentifier).name, props, inside)
}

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
  stills: ReadonlyMap<t.Node, WrittenStill>,
): WrittenStill | null | undefined {
  switch (child.type) {
    case "JSXElement":
      return stills.get(child)
    case "JSXText":
      return textOf(child, cleaned(child))
    case "JSXExpressionContainer":
      return textOf(child, child.expression.type === "JSXEmptyExpression" ? "" : plainValue(child.expression))
  }
}

function textOf(child: t.Node, text: string | number | undefined): WrittenStill | null | undefined {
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
  element: t.JSXElement,
  stills: ReadonlyMap<t.Node, WrittenStill>,
  taken: Set<t.Node>,
  values: Values,
): void {
  const kept: t.JSXElement["children"] = []
  let run: WrittenStill[] = []
  const endRun = () => {
    if (run.length > 0) kept.push(t.jsxExpressionContainer(values.takeStills(run)))
    run = []
  }
  for (const child of element.children) {
    const content = contentOf(child, stills)
    if (content) {
      run.push(content)
      taken.add(child)
    } else if (content === undefined) {
      endRun()
      kept.push(child)
    }
  }
  endRun()
  element.children = kept
}

/** Puts all props that the source writes out into one: the code is a good deal shorter. */
function takeProps(element: t.JSXOpeningElement, values: Values): void {
  const { attributes } = element
  // Behind a spread, a prop wins over it: there each stays in its place.
  if (attributes.some(({ type }) => type === "JSXSpreadAttribute")) {
    for (const given of attributes) takeAttribute(given, values)
    return
  }
  const [written, others]: [unknown[], typeof attributes] = [[], []]
  for (const given of attributes) {
    const value = writtenValue(given)
    if (value === undefined) others.push(given)
    else {
      written.push(nameOf(given as t.JSXAttribute), value)
      values.hide((given as t.JSXAttribute).value)
    }
  }
  if (written.length === 0) return
  const all = t.jsxAttribute(t.jsxIdentifier(WRITTEN_PROPS))
  all.value = values.take(JSON.stringify(written)) as unknown as t.StringLiteral
  element.attributes = [all, ...others]
}

function takeAttribute(given: t.JSXAttribute | t.JSXSpreadAttribute, values: Values): void {
  const value = writtenValue(given)
  if (value === undefined || !(given as t.JSXAttribute).value) return
  const attribute = given as t.JSXAttribute
  attribute.value = values.take(JSON.stringify(value), attribute.value) as unknown as t.StringLiteral
}
