import type { types as t } from "@babel/core"
import type { UnwrapEdit } from "../../../shared/source/edits"
import { PAINT_TAGS, STYLE_TAGS } from "../../../shared/source/tags"
import { type Batch, refuse } from "../batch"
import { drawnElsewhere } from "../components/definitions"
import { isOneOfSeveral, refuseForOne, SAME_IN_ALL } from "../components/uses"
import { indented, outdented } from "../markup"
import { isLiteral } from "../plain-value"
import { isMarkup } from "../source/cut"
import type { SourceFile } from "../source/file"
import { indentationAt } from "../source/layout"
import { attribute, type ElementPlace, enclosing, isComment, type SourceTree, tagOf } from "../source/tree"

/** Replaces a container with what it plays. Its own styles, animations and paints go with it. */
export async function unwrap(batch: Batch, edit: UnwrapEdit): Promise<void> {
  const found = await batch.locateSingle(edit.source)
  if (await isOneOfSeveral(batch, found)) await refuseForOne(batch, found, SAME_IN_ALL)
  const { file, element } = found
  if (!enclosing(element)) refuse("element has no parent element")
  const { tree, lineBreak, pending } = file
  const lines = linesOf(tree, element, await looksIn(batch, file, element))
  if (lines.length === 0 && pending.isEmpty) {
    pending.remove(element)
    return file.flush()
  }
  // Code that gives the container can give several elements only together.
  const isTogether = !isMarkup(element.up!.node) && (lines.length > 1 || lines[0]?.[0]?.type !== "JSXElement")
  const outer = indentationAt(tree.text, element.node.start!)
  const indentation = isTogether ? outer + file.indentUnit : outer
  const texts = lines.map((line, index) => {
    const isApart = index > 0 && hasBlankLine(tree.text.slice(lines[index - 1]!.at(-1)!.end!, line[0]!.start!))
    const markups = line.map((node) => indented(outdented(tree, node, pending.sourceOf(node)), indentation))
    return (isApart ? lineBreak : "") + indentation + markups.join(" ")
  })
  const text = texts.join(lineBreak)
  const replacement = isTogether ? `<>${lineBreak}${text}${lineBreak}${outer}</>` : text.trimStart()
  if (lines.length === 0 || !pending.replace(element, replacement)) {
    file.flush()
    return unwrap(batch, edit)
  }
}

const hasBlankLine = (text: string) => /\n[ \t]*\r?\n/.test(text)

/** The children that name a component or a constant, and draw nothing but the look of their parent. */
async function looksIn(batch: Batch, file: SourceFile, element: ElementPlace): Promise<ReadonlySet<t.Node>> {
  const looks = new Set<t.Node>()
  for (const child of element.node.children) {
    const drawn = await drawnElsewhere(batch, file, element, child)
    if (drawn?.length && drawn.every(isLook)) looks.add(child)
  }
  return looks
}

const isLook = (element: ElementPlace) =>
  STYLE_TAGS.has(tagOf(element)!) || PAINT_TAGS.has(tagOf(element)!) || isClipping(element)

/** A shape that clips the container would go on to clip all that is around it. */
function isClipping(element: ElementPlace): boolean {
  const clips = tagOf(element) === "rect" && (attribute(element, "clipPath") ?? attribute(element, "mask"))
  if (!clips) return false
  const value = clips.value?.type === "JSXExpressionContainer" ? clips.value.expression : undefined
  return value?.type !== "BooleanLiteral" || value.value
}

/** What goes on each line: a child that stays with the comments behind it, or a comment that stands above one. */
function linesOf(tree: SourceTree, element: ElementPlace, looks: ReadonlySet<t.Node>): t.Node[][] {
  const isText = tagOf(element) === "text"
  const lines: t.Node[][] = []
  let above: t.Node[][] = []
  let beside: t.Node[] | undefined
  for (const child of element.node.children) {
    if (child.type === "JSXText") {
      if (tree.source(child).includes("\n")) beside = undefined
    } else if (isComment(child)) {
      if (beside) beside.push(child)
      else above.push([child])
    } else {
      beside = [child]
      if (!looks.has(child) && plays(tree, child, isText)) lines.push(...above, beside)
      above = []
    }
  }
  return lines.length > 0 ? [...lines, ...above] : []
}

/** Whether a child is a clip or renders some, and is not about the look of its parent. */
export function plays(tree: SourceTree, child: t.Node, isText = false): boolean {
  const inside = tree.compositionIn(child)
  if (inside.length === 0 && child.type === "JSXExpressionContainer") return !isText && !isLiteral(child.expression)
  if (inside.length === 0) return true
  const outermost = inside.filter((element) => !enclosing(element, (around) => inside.includes(around)))
  return !outermost.every(isLook)
}
