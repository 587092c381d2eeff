import type { types as t } from "@babel/core"
import { isBlank, lineStart, nextLine } from "./layout"
import type { Splice } from "./splice"
import type { ElementPlace, Place, SourceTree } from "./tree"

/**
 * What leaves when an element does: the element itself or, where only a condition stands between it and its parent, the
 * braces around that.
 */
export function withCondition(element: ElementPlace, leaving: ReadonlySet<t.Node> = new Set()): Place {
  let place: Place = element
  while (place.up && isConditionFor(place.node, place.up.node, leaving)) place = place.up
  const { up } = place
  return up?.node.type === "JSXExpressionContainer" && up.up && isMarkup(up.up.node) ? up : element
}

/** Whether a node holds others as its children. */
export function isMarkup(node: t.Node): node is t.JSXElement | t.JSXFragment {
  return node.type === "JSXElement" || node.type === "JSXFragment"
}

/**
 * Takes elements out, none of them inside another. Lines on which nothing else stands go with them, and a parent left
 * without children closes itself. Where code needs a value, it gets none to draw.
 */
export function cutSplices(tree: SourceTree, elements: Iterable<ElementPlace>): Splice[] {
  const siblings = new Map<t.Node, Set<t.Node>>()
  const values: Splice[] = []
  const all = [...elements]
  const nodes = new Set<t.Node>(all.map(({ node }) => node))
  for (const element of all) {
    const { node, up } = withCondition(element, nodes)
    if (isMarkup(up!.node)) siblings.set(up!.node, (siblings.get(up!.node) ?? new Set()).add(node))
    else values.push({ start: node.start!, end: node.end!, text: up!.node.type === "JSXAttribute" ? "{null}" : "null" })
  }
  const cuts = [...siblings].flatMap(([parent, leaving]) =>
    isEmptiedBy(tree, parent, leaving)
      ? [closeItself(tree, parent)]
      : (backOnLine(tree, parent, leaving) ?? cutLines(tree.text, leaving)),
  )
  return [...values, ...cuts]
}

/** Whether a node gives what it holds, or nothing. */
function isConditionFor(held: t.Node, node: t.Node, leaving: ReadonlySet<t.Node>): boolean {
  if (node.type === "LogicalExpression") return node.operator === "&&" && node.right === held
  if (node.type !== "ConditionalExpression" || node.test === held) return false
  const other = node.consequent === held ? node.alternate : node.consequent
  return leaving.has(other) || isNothing(other)
}

function isNothing(node: t.Node): boolean {
  const isFalse = node.type === "BooleanLiteral" && !node.value
  return isFalse || node.type === "NullLiteral" || (node.type === "Identifier" && node.name === "undefined")
}

function isEmptiedBy(tree: SourceTree, parent: t.Node, leaving: ReadonlySet<t.Node>): parent is t.JSXElement {
  return (
    parent.type === "JSXElement" &&
    parent.children.every((child) => leaving.has(child) || (child.type === "JSXText" && isBlank(tree.source(child))))
  )
}

function closeItself(tree: SourceTree, { openingElement, end }: t.JSXElement): Splice {
  return { start: tree.gapBefore(openingElement.end! - 1), end: end!, text: " />" }
}

/** Words that stood on the line of their element are alone with it again, as before something was put behind them. */
function backOnLine(tree: SourceTree, parent: t.Node, leaving: ReadonlySet<t.Node>): Splice[] | undefined {
  if (parent.type !== "JSXElement") return undefined
  const isBlankText = (child: t.Node) => child.type === "JSXText" && isBlank(tree.source(child))
  const [words, ...others] = parent.children.filter((child) => !isBlankText(child))
  if (words?.type !== "JSXText" || !others.every((child) => leaving.has(child))) return undefined
  const text = tree.source(words).trimEnd()
  if (text.includes("\n")) return undefined
  return [{ start: words.start! + text.length, end: parent.closingElement!.start!, text: "" }]
}

/** Elements that follow each other on one line leave as one. */
function cutLines(text: string, nodes: ReadonlySet<t.Node>): Splice[] {
  const runs: t.Node[][] = []
  for (const node of [...nodes].sort((a, b) => a.start! - b.start!)) {
    const run = runs.at(-1)
    const gap = run && text.slice(run.at(-1)!.end!, node.start!)
    if (gap !== undefined && isBlank(gap) && !gap.includes("\n")) run!.push(node)
    else runs.push([node])
  }
  return runs.flatMap((run) => {
    const [start, end] = [run[0]!.start!, run.at(-1)!.end!]
    const line = { start: lineStart(text, start), end: nextLine(text, end), text: "" }
    const isFirst = isBlank(text.slice(line.start, start))
    const behind = text.slice(end, line.end)
    if (isFirst && isBlank(behind)) return [line]
    // What stands behind them takes their place at the start of the line.
    if (isFirst) return [{ start, end: line.end - behind.trimStart().length, text: "" }]
    return run.map((node) => ({ start: node.start!, end: node.end!, text: "" }))
  })
}
