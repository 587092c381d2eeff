import { types as t } from "@babel/core"
import type { Placement } from "../../../shared/source/edits"
import { type Batch, type Located, refuse } from "../batch"
import { indented } from "../markup"
import { isMarkup } from "../source/cut"
import type { SourceFile } from "../source/file"
import { indentationAt, isBlank, lineStart } from "../source/layout"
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
import { componentAround, isComponent, usesOf } from "./components"

/** The child beside which something goes. */
export interface Anchor {
  child: t.Node
  /** What holds the child: the parent, or one such as `<Show>` that stands between them and draws nothing itself. */
  holder: t.JSXElement | t.JSXFragment
  /** The element that was named: the child itself, or one that the child renders. */
  element: ElementPlace
  isAfter: boolean
}

/** Why an element can neither leave its place nor get neighbours from outside. */
export const DRAWN_BY_COMPONENT =
  "what a component draws has no place of its own in the scene: write a <group> there and let the component fill it"

/** Finds the place that `before` or `after` names in a parent. */
export async function findAnchor(batch: Batch, parent: ElementPlace, edit: Placement): Promise<Anchor | undefined> {
  const address = edit.before ?? edit.after
  if (!address) return undefined
  const { element } = await batch.locate(address)
  return anchorIn(parent, element, !edit.before)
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
    const use = usedIn(parent, element, isAfter)
    if (use) return { ...parent, anchor: anchorIn(parent.element, use, isAfter) }
    const holder = enclosing(element)
    if (holder && isComponent(tagOf(holder))) {
      return { file: beside.file, element: holder, anchor: anchorIn(holder, element, isAfter) }
    }
  }
  return { ...parent, anchor: anchorIn(parent.element, element, isAfter) }
}

/** The component in a parent that draws an element, by itself or by another component. */
function usedIn({ file, element: parent }: Located, element: ElementPlace, isLast: boolean): ElementPlace | undefined {
  const seen = new Set<string>()
  for (let drawn = element; ; ) {
    const name = componentAround(drawn)?.name
    const use = name === undefined ? undefined : usesOf(file, name).at(isLast ? -1 : 0)
    if (!use || seen.has(name!)) return undefined
    seen.add(name!)
    drawn = use
    if (enclosing(drawn, (around) => around === parent)) return drawn
  }
}

/**
 * The child of a parent that holds an element, such as the braces around a loop or a condition. In a `<Show>` the element
 * has neighbours of its own.
 */
export function anchorIn(parent: ElementPlace, element: ElementPlace, isAfter: boolean): Anchor {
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
