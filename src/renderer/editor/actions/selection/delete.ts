/*
 * Deletes what is picked on the timeline or selected. Keyframes and other elements are planned
 * separately but go out in one write. The selection moves on before that write is awaited, and
 * comes back if the write fails.
 */
import { counted } from "../../../../shared/numbers"
import type { RemoveEdit } from "../../../../shared/source/edits"
import { countedClips } from "../../elements/counted-clips"
import { clipOf } from "../../elements/params/sections"
import { planClearKeys } from "../../lanes/keyframes/key-edits"
import type { EditorProject } from "../../project/editor-project"
import { pickedOf } from "../cutting/picked"
import { closeGap } from "../cutting/ripple-delete"
import { selectedElements, unlocked } from "./selected"

/** The Delete key: a gap that is picked closes, else what is selected goes. */
export function deletePicked(project: EditorProject): Promise<void> {
  return pickedOf(project).gap() ? closeGap(project) : removeSelection(project)
}

async function removeSelection({ timeline, selection, edits }: EditorProject): Promise<void> {
  const nodes = unlocked(timeline, selectedElements(selection))
  if (nodes.length === 0) return
  const keys = nodes.filter(({ tag }) => tag === "keyframe")
  const others = nodes.filter(({ tag }) => tag !== "keyframe")
  const removed = others.map(({ source }): RemoveEdit => ({ kind: "remove", source: source! }))
  const isOnlyKeys = others.length === 0
  // The clip that keys or effects come off stays at work.
  const clip = clipOf(nodes[0]!)
  const selected = selection.sources()
  // One selected node that is its own clip is enough to clear the selection. Otherwise the clip of
  // the first node takes over.
  selection.select(nodes.every((node) => clipOf(node) !== node) ? clip?.source : null)
  const left = selection.sources()
  const what = isOnlyKeys ? counted(keys.length, "keyframe") : countedClips(nodes)
  const isDone = await edits.write([...removed, ...planClearKeys(keys)], undefined, `Delete ${what}`)
  // The old selection returns only if nobody selected something else while the write was pending,
  // so a newer choice is not overwritten.
  if (!isDone && selection.sources() === left) selection.set(selected)
}
