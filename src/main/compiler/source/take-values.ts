import { types as t } from "@babel/core"
import { MAKE_STILLS, type Still, WRITTEN_PROPS } from "../../../shared/source/tags"
import { plainValue } from "../../edit/plain-value"
import { type ElementPlace, nameOf, type SourceTree, tagOf } from "../../edit/source/tree"
import type { Values } from "./values"

/**
 * Takes the values out of a file's elements. An element that holds nothing else is a value itself, so the element
 * transform sees only what can change while the composition runs.
 */
export function takeValues(tree: SourceTree, values: Values): void {
  const stills = new Map<t.Node, Still>()
  const elements = tree.elements.filter(isNative)
  // From the inside out.
  for (const { node } of elements.toReversed()) {
    const still = stillOf(node, stills)
    if (still) stills.set(node, still)
  }
  const taken = new Set<t.Node>()
  for (const { node, up } of elements) {
    if (taken.has(node) || (up && taken.has(up.node))) taken.add(node)
    else {
      takeChildren(node, stills, taken, values)
      takeProps(node.openingElement, values)
    }
  }
}

/** Whether an element is no component. */
function isNative(element: ElementPlace): boolean {
  return /^[a-z]/.test(tagOf(element) ?? "")
}

/** What an element is that never changes; nothing for any other. */
function stillOf({ openingElement, children }: t.JSXElement, stills: ReadonlyMap<t.Node, Still>): Still | undefined {
  const props: unknown[] = []
  for (const given of openingElement.attributes) {
    const value = writtenValue(given)
    if (value === undefined) return undefined
    props.push(nameOf(given as t.JSXAttribute), value)
  }
  const inside: (Still | string)[] = []
  for (const child of children) {
    const content = contentOf(child, stills)
    if (content === undefined) return undefined
    if (content) inside.push(content)
  }
  const { name } = openingElement.name as t.JSXIdentifier
  return inside.length > 0 ? [name, props, inside] : [name, props]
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

/** What a child is that never changes, which is empty for white space and comments. */
function contentOf(
  child: t.JSXElement["children"][number],
  stills: ReadonlyMap<t.Node, Still>,
): Still | string | undefined {
  switch (child.type) {
    case "JSXElement":
      return stills.get(child)
    case "JSXText":
      return escaped(cleaned(child))
    case "JSXExpressionContainer":
      return child.expression.type === "JSXEmptyExpression" ? "" : escaped(plainValue(child.expression))
  }
}

/** The renderer decodes character references in each text that it gets. */
function escaped(text: string | number | undefined): string | undefined {
  return text === undefined ? undefined : String(text).replaceAll("&", "&amp;")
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
  stills: ReadonlyMap<t.Node, Still>,
  taken: Set<t.Node>,
  values: Values,
): void {
  const kept: t.JSXElement["children"] = []
  let run: { child: t.Node; content: Still | string }[] = []
  const endRun = () => {
    if (run.length === 0) return
    const json = JSON.stringify(run.map(({ content }) => content))
    const code = `${MAKE_STILLS}('${json.replace(/[\\']/g, "\\$&")}')`
    kept.push(t.jsxExpressionContainer(values.take(code, run[0]!.child, run.at(-1)!.child)))
    for (const { child } of run) taken.add(child)
    run = []
  }
  for (const child of element.children) {
    const content = contentOf(child, stills)
    if (content) run.push({ child, content })
    else if (content === undefined) {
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
