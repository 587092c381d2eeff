import type { SceneNode } from "../../../../runtime/scene/node"
import type { SetEdit } from "../../../../shared/source/edits"
import { writtenFrame } from "../../../../shared/time"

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

/** The elements that many seconds of the scene later. One that `syncTo` places goes by that alone. */
export function planMove(moving: readonly Moving[], by: number, fps: number): SetEdit[] {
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
