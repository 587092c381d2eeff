import type { types as t } from "@babel/core"
import { Failure } from "../../../shared/failure"
import type { Address, Props, SetEdit } from "../../../shared/source/edits"
import { propSplices } from "../attributes"
import { type Batch, refuse } from "../batch"
import { elementContent } from "../literal"
import { onLines, outdented } from "../markup"
import { isLiteral, plainValue } from "../plain-value"
import type { SourceFile } from "../source/file"
import { indentationAt, isBlank } from "../source/layout"
import { withoutTypes } from "../source/names"
import type { Splice } from "../source/splice"
import { attribute, type ElementPlace, isComment, type SourceTree, tagOf } from "../source/tree"
import { drawnElsewhere, isComponent, passedOn } from "./components"
import { mayBeSpread, spreadOver } from "./spreads"

/** The timeline can't retime what an expression computes. Its moves belong together, so the whole batch fails. */
export class ComputedTiming extends Failure {
  constructor(prop: string, tag: string | undefined, source: string) {
    const fault = `\`${prop}\` on this <${tag}> comes from ${source}, so the timeline cannot retime it.`
    super("invalid-input", `${fault} Change the expression in the source.`)
  }
}

/** Changes the props and the text of one element. What its component was given and passes on changes where it is given. */
export async function set(batch: Batch, edit: SetEdit): Promise<void> {
  const { file, element } = await batch.locateSingle(edit.source)
  const { id: _, ...props } = edit.props ?? {}
  const isText = tagOf(element) === "text"
  const passedText = isText && typeof edit.text === "string" ? onlyValue(element.node) : undefined
  const source = passedText && passedOn(file, element, passedText)
  const targets = whereWritten(file, element, props)
  if (source && source.prop !== "children") add(targets, source.use, { [source.prop]: edit.text })
  const changes = [...targets].map(([target, props]) => {
    return { target, props, splices: propSplices(file.tree, target, props, edit.literal) }
  })
  if (changes.some(({ target, splices }) => file.pending.holds(target, splices))) {
    file.flush()
    return set(batch, edit)
  }
  for (const { target, props } of changes) {
    if (edit.timing) assertLiteral(file.tree, target, props)
    for (const prop of Object.keys(props)) {
      const spread = spreadOver(file.tree, target, prop)
      if (spread) refuse(`\`${prop}\` is given again by ${file.tree.source(spread)} behind it: change it there`)
    }
  }
  for (const { target, props } of changes) noteComputed(batch, edit.source, file.tree, target, Object.keys(props))
  if (typeof edit.text !== "string" || (source && source.prop !== "children")) {
    for (const { target, splices } of changes) file.pending.defer(target, splices)
    return
  }
  const splices = changes.flatMap((change) => change.splices)
  file.change(isText ? [...splices, await textSplice(batch, file, source?.use ?? element, edit)] : splices)
  if (!isText) refuse("text")
}

/** The elements in whose tags the props are written: the element itself, or the one that uses its component. */
function whereWritten(file: SourceFile, element: ElementPlace, props: Props): Map<ElementPlace, Props> {
  const targets = new Map<ElementPlace, Props>([[element, {}]])
  for (const [prop, value] of Object.entries(props)) {
    const computed = computedValue(element, prop)
    const source = computed && passedOn(file, element, computed)
    add(targets, source?.use ?? element, { [source?.prop ?? prop]: value })
  }
  return targets
}

function add(targets: Map<ElementPlace, Props>, target: ElementPlace, props: Props): void {
  targets.set(target, { ...targets.get(target), ...props })
}

/** What an attribute takes its value from, unless that is written out. */
function computedValue(element: ElementPlace, prop: string): t.Node | undefined {
  const value = attribute(element, prop)?.value
  const written = value?.type === "JSXExpressionContainer" ? withoutTypes(value.expression) : undefined
  return written && !isLiteral(written) ? written : undefined
}

/** Whoever set the prop hears that it no longer follows what it came from. */
function noteComputed(
  batch: Batch,
  source: Address,
  tree: SourceTree,
  element: ElementPlace,
  props: readonly string[],
): void {
  for (const prop of props) {
    const from = computedValue(element, prop)
    if (from) batch.replaced.push({ source, prop, from: tree.source(from) })
  }
}

/** The one value that a text consists of. */
function onlyValue({ children }: t.JSXElement): t.Node | undefined {
  const [only, ...others] = children.filter((child) => child.type !== "JSXText" || child.value.trim() !== "")
  return others.length === 0 && only?.type === "JSXExpressionContainer" && !isComment(only)
    ? only.expression
    : undefined
}

/** Replaces what an element says. The elements in it stay, also those that a component draws, and so do comments. */
async function textSplice(batch: Batch, file: SourceFile, place: ElementPlace, edit: SetEdit): Promise<Splice> {
  const { tree, lineBreak } = file
  const { openingElement: opening, closingElement: closing, children } = place.node
  const content = elementContent(edit.text!)
  if (!closing) return { ...tree.selfClosing(place.node), text: `>${content}</${tree.source(opening.name)}>` }
  const kept: t.Node[] = []
  for (const child of children) {
    const isElement =
      isComment(child) || tree.compositionIn(child).length > 0 || (await drawsElements(batch, file, place, child))
    if (isElement) kept.push(child)
    else if (child.type === "JSXElement" || (child.type === "JSXExpressionContainer" && !isLiteral(child.expression))) {
      batch.replaced.push({ source: edit.source, prop: "text", from: tree.source(child).replace(/^\{|\}$/g, "") })
    }
  }
  const written = writtenWords(tree, children, kept)
  if (written) return { ...written, text: content }
  const indentation = indentationAt(tree.text, place.node.start!)
  const markups = kept.map((child) => outdented(tree, child))
  const lines = onLines(markups, lineBreak, indentation + file.indentUnit)
  const rest = kept.length > 0 ? lines + lineBreak + indentation : ""
  return { start: opening.end!, end: closing.start!, text: content + rest }
}

/** Where the words stand if they are in one piece: the lines around them then stay as they are. */
function writtenWords(tree: SourceTree, children: readonly t.Node[], kept: readonly t.Node[]) {
  const isBlankText = (child: t.Node) => child.type === "JSXText" && isBlank(tree.source(child))
  const [words, ...others] = children.filter((child) => !kept.includes(child) && !isBlankText(child))
  if (words?.type !== "JSXText" || others.length > 0) return undefined
  const text = tree.source(words)
  // Spaces count, but line breaks with what is around them don't.
  const lead = /^\s*\n\s*/.exec(text)?.[0].length ?? 0
  const tail = /\s*\n\s*$/.exec(text)?.[0].length ?? 0
  return { start: words.start! + lead, end: words.end! - tail }
}

/** Whether a component in a text draws more than words. One that the project doesn't write itself may. */
async function drawsElements(batch: Batch, file: SourceFile, text: ElementPlace, child: t.Node): Promise<boolean> {
  if (child.type !== "JSXElement" || !isComponent(tagOf({ node: child }))) return false
  return (await drawnElsewhere(batch, file, text, child))?.length !== 0
}

/** Throws when an expression or a spread decides one of the props. */
function assertLiteral(tree: SourceTree, element: ElementPlace, props: Props): void {
  for (const prop of Object.keys(props)) {
    const present = attribute(element, prop)
    const value = present?.value
    if (value?.type === "JSXExpressionContainer" && plainValue(value.expression) === undefined) {
      throw new ComputedTiming(prop, tagOf(element), tree.source(value).slice(1, -1).trim())
    }
    if (present ? spreadOver(tree, element, prop) : mayBeSpread(tree, element, prop))
      throw new ComputedTiming(prop, tagOf(element), "a spread")
  }
}
