// The source text of elements on its way out of one place and into another.

import type { types as t } from "@babel/core"
import type { Props } from "../../shared/source/edits"
import { newId } from "../../shared/source/element-id"
import { isRemoval, propSplices } from "./attributes"
import { attributeText, elementContent } from "./literal"
import { indentationAt, isBlank } from "./source/layout"
import { applySplices, insertion, type Splice } from "./source/splice"
import { attribute, type ElementPlace, isPageContent, literalId, nodesIn, SourceTree } from "./source/tree"

const OPEN = "<>"
const CLOSE = "</>"

/** The source of a node, or what is to become of it, as if its line started at the margin. */
export function outdented(tree: SourceTree, node: t.Node, source = tree.source(node)): string {
  const indentation = indentationAt(tree.text, node.start!)
  return mapLines(source, (line) => (line.startsWith(indentation) ? line.slice(indentation.length) : line))
}

/** Indents every line but the first, which goes where the text before it ends. */
export function indented(markup: string, indentation: string): string {
  return mapLines(markup, (line) => (isBlank(line) ? line : indentation + line))
}

/** Turns each step of indentation at the start of lines into another one. */
export function withIndentUnit(markup: string, from: string, to: string): string {
  return mapLines(markup, (line) => {
    let steps = 0
    while (line.startsWith(from, steps * from.length)) steps++
    return to.repeat(steps) + line.slice(steps * from.length)
  })
}

/** Each markup on a line of its own, at this depth. */
export function onLines(markups: readonly string[], lineBreak: string, indentation: string): string {
  return markups.map((markup) => lineBreak + indentation + indented(markup, indentation)).join("")
}

/** The markup of a new element. */
export function elementText(tag: string, props: Props, text = ""): string {
  const given = Object.entries(props).filter(([, value]) => !isRemoval(value))
  const head = [`<${tag}`, ...given.map(([name, value]) => attributeText(name, value))].join(" ")
  return text ? `${head}>${elementContent(text)}</${tag}>` : `${head} />`
}

/**
 * Gives every id of a markup that is empty or in use a fresh one, but for those within pages. Its first element gets an id in any case, and these
 * props over its own.
 */
export function withFreshIds(markup: string, used: Set<string>, props: Props = {}): { markup: string; id: string } {
  const tree = markupTree(markup)
  const root = tree.elements[0]!
  const splices: Splice[] = []
  const [id] = tree.elements
    .filter((element) => element === root || (literalId(element) !== undefined && !isPageContent(element)))
    .map((element) => {
      const written = literalId(element)
      if (written && !used.has(written)) {
        used.add(written)
        return written
      }
      const fresh = freshId(used)
      splices.push(idSplice(element, fresh))
      return fresh
    })
  splices.push(...propSplices(tree, root, props))
  return { markup: applySplices(tree.text, splices).slice(OPEN.length, -CLOSE.length), id: id! }
}

/** An id that is not among those used, and from now on is. */
export function freshId(used: Set<string>): string {
  let id = newId()
  while (used.has(id)) id = newId()
  used.add(id)
  return id
}

function idSplice(element: ElementPlace, id: string): Splice {
  const present = attribute(element, "id")
  if (present) return { start: present.start!, end: present.end!, text: `id="${id}"` }
  return insertion(element.node.openingElement.name.end!, ` id="${id}"`)
}

function markupTree(markup: string): SourceTree {
  return new SourceTree(OPEN + markup + CLOSE, "markup.tsx")
}

/** Changes every line but the first and those that begin inside a string, whose blanks are part of a value. */
function mapLines(markup: string, change: (line: string) => string): string {
  const strings = HAS_LONG_STRING.test(markup) ? stringsIn(markup) : []
  let start = 0
  const lines = markup.split("\n").map((line, index) => {
    const isFirm = index === 0 || strings.some((string) => string.start < start && start <= string.end)
    start += line.length + 1
    return isFirm ? line : change(line)
  })
  return lines.join("\n")
}

/** A template, an attribute over several lines, or a line that goes on after a backslash. */
const HAS_LONG_STRING = /`|="[^"]*\n|='[^']*\n|\\\r?\n/

function stringsIn(markup: string) {
  return [...nodesIn(markupTree(markup).ast.program)]
    .filter(({ node }) => node.type === "TemplateElement" || node.type === "StringLiteral")
    .map(({ node }) => ({ start: node.start! - OPEN.length, end: node.end! - OPEN.length }))
}
