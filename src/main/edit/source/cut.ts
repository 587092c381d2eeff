import type { types as t } from "@babel/core"
import { isBlank, lineStart, nextLine } from "./layout"
import type { Splice } from "./splice"
import type { ElementPlace, SourceTree } from "./tree"

/**
 * Takes elements out, none of them inside another. Lines on which nothing else stands go with them, and a parent left
 * without children closes itself.
 */
export function cutSplices(tree: SourceTree, elements: Iterable<ElementPlace>): Splice[] {
  const siblings = new Map<t.Node, Set<t.Node>>()
  for (const { node, up } of elements) siblings.set(up!.node, (siblings.get(up!.node) ?? new Set()).add(node))
  return [...siblings].flatMap(([parent, leaving]) =>
    isEmptiedBy(tree, parent, leaving) ? [closeItself(tree, parent)] : cutLines(tree.text, leaving),
  )
}

/** Whether the source still reads as it should when nothing stands in the place of an element. */
export function canGo({ up }: ElementPlace): boolean {
  return /^(JSX|ReturnStatement$|ArrayExpression$|CallExpression$)/.test(up!.node.type)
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
