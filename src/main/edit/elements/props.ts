import { Failure } from "../../../shared/failure"
import type { Props, SetEdit } from "../../../shared/source/edits"
import { propSplices } from "../attributes"
import { type Batch, refuse } from "../batch"
import { elementContent } from "../literal"
import { onLines, outdented } from "../markup"
import { plainValue } from "../plain-value"
import type { SourceFile } from "../source/file"
import { indentationAt } from "../source/layout"
import type { Splice } from "../source/splice"
import { attribute, type ElementPlace, isComment, type SourceTree, tagOf } from "../source/tree"
import { spreadOver } from "./spreads"

/** The timeline can't retime what an expression computes. Its moves belong together, so the whole batch fails. */
export class ComputedTiming extends Failure {
  constructor(prop: string, tag: string | undefined, source: string) {
    const fault = `\`${prop}\` on this <${tag}> comes from ${source}, so the timeline cannot retime it.`
    super("invalid-input", `${fault} Change the expression in the source.`)
  }
}

/** Changes the props and the text of one element. */
export async function set(batch: Batch, edit: SetEdit): Promise<void> {
  const { file, element } = await batch.locateSingle(edit.source)
  const { id: _, ...props } = edit.props ?? {}
  const splices = propSplices(file.tree, element, props, edit.literal)
  if (file.pending.holds(element, splices)) {
    file.flush()
    return set(batch, edit)
  }
  if (edit.timing) assertLiteral(file.tree, element, props)
  for (const prop of Object.keys(props)) {
    const spread = spreadOver(file.tree, element, prop)
    if (spread) refuse(`\`${prop}\` is given again by ${file.tree.source(spread)} behind it: change it there`)
  }
  if (typeof edit.text !== "string") return file.pending.defer(element, splices)
  const isText = tagOf(element) === "text"
  file.change(isText ? [...splices, textSplice(file, element, edit.text)] : splices)
  if (!isText) refuse("text")
}

/** Replaces the text of a `<text>`. The elements in it stay, and so do comments. */
function textSplice(file: SourceFile, { node }: ElementPlace, text: string): Splice {
  const { tree, lineBreak } = file
  const { openingElement: opening, closingElement: closing } = node
  const content = elementContent(text)
  if (!closing) return { ...tree.selfClosing(node), text: `>${content}</text>` }
  const indentation = indentationAt(tree.text, node.start!)
  const kept = node.children.filter((child) => isComment(child) || tree.compositionIn(child).length > 0)
  const markups = kept.map((child) => outdented(tree, child))
  const lines = onLines(markups, lineBreak, indentation + file.indentUnit)
  const rest = kept.length > 0 ? lines + lineBreak + indentation : ""
  return { start: opening.end!, end: closing.start!, text: content + rest }
}

/** Throws when an expression or a spread decides one of the props. */
function assertLiteral(tree: SourceTree, element: ElementPlace, props: Props): void {
  const hasSpread = element.node.openingElement.attributes.some(({ type }) => type === "JSXSpreadAttribute")
  for (const prop of Object.keys(props)) {
    const present = attribute(element, prop)
    const value = present?.value
    if (value?.type === "JSXExpressionContainer" && plainValue(value.expression) === undefined) {
      throw new ComputedTiming(prop, tagOf(element), tree.source(value).slice(1, -1).trim())
    }
    if (present ? spreadOver(tree, element, prop) : hasSpread)
      throw new ComputedTiming(prop, tagOf(element), "a spread")
  }
}
