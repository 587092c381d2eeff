// Transitions between the clips of a sequence.

import { clamp } from "../../shared/numbers"
import { EDGE, FPS, timeProp } from "../../shared/time"
import { frameRateOf, type SceneNode } from "../scene/node"
import type { Spans } from "../timing/spans"

export interface Transition {
  outgoing: SceneNode
  incoming: SceneNode
  type: unknown
  /** From 0 to 1. */
  progress: number
}

/** The transition that the children of a sequence are in at a time of their clock; the first one when several are. */
export function transitionAt(children: readonly SceneNode[], spans: Spans, time: number): Transition | undefined {
  const fps = children[0] ? frameRateOf(children[0]) : FPS
  const frameOf = (seconds = Number.NaN) => Math.round(seconds * fps)
  const now = (time + EDGE) * fps
  // A sound that starts at the cut is no clip to lead over to.
  const seen = children.filter(({ tag, props }) => !props.hidden && tag !== "audio" && tag !== "adjustmentLayer")
  for (const outgoing of seen) {
    const seconds = transitionSeconds(outgoing)
    const cut = frameOf(spans.get(outgoing)?.end)
    const half = frameOf(seconds) / 2
    if (now < cut - half || now >= cut + half || !(half > 0)) continue
    const incoming = seen.find((child) => child !== outgoing && frameOf(spans.get(child)?.start) === cut)
    if (!incoming) continue
    const { type } = outgoing.props.transition as { type?: unknown }
    return { outgoing, incoming, type, progress: clamp((time * fps - cut + half) / (2 * half), 0, 1) }
  }
  return undefined
}

/** How long before its start a clip of the sequence can be drawn, in seconds. */
export function transitionReach(sequence: SceneNode): number {
  return Math.max(0, ...sequence.nodeChildren().map(transitionSeconds)) / 2
}

/** How long the transition out of a clip lasts; 0 for a clip without one. */
function transitionSeconds(clip: SceneNode): number {
  const { transition, hidden } = clip.props
  if (hidden || typeof transition !== "object" || transition === null) return 0
  return timeProp((transition as { duration?: unknown }).duration, frameRateOf(clip)) ?? 1
}
