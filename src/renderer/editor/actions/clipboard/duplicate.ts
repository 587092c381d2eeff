import type { SceneNode } from "../../../../runtime/scene/node"
import { landed } from "../../../../shared/source/address"
import type { Props } from "../../../../shared/source/edits"
import { timesInLayer } from "../../cuts/paste/layers"
import { countedClips } from "../../elements/counted-clips"
import type { EditorProject } from "../../project/editor-project"
import { selectedElements } from "../selection/selected"
import { sourceTexts } from "../source-text"
import { type Copied, clipboardItem, planDuplicate } from "./copies"
import { layerClock } from "./layer-clock"

/** Copies the selected elements, each right after itself, and selects the copies. */
export async function duplicate(project: EditorProject, time = project.playhead.time()): Promise<void> {
  // A track never holds two keyframes at one time.
  const placed = selectedElements(project.selection).filter(({ tag, parent }) => tag !== "keyframe" && parent?.source)
  const copied = await sourceTexts(project, placed)
  const label = `Duplicate ${countedClips(copied.map(({ node }) => node))}`
  const result = await project.edits.write(planDuplicate(copied, inLayers(project, copied, time)), undefined, label)
  if (!result) return
  project.selection.set(landed(result))
  void project.timeline.view()?.showSelected()
}

/** On its layer's one lane a copy would hide its original, so it comes to the playhead. */
function inLayers(project: EditorProject, copied: readonly Copied[], time: number): (node: SceneNode) => Props {
  const times = new Map<SceneNode, Props>()
  for (const layer of new Set(copied.map(({ node }) => node.parent!))) {
    const clock = layerClock(project.picture, layer)
    if (!clock) continue
    const clips = copied.filter(({ node }) => node.parent === layer)
    const items = clips.map((each) => clipboardItem(project.picture, each))
    const { timesOf } = timesInLayer(items, clock, time)
    for (const [i, { node }] of clips.entries()) times.set(node, timesOf(items[i]!))
  }
  return (node) => times.get(node) ?? {}
}
