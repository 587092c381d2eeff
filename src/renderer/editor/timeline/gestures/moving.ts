// The elements that a drag moves.

import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { Moving } from "../../cuts/time/move"
import type { Timeline } from "../timeline"

/** What is selected and lies in the scene. Of a cut clip all parts go together, as they play back to back. */
export function movingElements({ project }: Timeline, pressed: SceneNode): Moving[] {
  const scene = project.scene()
  const selected = [...project.selectedRoots(), pressed].map((node) => (node instanceof CutPart ? node.cut : node))
  return [...new Set(selected)].flatMap((node): Moving[] => {
    const span = project.spans()?.get(node)
    const inScene = project.sceneSpan(node)
    if (!span || !inScene || node.tag === "scene" || project.sceneOf(node) !== scene) return []
    return [{ node, start: span.origin, seen: span.start, end: span.end, from: inScene[0], to: inScene[1] }]
  })
}

/** The child of the scene that a node stands in, which is what lies on a lane. */
export function ownerOf(node: SceneNode): SceneNode {
  let at = node
  while (at.parent && at.parent.tag !== "scene") at = at.parent
  return at
}
