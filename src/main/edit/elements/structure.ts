// The edits that change the shape of a composition.

import type { types as t } from "@babel/core"
import { addressOf, numberIn } from "../../../shared/source/address"
import type { Address, InsertEdit, MoveEdit, Props, RemoveEdit, WrapEdit } from "../../../shared/source/edits"
import { COMPOSITION_TAGS } from "../../../shared/source/tags"
import { type Batch, InLoop, type Located, refuse, Skip } from "../batch"
import { isComponent } from "../components/definitions"
import { drawingOf, isOneOfSeveral, refuseForOne, SAME_IN_ALL, standsFor } from "../components/uses"
import { attributeValue } from "../literal"
import { elementText, freshId, indented, onLines, outdented, withFreshIds, withIndentUnit } from "../markup"
import { cutSplices, isMarkup, withCondition } from "../source/cut"
import { parserMessage, type SourceFile, UnparseableError } from "../source/file"
import { indentationAt, indentUnit, isBlank, lineStart, nextLine } from "../source/layout"
import {
  type ElementPlace,
  enclosing,
  isComment,
  isComposition,
  isElement,
  literalId,
  loopOf,
  type Place,
  type SourceTree,
  type Stretch,
  tagOf,
} from "../source/tree"
import { insertUse } from "./insert-use"
import { namesLacking, namesLost, refuseNames } from "./names"
import {
  type Anchor,
  anchorIn,
  DRAWN_BY_COMPONENT,
  findAnchor,
  insertBesideDrawn,
  isAmongDrawn,
  type PlaceForNew,
  placed,
  placeForNew,
} from "./place"
import { plays } from "./unwrap"

export async function remove(batch: Batch, edit: RemoveEdit): Promise<void> {
  if (batch.gone.has(edit.source)) return
  if (await leavesWithHolder(batch, edit.source)) return
  const { file, element, others = [] } = await standsFor(batch, edit.source, batch.leaving)
  if (edit.mayStay && !isEmptied(file, element)) return
  if (!file.pending.remove(element)) {
    file.flush()
    return remove(batch, edit)
  }
  for (const other of others) batch.gone.add(other)
}

/** Whether nothing is left in an element that plays. */
function isEmptied({ tree, pending }: SourceFile, { node }: ElementPlace): boolean {
  return node.children.every((child) => {
    if (isBlank(tree.source(child)) || isComment(child) || !plays(tree, child)) return true
    const inside = tree.compositionIn(child)
    return inside.length > 0 && inside.every((each) => pending.isLeaving(each))
  })
}

/** What stands in something that leaves stays in its component, where only the use of that leaves. */
async function leavesWithHolder(batch: Batch, address: Address): Promise<boolean> {
  if (batch.leaving.length < 2) return false
  const found = await batch.locateSingle(address)
  const isLeaving = (around: ElementPlace) => batch.isLeaving(addressOf(found.file.path, literalId(around) ?? ""))
  return enclosing(found.element, isLeaving) !== undefined && (await drawingOf(batch, found)) !== undefined
}

export async function insert(batch: Batch, edit: InsertEdit): Promise<void> {
  const parent = await batch.locateSingle(edit.parent, "parent is in a loop")
  if (!isComposition(parent.element)) refuse("parent is not a composition element")
  if (await isOneOfSeveral(batch, parent)) await refuseForOne(batch, parent, SAME_IN_ALL)
  const written = edit.jsx ? /^\s*<([\w$.:-]+)/.exec(edit.jsx)?.[1] : edit.tag
  if (edit.jsx && isComponent(written)) return insertUse(batch, edit, parent, written)
  const tag = checkTag(written)
  const neighbour = batch.newcomer(edit.before ?? edit.after)
  const make = (into: SourceFile) =>
    edit.jsx ? pasted(into, edit.jsx, edit.props) : created(into, tag, edit.props, edit.text)
  // Behind the whole component it would lie above all that this draws.
  const among = !neighbour && (await isAmongDrawn(batch, parent, edit)) && (await insertBesideDrawn(batch, edit, make))
  if (among) return batch.answerNew(edit.source, among)
  const { file, element, anchor }: PlaceForNew = neighbour ? parent : await placeForNew(batch, parent, edit)
  if (neighbour && neighbour.parent !== element.node) {
    file.flush()
    return insert(batch, edit)
  }
  const { markup, id } = make(file)
  const lacking = edit.jsx ? namesLacking(markup, element) : []
  if (lacking.length > 0) {
    if (neighbour) {
      file.flush()
      return insert(batch, edit)
    }
    const beside = await insertBesideDrawn(batch, edit, make)
    return beside === undefined ? refuseNames(lacking) : batch.answerNew(edit.source, beside)
  }
  if (neighbour) {
    const lines = indented(markup.replace(/\r?\n/g, file.lineBreak), neighbour.indentation)
    file.pending.insertBeside(neighbour, lines, file.lineBreak, !edit.before, id)
  } else if (!file.pending.insert(placed(file, element, anchor, markup), id)) {
    file.flush()
    return insert(batch, edit)
  }
  batch.answerNew(edit.source, addressOf(file.path, id))
}

export async function move(batch: Batch, edit: MoveEdit): Promise<void> {
  const { file, element } = await standsFor(batch, edit.source)
  const parent = await batch.locateSingle(edit.parent, "parent is in a loop")
  if (await isOneOfSeveral(batch, parent)) await refuseForOne(batch, parent, SAME_IN_ALL)
  if (parent.element === element || enclosing(parent.element, (around) => around === element)) {
    refuse("cannot move an element into itself")
  }
  const id = literalId(element) ?? (isUse(element) ? "" : refuse("element has no literal id"))
  const parentId = literalId(parent.element) ?? refuse("parent has no literal id")
  const anchor = await findAnchor(batch, parent, edit)
  if (anchor?.element === element) return
  const anchorId = anchor && idOfAnchor(anchor)
  // A condition goes along: what it hides must not show because it moved.
  const whole = withCondition(element)
  if (!isMarkup(whole.up!.node)) refuse(DRAWN_BY_COMPONENT)
  const lost = namesLost(whole, parent.element)
  if (lost.length > 0) refuseNames(lost)

  const to = parent.file
  const markup = outdented(file.tree, whole.node)
  if (to === file && file.pending.move(element, placed(file, parent.element, anchor, markup), id)) return
  if (!file.pending.isEmpty || !to.pending.isEmpty) {
    file.flush()
    to.flush()
    return move(batch, edit)
  }
  if (anchor && anchorId === undefined) refuse("anchor has no literal id")
  let moved = { markup, id }
  if (to !== file) {
    moved = withFreshIds(withIndentUnit(markup, file.indentUnit, to.indentUnit), to.ids)
    batch.writer.link(file, to)
    batch.answerMoved(edit.source, addressOf(file.path, id), addressOf(to.path, moved.id))
  }
  file.pending.remove(element)
  file.flush()
  const [newParent, ...others] = to.tree.withId(parentId)
  if (!newParent || others.length > 0) throw new Error("the element's new parent is gone")
  const [beside] = anchorId === undefined ? [] : to.tree.withId(anchorId)
  const place = anchor && beside && anchorIn(newParent, beside, anchor.isAfter)
  to.change([placed(to, newParent, place, moved.markup).splice])
}

/** Has an element pass its siblings. What has no place of its own goes with the code that draws it, such as a loop. */
export async function pass(batch: Batch, edit: MoveEdit): Promise<void> {
  try {
    await move(batch, edit)
  } catch (error) {
    if (!(error instanceof Skip)) throw error
    await passWhole(batch, edit)
  }
}

/** In whole lines, which stay as they are. */
async function passWhole(batch: Batch, edit: MoveEdit): Promise<void> {
  const parent = await batch.locateSingle(edit.parent)
  const { file } = parent
  if (!file.pending.isEmpty) {
    file.flush()
    return passWhole(batch, edit)
  }
  if (!(await isDrawnForSure(batch, edit.source))) return
  const own = await findAnchor(batch, parent, { parent: edit.parent, before: edit.source })
  const beside = await findAnchor(batch, parent, edit)
  if (!own || !beside || own.holder !== beside.holder || own.child === beside.child) return
  const [lines, others] = [own, beside].map(({ child }) => linesOf(file.tree, child))
  if (lines && others) file.moveLines(lines, beside.isAfter ? others.end : others.start)
}

/** Whether the source tells which uses of components draw an element, and no neighbour would be taken for it. */
async function isDrawnForSure(batch: Batch, address: Address): Promise<boolean> {
  const seen = new Set<ElementPlace>()
  for (let at: Located | undefined = await batch.locate(address); at && !seen.has(at.element); ) {
    seen.add(at.element)
    const drawing = await drawingOf(batch, at)
    if (!drawing) return true
    at = drawing.use
  }
  return false
}

/** The lines of a node; nothing where it shares one. */
function linesOf({ text }: SourceTree, { start, end }: t.Node): Stretch | undefined {
  const lines = { start: lineStart(text, start!), end: nextLine(text, end!) }
  return isBlank(text.slice(lines.start, start!) + text.slice(end!, lines.end)) ? lines : undefined
}

export async function wrap(batch: Batch, edit: WrapEdit): Promise<void> {
  if (edit.sources.length === 0) refuse("nothing to wrap")
  const tag = checkTag(edit.tag)
  const found = []
  for (const source of edit.sources) found.push(await standsFor(batch, source, edit.sources))
  const { file, element } = found[0]!
  if (found.some((other) => other.file !== file)) refuse("elements are in different files")
  if (found.some((other) => loopOf(other.element))) throw new InLoop("loop")
  if (found.some((other) => other.element.up!.node !== element.up!.node)) {
    refuse(found.every(isInMarkup) ? "elements are not siblings" : DRAWN_BY_COMPONENT)
  }
  const [first, ...others] = [...new Set(found.map((each) => each.element))].sort(
    (a, b) => a.node.start! - b.node.start!,
  )
  if (literalId(first!) === undefined && !isUse(first!)) refuse("element has no literal id")

  const { tree, lineBreak } = file
  const indentation = indentationAt(tree.text, first!.node.start!)
  const markups = [first!, ...others].map(({ node }) => outdented(tree, node))
  const lines = onLines(markups, lineBreak, indentation + file.indentUnit)
  const { markup, id } = created(file, tag, edit.props)
  const head = markup.replace(/ \/>$/, ">")
  const { start, end } = first!.node
  const wrapped = { start: start!, end: end!, text: `${head}${lines}${lineBreak}${indentation}</${tag}>` }
  file.change([wrapped, ...cutSplices(tree, others)])
  batch.answerNew(edit.source, addressOf(file.path, id))
}

function checkTag(tag: string | undefined): string {
  const isKnown = (COMPOSITION_TAGS as readonly (string | undefined)[]).includes(tag)
  return tag && isKnown ? tag : refuse(`<${tag ?? "?"}> is not a composition tag`)
}

function created(file: SourceFile, tag: string, props: Props = {}, text?: string) {
  const used = file.ids
  const id = isFreeId(props.id, used) ? props.id : freshId(used)
  used.add(id)
  return { id, markup: elementText(tag, { ...props, id }, text) }
}

/** Whether an element can be found by an id that a caller chose. */
function isFreeId(id: unknown, used: ReadonlySet<string>): id is string {
  return typeof id === "string" && !!id && !used.has(id) && !numberIn(id) && !!attributeValue("id", id)?.startsWith('"')
}

function pasted(file: SourceFile, jsx: string, { id: _, ...props }: Props = {}) {
  const unit = indentUnit(jsx)
  // Agents write blanks, whatever the file uses.
  const isOther = unit.includes("\t") !== file.indentUnit.includes("\t")
  try {
    const markup = isOther ? withIndentUnit(jsx.trim(), unit, file.indentUnit) : jsx.trim()
    return withFreshIds(markup, file.ids, props)
  } catch (error) {
    throw error instanceof SyntaxError ? new UnparseableError(file.path, parserMessage(error)) : error
  }
}

/** What names other elements where it stands: a component, or a constant. */
const isUse = (place: Place) => !isElement(place) || isComponent(tagOf(place))

const isInMarkup = ({ element }: Located) => isMarkup(withCondition(element).up!.node)

/** The id by which an anchor is found again once the element that moves is out. */
function idOfAnchor({ element }: Anchor): string | undefined {
  return isElement(element) && !loopOf(element) ? literalId(element) : undefined
}
