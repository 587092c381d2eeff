/*
 * Reorders the selected layers within their own parents, where a later sibling paints over an
 * earlier one. The action narrows the selection to movable layers, `planArrange` turns them into
 * move edits without touching the tree, and one write applies them all.
 */
import type { SceneNode } from "../../../../runtime/scene/node"
import type { MoveEdit } from "../../../../shared/source/edits"
import { NOTE_TAGS, PAINT_TAGS, STYLE_TAGS } from "../../../../shared/source/tags"
import type { EditorProject } from "../../project/editor-project"
import { selectedLayers, unlocked } from "./selected"

export async function arrange({ selection, timeline, edits }: EditorProject, toFront: boolean): Promise<void> {
  // The edits name the parent by its source, so the `!` assertions in `planArrange` rely on this
  // filter.
  const placed = selectedLayers(selection).filter(({ parent }) => parent?.source !== undefined)
  const moves = planArrange(unlocked(timeline, placed), toFront)
  await edits.write(moves, undefined, toFront ? "Bring to front" : "Send to back")
}

/** Has the elements paint over everything beside them, or under it, in the order given. */
export function planArrange(nodes: readonly SceneNode[], toFront: boolean): MoveEdit[] {
  if (toFront) return nodes.map(({ source, parent }) => ({ kind: "move", source: source!, parent: parent!.source! }))
  return nodes.flatMap((node): MoveEdit[] => {
    const siblings = node.parent!.children.filter(({ isText, source }) => !isText && source !== undefined)
    // With children a, b, c and b, c picked, both land before a, giving b, c, a. Picked layers are
    // no anchor while an unpicked one is left.
    const lowest = siblings.find((each) => isLayer(each) && !nodes.includes(each)) ?? siblings[0]!
    if (lowest === node) return []
    return [{ kind: "move", source: node.source!, parent: node.parent!.source!, before: lowest.source }]
  })
}

const isLayer = ({ tag }: SceneNode) => !STYLE_TAGS.has(tag) && !PAINT_TAGS.has(tag) && !NOTE_TAGS.has(tag)
