// What of the selection an action works on.

import type { SceneNode } from "../../../../runtime/scene/node"
import { partAddress } from "../../../../shared/source/address"
import type { Ctx, Timed } from "../../cuts/clips/timed"
import { LOCK_HINT } from "../../cuts/plan/plan"
import { clipOf } from "../../elements/params/sections"
import { splitLocked } from "../../lanes/state/guards"
import type { Selection } from "../../project/selection/selection"
import type { TimelineLink } from "../../project/view/timeline-link"
import { notify } from "../../ui/toast"

/** The selected elements that stand in the source, each once, without those that lie in another one. */
export function selectedElements(selection: Selection): SceneNode[] {
  const elements = new Map<string, SceneNode>()
  for (const node of selection.roots()) if (node.source && !elements.has(node.source)) elements.set(node.source, node)
  return [...elements.values()]
}

/** Those of them that can be hidden, and painted over others: no scene, and no keyframe. */
export const selectedLayers = (selection: Selection): SceneNode[] =>
  selectedElements(selection).filter(({ tag }) => tag !== "scene" && tag !== "keyframe")

/** Those of them that are seen or heard by themselves: no scene, and no effect, animation or paint of a clip. */
export const selectedWholes = (selection: Selection): SceneNode[] =>
  selectedLayers(selection).filter((node) => clipOf(node) === node)

/** Leaves out what the lock of a lane holds, and says so. */
export function unlocked(timeline: TimelineLink, nodes: readonly SceneNode[]): SceneNode[] {
  const { free, held } = splitLocked(nodes, timeline.isLocked)
  if (held > 0) notify(LOCK_HINT, "error")
  return free
}

/** The selected clips of the timeline. A selected sequence stands for all of its clips, and a cut clip for its parts. */
export function selectedClips(selection: Selection, { clips }: Ctx): Timed[] {
  return clips.filter(({ source, parent, joins }) => {
    const whole = joins && source ? partAddress(source)?.clip : undefined
    return (
      selection.isSelected(source) ||
      (parent?.source && selection.isSelected(parent.source)) ||
      (whole && selection.isSelected(whole))
    )
  })
}
