import { types as t } from "@babel/core"
import { WRITTEN_PROPS } from "../../../shared/source/tags"
import { plainValue } from "../../edit/plain-value"
import { type ElementPlace, nameOf, type SourceTree, tagOf } from "../../edit/source/tree"
import { STILL } from "./host-import"
import type { Values } from "./values"

/**
 * Takes the values out of a file's elements. An element that holds nothing else is a value itself, so the element
 * transform sees only what can change while the composition runs.
 */
export function takeValues(tree: SourceTree, values: Values): void {
  const stills = new Map<t.Node, string>()
  const elements = tree.elements.filter(isNative)
  // From the inside out.
  for (const { node } of elements.toReversed()) {
    const code = stillCode(node, stills)
    if (code !== undefined) stills.set(node, code)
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

/** The code that makes an element which never changes; nothing for any other. */
function stillCode(
  { openingElement, children }: t.JSXElement,
  stills: ReadonlyMap<t.Node, string>,
): string | undefined {
  const props = openingElement.attributes.map(propCode)
  const inside = children.map((child) => childCode(child, stills))
  if (props.includes(undefined) || inside.includes(undefined)) return undefined
  const tag = JSON.stringify((openingElement.name as t.JSXIdentifier).name)
  const content = inside.filter(Boolean).join(",")
  return `${STILL}(${tag},[${props.join(",")}]${content && `,[${content}]`})`
}

function propCode(given: t.JSXAttribute | t.JSXSpreadAttribute): string | undefined {
  if (given.type === "JSXSpreadAttribute") return undefined
  const value = valueCode(given)
  return value && `${JSON.stringify(nameOf(given))},${value}`
}

/** The value of a prop that the source writes out. */
function valueCode(given: t.JSXAttribute): string | undefined {
  if (/^(children|ref)$|:/.test(nameOf(given))) return undefined
  if (!given.value) return "true"
  const written = given.value.type === "JSXExpressionContainer" ? given.value.expression : given.value
  const value = written.type === "BooleanLiteral" ? written.value : plainValue(written)
  return typeof value === "string" ? JSON.stringify(value) : value?.toString()
}

/** The code of a child that never changes, which is empty for white space and comments. */
function childCode(child: t.JSXElement["children"][number], stills: ReadonlyMap<t.Node, string>): string | undefined {
  switch (child.type) {
    case "JSXElement":
      return stills.get(child)
    case "JSXText":
      return textCode(cleaned(child))
    case "JSXExpressionContainer":
      return child.expression.type === "JSXEmptyExpression" ? "" : textCode(plainValue(child.expression))
  }
}

/** The renderer decodes character references in each text that it gets. */
function textCode(text: string | number | undefined): string | undefined {
  return text === undefined ? undefined : text === "" ? "" : JSON.stringify(String(text).replaceAll("&", "&amp;"))
}

/** A text as it counts: references decoded, and line breaks and indentation gone. */
function cleaned(text: t.JSXText): string {
  const [literal] = t.react.buildChildren(t.jsxFragment(t.jsxOpeningFragment(), t.jsxClosingFragment(), [text]))
  return (literal as t.StringLiteral | undefined)?.value.replace(/ {2,}/g, " ") ?? ""
}

function takeChildren(
  element: t.JSXElement,
  stills: ReadonlyMap<t.Node, string>,
  taken: Set<t.Node>,
  values: Values,
): void {
  const kept: t.JSXElement["children"] = []
  let run: { child: t.Node; code: string }[] = []
  const endRun = () => {
    if (run.length === 0) return
    const code = `[${run.map((still) => still.code).join(",")}]`
    kept.push(t.jsxExpressionContainer(values.take(code, run[0]!.child, run.at(-1)!.child)))
    for (const { child } of run) taken.add(child)
    run = []
  }
  for (const child of element.children) {
    const code = childCode(child, stills)
    if (code) run.push({ child, code })
    else if (code === undefined) {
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
  const [written, others]: [string[], typeof attributes] = [[], []]
  for (const given of attributes) {
    const code = propCode(given)
    if (!code) others.push(given)
    else {
      written.push(code)
      values.hide((given as t.JSXAttribute).value)
    }
  }
  if (written.length === 0) return
  const all = t.jsxAttribute(t.jsxIdentifier(WRITTEN_PROPS))
  all.value = values.take(`[${written.join(",")}]`) as unknown as t.StringLiteral
  element.attributes = [all, ...others]
}

function takeAttribute(given: t.JSXAttribute | t.JSXSpreadAttribute, values: Values): void {
  const code = given.type === "JSXAttribute" && given.value && valueCode(given)
  if (code) given.value = values.take(code, given.value) as unknown as t.StringLiteral
}
