import { types as t } from "@babel/core"
import { addressOf } from "../../../shared/source/address"
import type { Address, Placement } from "../../../shared/source/edits"
import { type Batch, type Located, refuse } from "../batch"
import { isComponent } from "../components/definitions"
import { componentOf, drawingOf, isOneOfSeveral, rootsOf } from "../components/uses"
import { indented, outdented } from "../markup"
import { isMarkup, withCondition } from "../source/cut"
import type { SourceFile } from "../source/file"
import { indentationAt, isBlank, lineStart } from "../source/layout"
import { namedIn } from "../source/names"
import type { Newcomer } from "../source/pending"
import type { Splice } from "../source/splice"
import {
  type ElementPlace,
  enclosing,
  isComment,
  isComposition,
  isElement,
  type Place,
  type SourceTree,
  tagOf,
} from "../source/tree"
import { namesLacking } from "./names"

/** The child beside which something goes. */
export interface Anchor {
  child: t.Node
  /** What holds the child: the parent, or one such as `<Show>` that stands between them and draws nothing itself. */
  holder: t.JSXElement | t.JSXFragment
  /** What was named: the child itself, or something that the child renders. */
  element: Place
  isAfter: boolean
}

/** Why an element can neither leave its place nor get neighbours from outside. */
export const DRAWN_BY_COMPONENT =
  "what a component draws has no place of its own in the scene: write a <group> there and let the component fill it"

/** Finds the place that `before` or `after` names in a parent. */
export async function findAnchor(batch: Batch, parent: Located, edit: Placement): Promise<Anchor | undefined> {
  const address = edit.before ?? edit.after
  if (!address) return undefined
  const beside = await batch.locate(address)
  const isWithin = enclosing(beside.element, (around) => around === parent.element) !== undefined
  const use = isWithin ? undefined : await usedIn(batch, parent, beside, !edit.before)
  return anchorIn(parent.element, use ?? beside.element, !edit.before)
}

/** Where something new goes: in the element that was named as its parent, or in a component's markup. */
export interface PlaceForNew extends Located {
  anchor?: Anchor
}

/**
 * Finds the place for something new. Beside what a component draws it stands beside the component, and beside a child that
 * a component was given it stands in that markup.
 */
export async function placeForNew(batch: Batch, parent: Located, edit: Placement): Promise<PlaceForNew> {
  const address = edit.before ?? edit.after
  if (!address) return parent
  const beside = await batch.locate(address)
  const { element } = beside
  const isAfter = !edit.before
  if (!enclosing(element, (around) => around === parent.element)) {
    const use = await usedIn(batch, parent, beside, isAfter)
    if (use) return { ...parent, anchor: anchorIn(parent.element, use, isAfter) }
    const holder = enclosing(element)
    if (holder && isComponent(tagOf(holder))) {
      return { file: beside.file, element: holder, anchor: anchorIn(holder, element, isAfter) }
    }
  }
  return { ...parent, anchor: anchorIn(parent.element, element, isAfter) }
}

/** Whether something new is to stand beside one of several elements that a component in the parent draws. */
export async function isAmongDrawn(batch: Batch, parent: Located, edit: Placement): Promise<boolean> {
  const address = edit.before ?? edit.after
  const beside = address === undefined ? undefined : await batch.locate(address)
  if (!beside || enclosing(beside.element, (around) => around === parent.element)) return false
  const drawing = await drawingOf(batch, beside)
  const roots = drawing ? rootsOf(beside.file, drawing.component.node) : []
  return roots.length > 1 && roots.includes(beside.element)
}

/**
 * Puts a markup right beside an element that a component draws, where all names are known that the component has. Nothing
 * for one that is drawn in several places, or where there is no such element.
 */
export async function insertBesideDrawn(
  batch: Batch,
  edit: Placement,
  paste: (file: SourceFile) => { markup: string; id: string },
): Promise<Address | undefined> {
  const address = edit.before ?? edit.after
  const beside = address === undefined ? undefined : await batch.locateSingle(address)
  if (!beside || !componentOf(beside.element) || (await isOneOfSeveral(batch, beside))) return undefined
  const { file, element } = beside
  if (!file.pending.isEmpty) {
    file.flush()
    return insertBesideDrawn(batch, edit, paste)
  }
  const { markup, id } = paste(file)
  if (namesLacking(markup, element).length > 0) return undefined
  const { node, up } = withCondition(element)
  const outer = indentationAt(file.tree.text, node.start!)
  const isAlone = !isMarkup(up!.node)
  const indentation = isAlone ? outer + file.indentUnit : outer
  const own = indented(isAlone ? outdented(file.tree, node) : file.tree.source(node), isAlone ? indentation : "")
  const lines = [own, indented(markup, indentation)]
  if (edit.before !== undefined) lines.reverse()
  const gap = file.lineBreak + indentation
  const both = lines.join(gap)
  const text = isAlone ? `<>${gap}${both}${file.lineBreak}${outer}</>` : both
  file.change([{ start: node.start!, end: node.end!, text: text.replace(/\r?\n/g, file.lineBreak) }])
  return addressOf(file.path, id)
}

/** The component in a parent that draws an element, by itself or by another component. */
async function usedIn(
  batch: Batch,
  { element: parent }: Located,
  drawn: Located,
  isLast: boolean,
): Promise<Place | undefined> {
  const held = heldIn(parent, drawn.element)
  if (held) return held
  const seen = new Set<ElementPlace>()
  for (let at: Located | undefined = drawn; at && !seen.has(at.element); ) {
    seen.add(at.element)
    const drawing = await drawingOf(batch, at)
    at = drawing?.use ?? drawing?.uses.at(isLast ? -1 : 0)
    if (at && enclosing(at.element, (around) => around === parent)) return at.element
  }
  return undefined
}

/** Where a parent names the constant that an element stands in. */
function heldIn(parent: ElementPlace, element: ElementPlace): Place | undefined {
  let holder: Place | undefined = element
  while (holder && !t.isVariableDeclarator(holder.node)) holder = t.isFunction(holder.node) ? undefined : holder.up
  const id = t.isVariableDeclarator(holder?.node) ? holder.node.id : undefined
  if (!t.isIdentifier(id)) return undefined
  return [...namedIn(parent.node)].find(({ name }) => name === id.name)?.place
}

/**
 * The child of a parent that holds an element, such as the braces around a loop or a condition. In a `<Show>` the element
 * has neighbours of its own.
 */
export function anchorIn(parent: ElementPlace, element: Place, isAfter: boolean): Anchor {
  let anchor: Anchor | undefined
  for (let place: Place = element; place.up; place = place.up) {
    const holder = place.up.node
    if (t.isFunction(place.node)) anchor = undefined
    const isChild = isMarkup(holder) && holder.children.some((child) => child === place.node)
    if (isChild && (holder === parent.node || !isCallback(place.node))) {
      anchor ??= { child: place.node, holder, element, isAfter }
    }
    if (holder === parent.node) return anchor ?? refuse("anchor is not a direct child of the parent")
    if (isElement(place.up) && isComposition(place.up)) return refuse("anchor is not a direct child of the parent")
  }
  return refuse(DRAWN_BY_COMPONENT)
}

/** Whether a child is the function that a `<For>` or a `<Show>` calls: it bears no others beside it. */
function isCallback(child: t.Node): boolean {
  return child.type === "JSXExpressionContainer" && t.isFunction(child.expression)
}

/** Puts a markup into a parent, on lines of its own and as deep as what stands around it. */
export function placed(file: SourceFile, { node }: ElementPlace, anchor: Anchor | undefined, markup: string): Newcomer {
  const { tree, lineBreak } = file
  const { openingElement: opening, closingElement: closing } = node
  const text = markup.replace(/\r?\n/g, lineBreak)
  const newcomer = (indentation: string, at: Omit<Splice, "text">, before: string, after = ""): Newcomer => {
    const lines = indented(text, indentation)
    const splice = { ...at, text: before + lines + after }
    return { parent: node, indentation, splice, from: before.length, to: before.length + lines.length }
  }
  if (anchor) {
    const indentation = indentationAt(tree.text, anchor.child.start!)
    if (!anchor.isAfter) return newcomer(indentation, at(anchor.child.start!), "", lineBreak + indentation)
    return newcomer(indentation, at(endWithComments(tree, anchor)), lineBreak + indentation)
  }
  const outer = indentationAt(tree.text, node.start!)
  const inner = outer + file.indentUnit
  if (!closing) {
    const end = `${lineBreak}${outer}</${tree.source(opening.name)}>`
    return newcomer(inner, tree.selfClosing(node), `>${lineBreak}${inner}`, end)
  }
  const line = lineStart(tree.text, closing.start!)
  const hasOwnLine = line >= opening.end! && isBlank(tree.text.slice(line, closing.start!))
  if (hasOwnLine) return newcomer(inner, at(line), inner, lineBreak)
  return newcomer(inner, at(closing.start!), lineBreak + inner, lineBreak + outer)
}

const at = (position: number) => ({ start: position, end: position })

/** Past the comments that stand behind a child on its line: they are about it, not about what comes next. */
function endWithComments(tree: SourceTree, { holder: { children }, child }: Anchor): number {
  let end = child.end!
  for (const next of children.slice(children.indexOf(child as t.JSXElement) + 1)) {
    if (isComment(next)) end = next.end!
    else if (next.type !== "JSXText" || !isBlank(tree.source(next)) || tree.source(next).includes("\n")) break
  }
  return end
}
