import type { types as t } from "@babel/core"
import type { Batch } from "../batch"
import { indented, outdented } from "../markup"
import type { SourceFile } from "../source/file"
import { indentationAt } from "../source/layout"
import { constantNamed, withoutTypes } from "../source/names"
import { applySplices, type Splice } from "../source/splice"
import { attribute, type ElementPlace, plainString, tagOf } from "../source/tree"
import { isComponent, isNamedAlone } from "./components"

/**
 * The source text of an element, such that a copy has nothing in common with it: what constants hold is written out, and
 * an id that a component shows is no plain one, which copies get anew.
 */
export async function textToCopy(batch: Batch, file: SourceFile, element: ElementPlace): Promise<string> {
  const { tree } = file
  const { start, end } = element.node
  const splices: Splice[] = []
  const replace = (node: t.Node, text: string) => splices.push({ start: node.start!, end: node.end!, text })
  for (const place of tree.elements) {
    if (place.node.start! < start! || place.node.end! > end!) continue
    const id = isComponent(tagOf(place)) ? plainString(place, "id") : undefined
    if (id !== undefined && !(await isNamedAlone(batch, file, place))) {
      const { value } = attribute(place, "id")!
      replace(value!, `{${tree.source(value!)}}`)
    }
    const keep = attribute(place, "keep")?.value
    const list = constantIn(place, keep)
    if (keep && list?.type === "ArrayExpression") replace(keep, `{${tree.source(list)}}`)
    for (const child of place.node.children) {
      const markup = constantIn(place, child)
      if (markup?.type !== "JSXElement" && markup?.type !== "JSXFragment") continue
      const written = tree.elements.find(({ node }) => node === markup)
      const text = written ? await textToCopy(batch, file, written) : outdented(tree, markup)
      replace(child, indented(text, indentationAt(tree.text, child.start!)))
    }
  }
  const inside = splices.map((splice) => ({ ...splice, start: splice.start - start!, end: splice.end - start! }))
  return outdented(tree, element.node, applySplices(tree.source(element.node), inside))
}

/** What the constant holds that braces name, and nothing else. */
function constantIn(place: ElementPlace, node: t.Node | null | undefined): t.Node | null | undefined {
  const named = node?.type === "JSXExpressionContainer" ? withoutTypes(node.expression) : undefined
  return named?.type === "Identifier" ? constantNamed(place, named.name) : undefined
}
