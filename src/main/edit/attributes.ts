import type { types as t } from "@babel/core"
import type { Props } from "../../shared/source/edits"
import { attributeText, attributeValue } from "./literal"
import { nextLine } from "./source/layout"
import { insertion, type Splice } from "./source/splice"
import { attribute, type ElementPlace, type SourceTree } from "./source/tree"

/**
 * The smallest changes that give an element these props: an attribute that stays keeps its place and its text. A false
 * takes its prop away unless it is listed as `literal`.
 */
export function propSplices(
  tree: SourceTree,
  element: ElementPlace,
  props: Props,
  literal: readonly string[] = [],
): Splice[] {
  const splices: Splice[] = []
  const added: string[] = []
  const leaving: t.JSXAttribute[] = []
  for (const [prop, value] of Object.entries(props)) {
    const present = attribute(element, prop)
    if (isRemoval(value) && !(value === false && literal.includes(prop))) {
      if (present) leaving.push(present)
    } else if (!present) {
      added.push(attributeText(prop, value))
    } else {
      const text = attributeValue(prop, value)
      const afterName = present.name.end!
      if (text === undefined) splices.push({ start: afterName, end: present.end!, text: gapNeeded(tree, present) })
      else if (present.value) splices.push({ start: present.value.start!, end: present.value.end!, text })
      else splices.push(insertion(afterName, `=${text}`))
    }
  }
  splices.push(...leaving.map((present) => removal(tree, present)))
  if (added.length > 0) splices.push(newAttributes(element, added, leaving))
  return splices
}

/** Adds attributes behind those that stay. */
export function newAttributes(
  { node }: ElementPlace,
  texts: readonly string[],
  leaving: readonly (t.Node | undefined)[] = [],
): Splice {
  const { name, attributes } = node.openingElement
  const last = attributes.findLast((present) => !leaving.includes(present)) ?? name
  return insertion(last.end!, texts.map((text) => ` ${text}`).join(""))
}

/** Whether a value says that the prop is not to be there. */
export function isRemoval(value: unknown): boolean {
  return value === undefined || value === null || value === false
}

/** The next attribute may follow without a blank only where the one before ends with its value. */
function gapNeeded(tree: SourceTree, { value, end }: t.JSXAttribute): string {
  return value && /[^\s/>]/.test(tree.text[end!]!) ? " " : ""
}

/** Takes an attribute out, with its line when nothing else stands there. A comment beside it keeps the line. */
function removal(tree: SourceTree, { start, end }: t.JSXAttribute): Splice {
  const from = tree.gapBefore(start!, end!)
  const behind = tree.text.slice(end!, nextLine(tree.text, end!))
  const isCommented = tree.text.slice(from, start!).includes("\n") && /^[ \t]*\/[/*]/.test(behind)
  // Without a blank behind it, the next attribute needs the one before.
  const isGlued = /^[^\s/>]/.test(behind)
  if (from < start! && !isCommented && !isGlued) return { start: from, end: end!, text: "" }
  return { start: start!, end: end! + /^[ \t]*/.exec(behind)![0].length, text: "" }
}
