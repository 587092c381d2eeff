// An adjustment layer moves, turns and scales the clip before it, while it plays.

import { computed } from "../animation/computed"
import { CutPart, type SceneNode } from "../scene/node"
import { tagged } from "../scene/world"
import type { Spans } from "../timing/spans"
import { type Box, boxOf } from "./box"
import { clockOf } from "./clock"

/** A layer, and the sequences that it lies in below the list of its target, outermost first. */
export interface Adjustment {
  layer: SceneNode
  sequences: readonly SceneNode[]
}

/** The layers of each adjusted node, in the order of the source. */
export type AdjustmentMap = ReadonlyMap<SceneNode, readonly Adjustment[]>

export function adjustmentsOf(scene: SceneNode): AdjustmentMap {
  const adjustments = new Map<SceneNode, Adjustment[]>()
  for (const layer of tagged(scene, "adjustmentLayer")) {
    if (layer.props.hidden) continue
    const sequences: SceneNode[] = []
    let standing = layer
    while (standing.parent?.tag === "sequence") {
      standing = standing.parent
      sequences.unshift(standing)
    }
    for (const target of targetsOf(standing)) {
      const known = adjustments.get(target)
      if (known) known.push({ layer, sequences })
      else adjustments.set(target, [{ layer, sequences }])
    }
  }
  return adjustments
}

/** The layer's box, which the clip is moved with, at a time of the clip's parent; nothing while the layer doesn't play. */
export function adjustingBox({ layer, sequences }: Adjustment, spans: Spans, time: number): Box | undefined {
  let now = time
  for (const sequence of sequences) {
    const clock = clockOf(spans, sequence, now)
    if (!clock) return undefined
    now = clock.child
  }
  const clock = clockOf(spans, layer, now)
  return clock && boxOf(layer, computed(layer, clock.local, clock).props)
}

/** The clip directly before, as all of its parts when it is cut. Layers between the two adjust the same clip. */
function targetsOf(standing: SceneNode): readonly SceneNode[] {
  const list = standing.parent?.nodeChildren() ?? []
  const target = list.slice(0, Math.max(0, list.indexOf(standing))).findLast((child) => !adjustsOnly(child))
  if (!target) return []
  return target instanceof CutPart
    ? list.filter((child) => child instanceof CutPart && child.cut === target.cut)
    : [target]
}

function adjustsOnly(node: SceneNode): boolean {
  if (node.tag !== "sequence") return node.tag === "adjustmentLayer"
  const children = node.nodeChildren()
  return children.length > 0 && children.every(adjustsOnly)
}
