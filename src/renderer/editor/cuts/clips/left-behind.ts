// What goes by another clip, when that one goes.

import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { Address, Edit, RemoveEdit } from "../../../../shared/source/edits"
import { captionsOf } from "./captions-of"

/**
 * Captions that are left with nothing to follow would keep the scene from rendering: they go with their clip, and so do
 * layers and groups that are left empty.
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

const holdsClips = (node: SceneNode | undefined): node is SceneNode => node?.tag === "sequence" || node?.tag === "group"

/** The layers and groups that lose all their clips, those within others first. */
function emptied(gone: ReadonlySet<SceneNode>, edits: readonly Edit[]): SceneNode[] {
  const taking = new Set(edits.flatMap((edit) => ("parent" in edit ? edit.parent : [])))
  const isEmptied = (holder: SceneNode) => !taking.has(holder.source ?? "") && holder.nodeChildren().every(goes)
  const goes = (clip: SceneNode): boolean =>
    gone.has(clip instanceof CutPart ? clip.cut : clip) || (holdsClips(clip) && isEmptied(clip))
  const holders = new Set<SceneNode>()
  for (const { parent } of gone) {
    for (let at = parent; holdsClips(at) && !holders.has(at); at = at.parent) holders.add(at)
  }
  return [...holders].filter((holder) => holder.source !== undefined && !gone.has(holder) && isEmptied(holder))
}
