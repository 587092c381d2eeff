// Every clip and container has a clock of its own; these lead from the scene's to a node's and back.

import type { SceneNode } from "../../../../runtime/scene/node"
import { clocks, type Spans } from "../../../../runtime/timing/spans"

/** The time that the node's parent is at when its scene is at `time`. */
export function parentTime(spans: Spans, { parent }: SceneNode, time: number): number {
  if (!parent || isTop(parent)) return time
  const above = parentTime(spans, parent, time)
  const span = spans.get(parent)
  return span ? clocks(span, above).child : above
}

/**
 * The second of its source that a node is at, which keyframes go by. An effect has no time of its own: it is at that of
 * the clip that holds it.
 */
export function localTime(spans: Spans, node: SceneNode, time: number): number {
  for (let at: SceneNode | undefined = node; at; at = at.parent) {
    const span = spans.get(at)
    if (span) return clocks(span, parentTime(spans, at, time)).local
  }
  return 0
}

/** When, in its scene, a node is at that second of its source; nothing for a node without a place in time. */
export function sceneTimeOfLocal(spans: Spans, node: SceneNode, local: number): number | undefined {
  const span = spans.get(node)
  return span && toScene(spans, node, span.start + (local - span.sourceIn) / (span.rate || 1))
}

/** Where a node lies in its scene. */
export function sceneSpan(spans: Spans, node: SceneNode): [start: number, end: number] | undefined {
  const span = spans.get(node)
  return span && [toScene(spans, node, span.start), toScene(spans, node, span.end)]
}

/** Turns a time of the node's parent into one of the scene. */
function toScene(spans: Spans, { parent }: SceneNode, time: number): number {
  if (!parent || isTop(parent)) return time
  const span = spans.get(parent)
  return toScene(spans, parent, span ? span.origin + time / (span.rate || 1) : time)
}

const isTop = ({ tag }: SceneNode) => tag === "scene" || tag === "stage"
