import type { types as t } from "@babel/core"
import type { UnwrapEdit } from "../../../shared/source/edits"
import { PAINT_TAGS, STYLE_TAGS } from "../../../shared/source/tags"
import { type Batch, refuse } from "../batch"
import { indented, outdented } from "../markup"
import { indentationAt } from "../source/layout"
import { type ElementPlace, enclosing, isComment, type SourceTree, tagOf } from "../source/tree"

/** Replaces a container with what it plays. Its own styles, animations and paints go with it. */
export async function unwrap(batch: Batch, edit: UnwrapEdit): Promise<void> {
  const { file, element } = await batch.locateSingle(edit.source)
  if (!enclosing(element)) refuse("element has no parent element")
  const { tree, lineBreak } = file
  const lines = linesOf(tree, element)
  if (lines.length === 0) {
    file.remove(element)
    return file.flush()
  }
  const indentation = indentationAt(tree.text, element.node.start!)
  const texts = lines.map((line, index) => {
    const isApart = index > 0 && hasBlankLine(tree.text.slice(lines[index - 1]!.at(-1)!.end!, line[0]!.start!))
    return (
      (isApart ? lineBreak : "") +
      indentation +
      line.map((node) => indented(outdented(tree, node), indentation)).join(" ")
    )
  })
  const { start, end } = element.node
  file.change([{ start: start!, end: end!, text: texts.join(lineBreak).trimStart() }])
}

const hasBlankLine = (text: string) => /\n[ \t]*\r?\n/.test(text)

/** What goes on each line: a child that stays with the comments behind it, or a comment that stands above one. */
function linesOf(tree: SourceTree, { node }: ElementPlace): t.Node[][] {
  const lines: t.Node[][] = []
  let above: t.Node[][] = []
  let beside: t.Node[] | undefined
  for (const child of node.children) {
    if (child.type === "JSXText") {
      if (tree.source(child).includes("\n")) beside = undefined
    } else if (isComment(child)) {
      if (beside) beside.push(child)
      else above.push([child])
    } else {
      beside = [child]
      if (plays(tree, child)) lines.push(...above, beside)
      above = []
    }
  }
  return lines.length > 0 ? [...lines, ...above] : []
}

/** Whether a child is a clip or renders some, and is not about the look of its parent. */
function plays(tree: SourceTree, child: t.Node): boolean {
  const inside = tree.compositionIn(child)
  if (inside.length === 0) return child.type === "JSXElement"
  const outermost = inside.filter((element) => !enclosing(element, (around) => inside.includes(around)))
  return outermost.some((element) => !STYLE_TAGS.has(tagOf(element)!) && !PAINT_TAGS.has(tagOf(element)!))
}
