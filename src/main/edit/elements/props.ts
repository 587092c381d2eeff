import type { types as t } from "@babel/core"
import { Failure } from "../../../shared/failure"
import type { Address, Props, SetEdit } from "../../../shared/source/edits"
import { propSplices } from "../attributes"
import { type Batch, type Located, refuse } from "../batch"
import { drawnElsewhere, givenProp, isComponent } from "../components/definitions"
import { componentOf, drawingOf, isOneOfSeveral, refuseForOne } from "../components/uses"
import { elementContent } from "../literal"
import { onLines, outdented } from "../markup"
import { isLiteral, plainValue } from "../plain-value"
import type { SourceFile } from "../source/file"
import { indentationAt, isBlank } from "../source/layout"
import { withoutTypes } from "../source/names"
import type { Splice } from "../source/splice"
import { attribute, type ElementPlace, isComment, literalId, loopOf, type SourceTree, tagOf } from "../source/tree"
import { mayBeSpread, passesAll, spreadOver } from "./spreads"

/** The timeline can't retime what an expression computes. Its moves belong together, so the whole batch fails. */
export class ComputedTiming extends Failure {
  constructor(prop: string, tag: string | undefined, source: string) {
    const fault = `\`${prop}\` on this <${tag}> comes from ${source}, so the timeline cannot retime it.`
    super("invalid-input", `${fault} Change the expression in the source.`)
  }
}

/** Changes the props and the text of one element. What its component was given and passes on changes where it is given. */
export async function set(batch: Batch, edit: SetEdit): Promise<void> {
  const found = await batch.locateSingle(edit.source)
  const { id: _, ...props } = edit.props ?? {}
  const isText = tagOf(found.element) === "text"
  const hasText = typeof edit.text === "string"
  const targets = new Targets(found)
  const beside: Props = {}
  for (const [prop, value] of Object.entries(props)) {
    const written = await whereWritten(batch, found, prop)
    if (written) targets.add(written.at, { [written.name]: value })
    else beside[prop] = value
  }
  const given = isText && hasText ? await whereSaid(batch, found) : undefined
  if (given && given.name !== "children") targets.add(given.at, { [given.name]: edit.text })
  else if (isText && hasText && !given && (await isOneOfSeveral(batch, found))) {
    await refuseForOne(batch, found, SAME_WORDS)
  }

  const changes = targets.all().map(({ at, props }) => {
    return { at, props, splices: propSplices(at.file.tree, at.element, props, edit.literal) }
  })
  if (changes.some(({ at, splices }) => at.file.pending.holds(at.element, splices))) {
    for (const { at } of changes) at.file.flush()
    return set(batch, edit)
  }
  for (const { at, props } of changes) {
    if (edit.timing) assertLiteral(at.file.tree, at.element, props)
    for (const prop of Object.keys(props)) {
      const spread = spreadOver(at.file.tree, at.element, prop)
      if (spread) refuse(`\`${prop}\` is given again by ${at.file.tree.source(spread)} behind it: change it there`)
    }
  }
  if (Object.keys(beside).length > 0) {
    const source = batch.ids.get(edit.source) ?? edit.source
    batch.beside.push({ kind: "set", source, props: beside, keyed: true })
  }
  for (const { at, props, splices } of changes) {
    noteComputed(batch, edit.source, at.file.tree, at.element, Object.keys(props))
    batch.writer.link(found.file, at.file)
    batch.reached.add(at.file.path)
    at.file.pending.defer(at.element, splices)
  }
  if (!hasText || (given && given.name !== "children")) return
  const words = given?.at ?? found
  const splice = isText ? [await textSplice(batch, words, edit)] : []
  const waiting = words.file.pending.splices()
  words.file.change([...waiting, ...splice])
  if (!isText) refuse("text")
}

/** The elements in whose tags something is written, and what. */
class Targets {
  readonly #props = new Map<ElementPlace, { at: Located; props: Props }>()

  constructor(own: Located) {
    this.add(own, {})
  }

  add(at: Located, props: Props): void {
    this.#props.set(at.element, { at, props: { ...this.#props.get(at.element)?.props, ...props } })
  }

  all = () => [...this.#props.values()]
}

interface Written {
  at: Located
  name: string
}

const ALL_ALIKE =
  "its component draws it in several places, and this would change all of them. To change one alone, write id={props.id} on it in the component, and give each use of that an id"

const SAME_WORDS =
  "its component draws it in several places, and the words are the same in all of them. Write {props.text} in the component, and text in each use of that"

/**
 * The element in whose tag a prop is written: the element itself, or the one that uses its component. Nothing for what the
 * component says itself of one of several that it draws: that is kept beside the source.
 */
async function whereWritten(batch: Batch, found: Located, prop: string): Promise<Written | undefined> {
  const given = await whereGiven(batch, found, computedValue(found.element, prop), prop)
  if (given || !(await isOneOfSeveral(batch, found))) return given ?? { at: found, name: prop }
  return literalId(found.element) === undefined ? refuseForOne(batch, found, ALL_ALIKE) : undefined
}

/** The prop of its component from which an element gets one of its own as it is. */
function givenName(component: t.Function, element: ElementPlace, prop: string): string | undefined {
  if (!attribute(element, prop) && passesAll(component, element)) return prop
  return givenProp(component, withoutTypes(computedValue(element, prop)))
}

/** Where a component is given what it passes on as it is; with a prop, also among all that it passes on together. */
async function whereGiven(
  batch: Batch,
  found: Located,
  value: t.Node | undefined,
  prop?: string,
): Promise<Written | undefined> {
  const component = componentOf(found.element)?.node
  if (!component) return undefined
  const name =
    prop === undefined ? givenProp(component, withoutTypes(value)) : givenName(component, found.element, prop)
  const use = name && (await drawingOf(batch, found))?.use
  if (!use || loopOf(use.element)) return undefined
  return (await whereGiven(batch, use, computedValue(use.element, name), name)) ?? { at: use, name }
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

/** Where the words of a text are written, if it has them from its component. */
function whereSaid(batch: Batch, found: Located): Promise<Written | undefined> {
  const isWordless = found.element.node.children.every(
    (child) => isComment(child) || child.type === "JSXElement" || (child.type === "JSXText" && isBlank(child.value)),
  )
  return isWordless ? whereGiven(batch, found, undefined, "children") : whereGiven(batch, found, onlyValue(found))
}

/** The one value that all words of a text come from. */
function onlyValue({ file, element }: Located): t.Node | undefined {
  const [only, ...others] = element.node.children.filter((child) => {
    if (child.type === "JSXText") return child.value.trim() !== ""
    return !isComment(child) && (child.type !== "JSXElement" || file.tree.compositionIn(child).length === 0)
  })
  return others.length === 0 && only?.type === "JSXExpressionContainer" ? only.expression : undefined
}

/** Replaces what an element says. The elements in it stay, also those that a component draws, and so do comments. */
async function textSplice(batch: Batch, { file, element: place }: Located, edit: SetEdit): Promise<Splice> {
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
