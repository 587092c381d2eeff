import type { types as t } from "@babel/core"
import type { Placement } from "../../../shared/source/edits"
import { type Batch, type Located, refuse } from "../batch"
import { indented } from "../markup"
import type { SourceFile } from "../source/file"
import { indentationAt, isBlank, lineStart } from "../source/layout"
import { insertion, type Splice } from "../source/splice"
import { type ElementPlace, isComment, isElement, type Place, type SourceTree } from "../source/tree"

/** The child of a parent beside which something goes. */
export interface Anchor {
  child: t.Node
  /** The element that was named: the child itself, or one that the child renders. */
  element: ElementPlace
  isAfter: boolean
}

/** The child of the parent that holds the element named by `before` or `after`, such as the braces around a loop. */
export async function findAnchor(batch: Batch, parent: Located, edit: Placement): Promise<Anchor | undefined> {
  const address = edit.before ?? edit.after
  if (!address) return undefined
  const { element } = await batch.locate(address)
  for (let place: Place = element; place.up; place = place.up) {
    if (place.up.node === parent.element.node) {
      const isChild = parent.element.node.children.some((child) => child === place.node)
      if (isChild) return { child: place.node, element, isAfter: !edit.before }
    }
    if (isElement(place.up)) break
  }
  return refuse("anchor is not a direct child of the parent")
}

/** Puts a markup into a parent, on lines of its own and as deep as what stands around it. */
export function placeSplice(
  file: SourceFile,
  { node }: ElementPlace,
  anchor: Anchor | undefined,
  markup: string,
): Splice {
  const { tree, lineBreak } = file
  const { openingElement: opening, closingElement: closing } = node
  const text = markup.replace(/\r?\n/g, lineBreak)
  if (anchor) {
    const indentation = indentationAt(tree.text, anchor.child.start!)
    const lines = indented(text, indentation)
    if (!anchor.isAfter) return insertion(anchor.child.start!, lines + lineBreak + indentation)
    return insertion(endWithComments(tree, node, anchor.child), lineBreak + indentation + lines)
  }
  const outer = indentationAt(tree.text, node.start!)
  const inner = outer + file.indentUnit
  const lines = inner + indented(text, inner) + lineBreak
  if (!closing) {
    const end = `</${tree.source(opening.name)}>`
    return { ...tree.selfClosing(node), text: `>${lineBreak}${lines}${outer}${end}` }
  }
  const line = lineStart(tree.text, closing.start!)
  if (line >= opening.end! && isBlank(tree.text.slice(line, closing.start!))) return insertion(line, lines)
  return insertion(closing.start!, lineBreak + lines + outer)
}

/** Past the comments that stand behind a child on its line: they are about it, not about what comes next. */
function endWithComments(tree: SourceTree, parent: t.JSXElement, child: t.Node): number {
  let end = child.end!
  for (const next of parent.children.slice(parent.children.indexOf(child as t.JSXElement) + 1)) {
    if (isComment(next)) end = next.end!
    else if (next.type !== "JSXText" || !isBlank(tree.source(next)) || tree.source(next).includes("\n")) break
  }
  return end
}
