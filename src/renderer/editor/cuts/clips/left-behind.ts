// What goes by another clip, when that one goes.

import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { Address, Edit, RemoveEdit } from "../../../../shared/source/edits"
import { captionsOf } from "./captions-of"

/**
 * Captions that are left with nothing to follow would keep the scene from rendering: they go with their clip, and so do
 * layers that are left empty.
 */
export function leftBehind(
  edits: readonly Edit[],
  nodeAt: (address: Address) => SceneNode | undefined,
): readonly RemoveEdit[] {
  const removed = new Set(edits.flatMap((edit) => (edit.kind === "remove" ? edit.source : [])))
  if (removed.size === 0) return []
  const redirected = new Set(edits.flatMap((edit) => (edit.kind === "set" && edit.props?.follow ? edit.source : [])))
  const gone = new Set([...removed].flatMap((source) => nodeAt(source) ?? []))
  const captions = [...gone]
    .flatMap(captionsOf)
    .filter(({ source }) => source !== undefined && !removed.has(source) && !redirected.has(source))
  for (const caption of captions) gone.add(caption)
  return [
    ...captions.map(({ source }): RemoveEdit => ({ kind: "remove", source: source! })),
    ...emptied(gone, edits).map(({ source }): RemoveEdit => ({ kind: "remove", source: source!, mayStay: true })),
  ]
}

/** The layers that lose all their clips, those within others first. */
function emptied(gone: ReadonlySet<SceneNode>, edits: readonly Edit[]): SceneNode[] {
  const taking = new Set(edits.flatMap((edit) => ("parent" in edit ? edit.parent : [])))
  const isEmptied = (layer: SceneNode) => !taking.has(layer.source ?? "") && layer.nodeChildren().every(goes)
  const goes = (clip: SceneNode): boolean =>
    gone.has(clip instanceof CutPart ? clip.cut : clip) || (clip.tag === "sequence" && isEmptied(clip))
  const layers = new Set<SceneNode>()
  for (const { parent } of gone) {
    for (let at = parent; at?.tag === "sequence" && !layers.has(at); at = at.parent) layers.add(at)
  }
  return [...layers].filter((layer) => layer.source !== undefined && !gone.has(layer) && isEmptied(layer))
}
