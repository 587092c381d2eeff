// A group turns and grows about the middle of all that it holds, so it would shift, with everything in it, whenever
// something in it is dragged further out. What nobody drags has to stay where it is.

import type { Matrix } from "../../../../runtime/draw/box"
import { inverse, type Point, times } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import type { Edit } from "../../../../shared/source/edits"
import { shownPlace } from "../../actions/selection/shown-place"
import type { Gesture } from "../../project/edits/gesture"
import { standing } from "../../project/edits/prop-edits"
import type { ProgramMonitor } from "../canvas/program-monitor"
import { changeEdits } from "./changes"

interface Holder {
  group: SceneNode
  /** What stands in it, on the way to what is dragged. */
  child: SceneNode
  /** Where its inside lies in what holds it, and the place that is written for that. */
  inside: Matrix
  place: Point
}

export class Holders {
  /** From the inside out. */
  readonly #holders: readonly Holder[]

  constructor(
    private readonly monitor: ProgramMonitor,
    nodes: readonly SceneNode[],
  ) {
    const holders = new Map<SceneNode, Holder>()
    for (const node of nodes) {
      let child = node
      for (let group = node.parent; group && group.tag !== "scene"; group = group.parent) {
        const inside = group.tag === "group" && !holders.has(group) && this.#insideOf(group, child)
        if (inside && isShifting(group, inside)) {
          holders.set(group, { group, child, inside, place: shownPlace(monitor.project, group) })
        }
        if (group.tag !== "sequence") child = group
      }
    }
    this.#holders = [...holders.values()].sort((a, b) => depthOf(b.group) - depthOf(a.group))
  }

  /** Shows the edits of a drag, together with those that leave the groups in their place. */
  show(gesture: Gesture, edits: readonly Edit[]): void {
    let all = edits
    gesture.change(all)
    for (const { group, child, inside, place } of this.#holders) {
      const now = this.#insideOf(group, child) ?? inside
      const back = { x: round(place.x + inside[4] - now[4], 1), y: round(place.y + inside[5] - now[5], 1) }
      const kept = changeEdits(this.monitor.project.edits, group, place, back)
      if (kept.length === 0) continue
      all = [...all, ...kept]
      gesture.change(all)
    }
  }

  #insideOf(group: SceneNode, child: SceneNode): Matrix | undefined {
    // A build that comes while the pointer is held puts other nodes in their place.
    const groundOf = (node: SceneNode) => this.monitor.groundOf(standing(this.monitor.project.picture, node) ?? node)
    const [outer, inner] = [groundOf(group), groundOf(child)]
    const back = outer && inverse(outer)
    return back && inner && times(back, inner)
  }
}

/** One that stands straight in its own size stays put. One whose place is animated has no one place to write. */
function isShifting(group: SceneNode, [a, b, c, d]: Matrix): boolean {
  const isPlain = Math.abs(a - 1) + Math.abs(b) + Math.abs(c) + Math.abs(d - 1) < 1e-6
  return (
    !isPlain &&
    !group.childrenOf("keyframeTrack").some(({ props: { property } }) => property === "x" || property === "y")
  )
}

function depthOf({ parent }: SceneNode): number {
  let depth = 0
  for (let at = parent; at; at = at.parent) depth++
  return depth
}
