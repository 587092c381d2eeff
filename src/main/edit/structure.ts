// The edits that change the shape of a composition.

import type { types as t } from "@babel/core"
import { COMPOSITION_TAGS, PAINT_TAGS, STYLE_TAGS } from "../../runtime/scene/tags"
import type { InsertEdit, MoveEdit, Props, RemoveEdit, UnwrapEdit, WrapEdit } from "../../shared/edits"
import { type Batch, numberIn, refuse } from "./batch"
import { attributeValue } from "./literal"
import { elementText, freshId, indented, onLines, outdented, withFreshIds } from "./markup"
import { type Anchor, findAnchor, placeSplice } from "./place"
import { cutSplices } from "./source/cut"
import { parserMessage, type SourceFile, UnparseableError } from "./source/file"
import { indentationAt } from "./source/layout"
import {
  type ElementPlace,
  enclosing,
  isComment,
  isComposition,
  literalId,
  loopOf,
  type SourceTree,
  tagOf,
} from "./source/tree"

export async function remove(batch: Batch, edit: RemoveEdit): Promise<void> {
  const { file, element } = await batch.locateSingle(edit.source)
  file.remove(element)
}

/**
 * The tag and the anchor are checked before any text is made, so a refusal leaves the file as it
 * was.
 */
export async function insert(batch: Batch, edit: InsertEdit): Promise<void> {
  const parent = await batch.locateSingle(edit.parent, "parent is in a loop")
  const { file, element } = parent
  if (!isComposition(element)) refuse("parent is not a composition element")
  // The pattern takes in dots and colons, so a pasted name like `a.b` is checked whole and not
  // just as `a`. Markup that doesn't begin with a tag gives no name and is refused.
  const tag = checkTag(edit.jsx ? /^\s*<([\w$.:-]+)/.exec(edit.jsx)?.[1] : edit.tag)
  const anchor = await findAnchor(batch, parent, edit)
  const { markup, id } = edit.jsx ? pasted(file, edit.jsx, edit.props) : created(file, tag, edit.props, edit.text)
  file.change([placeSplice(file, element, anchor, markup)])
  batch.answerNew(edit.source, `${file.path}:${id}`)
}

/**
 * Takes the element out, then looks up its new surroundings again by id, since the places found at
 * first belong to the tree from before the removal. That is why the element, its parent and any
 * anchor all need a literal id.
 */
export async function move(batch: Batch, edit: MoveEdit): Promise<void> {
  const { file, element } = await batch.locateSingle(edit.source)
  const parent = await batch.locateSingle(edit.parent, "parent is in a loop")
  if (parent.element === element || enclosing(parent.element, (around) => around === element)) {
    refuse("cannot move an element into itself")
  }
  const id = literalId(element) ?? refuse("element has no literal id")
  const parentId = literalId(parent.element) ?? refuse("parent has no literal id")
  const anchor = await findAnchor(batch, parent, edit)
  // An element placed beside itself is where it should be, so nothing changes.
  if (anchor?.element === element) return
  const anchorId = anchor && (idOfAnchor(anchor) ?? refuse("anchor has no literal id"))

  const to = parent.file
  // Copied while the element still stands in the text.
  let moved = { markup: outdented(file.tree, element.node), id }
  // Within one file the ids stay as they are. In another they may be taken, so the markup gets
  // fresh ones, and the link has both files written or neither: otherwise the element could end up
  // in both or in none.
  if (to !== file) {
    moved = withFreshIds(moved.markup, to.tree.ids())
    batch.writer.link(file, to)
    batch.answerMoved(edit.source, `${file.path}:${id}`, `${to.path}:${moved.id}`)
  }
  file.remove(element)
  file.flush()
  const [newParent, ...others] = to.tree.withId(parentId)
  if (!newParent || others.length > 0) throw new Error("the element's new parent is gone")
  // The anchor keeps its other details and gets only the node that now has its id.
  const [beside] = anchorId === undefined ? [] : to.tree.withId(anchorId)
  const place = anchor && beside && { ...anchor, child: beside.node }
  to.change([placeSplice(to, newParent, place, moved.markup)])
}

export async function wrap(batch: Batch, edit: WrapEdit): Promise<void> {
  if (edit.sources.length === 0) refuse("nothing to wrap")
  const tag = checkTag(edit.tag)
  const found = []
  for (const source of edit.sources) found.push(await batch.locate(source))
  const { file, element } = found[0]!
  if (found.some((other) => other.file !== file)) refuse("elements are in different files")
  if (found.some((other) => loopOf(other.element))) refuse("loop")
  // This compares the direct parent nodes, not the nearest elements: an element inside `{on &&
  // ...}` hangs on that expression, so it is no sibling of one written straight among the
  // children.
  if (found.some((other) => other.element.up!.node !== element.up!.node)) refuse("elements are not siblings")
  // An element named twice counts once, and the order in the text decides, not the one in the
  // edit.
  const [first, ...others] = [...new Set(found.map((each) => each.element))].sort(
    (a, b) => a.node.start! - b.node.start!,
  )
  if (literalId(first!) === undefined) refuse("element has no literal id")

  const { tree, lineBreak } = file
  const indentation = indentationAt(tree.text, first!.node.start!)
  const markups = [first!, ...others].map(({ node }) => outdented(tree, node))
  const lines = onLines(markups, lineBreak, indentation + file.indentUnit)
  const { markup, id } = created(file, tag, edit.props)
  // The tag comes self-closing; its end is opened to take the children.
  const head = markup.replace(/ \/>$/, ">")
  const { start, end } = first!.node
  const wrapped = { start: start!, end: end!, text: `${head}${lines}${lineBreak}${indentation}</${tag}>` }
  // The wrapper, holding all the markups, replaces the first element, and the others are cut from
  // where they stood.
  file.change([wrapped, ...cutSplices(tree, others)])
  batch.answerNew(edit.source, `${file.path}:${id}`)
}

export async function unwrap(batch: Batch, edit: UnwrapEdit): Promise<void> {
  const { file, element } = await batch.locateSingle(edit.source)
  if (!enclosing(element)) refuse("element has no parent element")
  const { tree } = file
  const kept = contents(tree, element)
  // A container with nothing to keep goes as a whole.
  if (kept.length === 0) return file.remove(element)
  const indentation = indentationAt(tree.text, element.node.start!)
  const lines = kept.map((child) => indented(outdented(tree, child), indentation))
  const { start, end } = element.node
  // Indentation goes only between the children: the first starts where the container did, behind
  // the indentation already there.
  file.change([{ start: start!, end: end!, text: lines.join(file.lineBreak + indentation) }])
}

function checkTag(tag: string | undefined): string {
  const isKnown = (COMPOSITION_TAGS as readonly (string | undefined)[]).includes(tag)
  return tag && isKnown ? tag : refuse(`<${tag ?? "?"}> is not a composition tag`)
}

function created(file: SourceFile, tag: string, props: Props = {}, text?: string) {
  const used = file.tree.ids()
  // A wanted id that can't be used gives way to a fresh one without a refusal; callers pass on the
  // id that was really written.
  const id = isFreeId(props.id, used) ? props.id : freshId(used)
  return { id, markup: elementText(tag, { ...props, id }, text) }
}

/** Whether an element can be found by an id that a caller chose. */
function isFreeId(id: unknown, used: ReadonlySet<string>): id is string {
  // Only an id written in plain quotes will do, since `literalId` finds no other.
  return typeof id === "string" && !!id && !used.has(id) && !numberIn(id) && !!attributeValue("id", id)?.startsWith('"')
}

function pasted(file: SourceFile, jsx: string, { id: _, ...props }: Props = {}) {
  try {
    return withFreshIds(jsx.trim(), file.tree.ids(), props)
  } catch (error) {
    throw error instanceof SyntaxError ? new UnparseableError(file.path, parserMessage(error)) : error
  }
}

/** The id by which an anchor is found again once the element that moves is out. */
function idOfAnchor({ child, element }: Anchor): string | undefined {
  // When the anchor's child is something around the element, such as an expression, the element's
  // id would lead back to the wrong node, so there is none.
  return child === element.node ? literalId(element) : undefined
}

/**
 * What stays of a container: what it plays, with the comments before each. Its own styles, animations and paints go
 * with it.
 */
function contents(tree: SourceTree, { node }: ElementPlace): t.Node[] {
  const kept: t.Node[] = []
  let comments: t.Node[] = []
  // Comments wait for the next child that isn't text, and share its fate. With comment, style,
  // comment, shape, only the last two stay; comments after the last child go.
  for (const child of node.children) {
    if (isComment(child)) comments.push(child)
    else if (child.type !== "JSXText") {
      if (plays(tree, child)) kept.push(...comments, child)
      comments = []
    }
  }
  return kept
}

function plays(tree: SourceTree, child: t.Node): boolean {
  const inside = tree.compositionIn(child)
  // Without composition elements inside, another element stays, but an expression does not.
  if (inside.length === 0) return child.type === "JSXElement"
  // Only the outermost count, and one that is neither style nor paint is enough: a shape with a
  // paint inside it still plays.
  const outermost = inside.filter((element) => !enclosing(element, (around) => inside.includes(around)))
  return outermost.some((element) => !STYLE_TAGS.has(tagOf(element)!) && !PAINT_TAGS.has(tagOf(element)!))
}
