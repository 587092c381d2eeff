import { freshId } from "../../edit/markup"
import { applySplices } from "../../edit/source/splice"
import { attribute, isComposition, type SourceTree } from "../../edit/source/tree"

/**
 * The text with an id for each composition element that has none: its address then outlives every edit. All else stays
 * as it was written, byte for byte. Nothing when no id is missing.
 */
export function stampSource(tree: SourceTree): string | undefined {
  const nameless = tree.elements.filter((element) => !attribute(element, "id") && isComposition(element))
  if (nameless.length === 0) return undefined
  const used = tree.ids()
  const splices = nameless.map(({ node: { openingElement } }) => {
    const end = (openingElement.attributes.at(-1) ?? openingElement.name).end!
    return { start: end, end, text: ` id="${freshId(used)}"` }
  })
  return applySplices(tree.text, splices)
}
