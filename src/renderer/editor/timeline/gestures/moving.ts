// The elements that a drag moves, and the edits that move them.

import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { SetEdit } from "../../../../shared/source/edits"
import { writtenFrame } from "../../../../shared/time"
import type { Timeline } from "../timeline"

/** An element as it lay when the drag began. */
export interface Moving {
  node: SceneNode
  /** On the clock of its parent. A group is seen from its first element on, which may come later. */
  start: number
  seen: number
  end: number
  /** In seconds of the scene. */
  from: number
  to: number
}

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

/** The elements that many seconds of the scene later. One that `syncTo` places stays. */
export function moveEdits(moving: readonly Moving[], by: number, fps: number): SetEdit[] {
  if (by === 0) return []
  return moving.flatMap(({ node, start, seen, end, from, to }): SetEdit[] => {
    const { source, props, keyed } = node
    if (source === undefined || props.syncTo != null) return []
    const own = (by * (end - seen)) / Math.max(1e-9, to - from)
    // What is less than a frame moves nothing.
    if (writtenFrame(start + own, fps) === writtenFrame(start, fps)) return []
    const moved = {
      start: writtenFrame(start + own, fps),
      ...(props.end !== undefined && { end: writtenFrame(end + own, fps) }),
    }
    return [{ kind: "set", source, props: moved, keyed, timing: true }]
  })
}

/** The child of the scene that a node stands in, which is what lies on a lane. */
export function ownerOf(node: SceneNode): SceneNode {
  let at = node
  while (at.parent && at.parent.tag !== "scene") at = at.parent
  return at
}
