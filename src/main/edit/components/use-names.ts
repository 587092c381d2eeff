// Names of elements that have no address of their own, by what stands around them: that changes less than their position
// in the file.

import type { types as t } from "@babel/core"
import { type ElementPlace, enclosing, literalId, loopOf, type SourceTree, tagOf } from "../source/tree"
import { componentAround, isComponent } from "./definitions"

/** Gives each element a name such as "text 2 in intro", where `idOf` knows what people called the elements around it. */
export function placeNames(idOf: (element: ElementPlace) => string | undefined): (element: ElementPlace) => string {
  const taken = new Map<string, number>()
  return (element) => {
    const outer = enclosing(element, (around) => idOf(around) !== undefined)
    const holder = (outer && idOf(outer)) ?? componentAround(element)?.name ?? "the file"
    const tag = tagOf(element)!
    const count = (taken.get(`${tag} in ${holder}`) ?? 0) + 1
    taken.set(`${tag} in ${holder}`, count)
    return `${tag}${count > 1 ? ` ${count}` : ""} in ${holder}`
  }
}

const known = new WeakMap<SourceTree, ReadonlyMap<t.Node, string>>()

/** The elements of a file that use components, with their names. What a loop writes once for many begins with "~". */
export function useNames(tree: SourceTree): ReadonlyMap<t.Node, string> {
  const names = known.get(tree) ?? namesIn(tree)
  known.set(tree, names)
  return names
}

function namesIn(tree: SourceTree): ReadonlyMap<t.Node, string> {
  const placeOf = placeNames(literalId)
  const names = new Map<t.Node, string>()
  for (const element of tree.elements) {
    if (!isComponent(tagOf(element))) continue
    const place = placeOf(element)
    const id = literalId(element)
    const name = id !== undefined && tree.withId(id).length === 1 ? id : place
    names.set(element.node, loopOf(element) ? `~${name}` : name)
  }
  return names
}
