import type { types as t } from "@babel/core"
import { round } from "../../../shared/numbers"
import type { KeepEdit } from "../../../shared/source/edits"
import { MEDIA_TAGS } from "../../../shared/source/tags"
import { newAttributes, propSplices } from "../attributes"
import type { Batch } from "../batch"
import { isOneOfSeveral, SAME_IN_ALL } from "../components/uses"
import { indented, outdented } from "../markup"
import type { SourceFile } from "../source/file"
import { indentationAt } from "../source/layout"
import { applySplices, type Splice } from "../source/splice"
import { attribute, type ElementPlace, type SourceTree, tagOf } from "../source/tree"
import { listChanges, longList, type Wanted } from "./changes"
import { keepArray, listIn } from "./list"

/**
 * Writes what a clip keeps as the smallest change. Whatever is wrong fails the file, not the edit alone: the others of
 * its batch close the gaps that this one opens.
 */
export async function keep(batch: Batch, edit: KeepEdit): Promise<void> {
  const found = await batch.locateSingle(edit.source)
  if (await isOneOfSeveral(batch, found)) throw new Error(SAME_IN_ALL)
  const { file, element } = found
  const tag = tagOf(element)!
  if (!MEDIA_TAGS.has(tag)) throw new Error(`<${tag}> has no keep: only <video> and <audio> can be cut`)
  const wanted = edit.keep.map((range, index) => want(range, edit.notes?.[index]))
  const list = keepArray(file.tree, element)
  const splices = !list
    ? newList(file, element, wanted)
    : isShared(file.tree, element)
      ? ownList(file, element, list, wanted)
      : listChanges(file, list, wanted)
  if (file.pending.holds(element, splices)) {
    file.flush()
    return keep(batch, edit)
  }
  file.pending.defer(element, splices)
}

/** Whether other clips go by the same list, which a change of this one is not meant for. */
function isShared(tree: SourceTree, element: ElementPlace): boolean {
  const list = keepArray(tree, element)
  const isSame = (other: ElementPlace) => {
    const { value } = attribute(other, "keep") ?? {}
    return value?.type === "JSXExpressionContainer" && listIn(other, value.expression) === list
  }
  return tree.elements.some((other) => other !== element && isSame(other))
}

/** Writes the list on the clip itself, with the notes that it had. */
function ownList(
  file: SourceFile,
  element: ElementPlace,
  list: t.ArrayExpression,
  wanted: readonly Wanted[],
): Splice[] {
  const { start, end } = attribute(element, "keep")!.value!
  const inside = listChanges(file, list, wanted).map((change) => {
    return { ...change, start: change.start - list.start!, end: change.end - list.start! }
  })
  const text = outdented(file.tree, list, applySplices(file.tree.source(list), inside))
  const indentation = indentationAt(file.tree.text, start!)
  return [{ start: start!, end: end!, text: `{${indented(text, indentation)}}` }]
}

/** Turns a plain clip into a cut one. */
function newList(file: SourceFile, element: ElementPlace, wanted: readonly Wanted[]): Splice[] {
  const text = longList(wanted, file, indentationAt(file.tree.text, element.node.start!))
  const trim = ["sourceIn", "sourceOut", "end"]
  const leaving = trim.map((name) => attribute(element, name))
  const removals = propSplices(file.tree, element, Object.fromEntries(trim.map((name) => [name, undefined])))
  return [...removals, newAttributes(element, [`keep={${text}}`], leaving)]
}

function want(given: unknown, note: string | null | undefined): Wanted {
  const isPair = Array.isArray(given) && given.length === 2 && given.every(Number.isFinite)
  const [sourceIn = 0, sourceOut = 0] = isPair ? given.map((seconds) => round(seconds)) : []
  if (sourceIn < 0 || sourceOut <= sourceIn) {
    const got = JSON.stringify(given)
    throw new Error(`keep needs [sourceIn, sourceOut] pairs of seconds with sourceOut after sourceIn (got ${got})`)
  }
  // A line break in the note would end its comment and turn the rest into source.
  const words = note?.replace(/[\s\p{Cc}]+/gu, " ").trim()
  return { range: [sourceIn, sourceOut], comment: words ? ` // ${words}` : "" }
}
