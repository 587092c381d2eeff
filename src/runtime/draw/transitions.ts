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
  const seen = children.filter(isSeen)
  for (const outgoing of seen) {
    const seconds = transitionSeconds(outgoing)
    const cut = frameOf(spans.get(outgoing)?.end)
    const half = frameOf(seconds) / 2
    if (now < cut - half || now >= cut + half || !(half > 0)) continue
    const incoming = clipBehind(outgoing, seen, spans)
    if (!incoming) continue
    const { type } = outgoing.props.transition as { type?: unknown }
    return { outgoing, incoming, type, progress: clamp((time * fps - cut + half) / (2 * half), 0, 1) }
  }
  return undefined
}

/** A sound that starts at a cut is no clip to lead over to. */
const isSeen = ({ tag, props }: SceneNode) => !props.hidden && tag !== "audio" && tag !== "adjustmentLayer"

/** The one of these clips that starts on the frame on which another one ends: a transition can lead over to it. */
export function clipBehind(clip: SceneNode, clips: readonly SceneNode[], spans: Spans): SceneNode | undefined {
  const fps = frameRateOf(clip)
  const cut = Math.round((spans.get(clip)?.end ?? Number.NaN) * fps)
  return clips.find((next) => {
    const start = next !== clip && isSeen(next) ? spans.get(next)?.start : undefined
    return start !== undefined && Math.round(start * fps) === cut
  })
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
