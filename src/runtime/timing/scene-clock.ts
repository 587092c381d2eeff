// Every clip and container has a clock of its own; these lead from the scene's to a node's and back.

import type { SceneNode } from "../scene/node"
import { clocks, type Span, type Spans } from "./spans"

/** A time of this clock is `offset + time * scale` seconds of the scene. */
export interface SceneClock {
  offset: number
  scale: number
}

export const SCENE_CLOCK: SceneClock = { offset: 0, scale: 1 }

export const sceneTime = ({ offset, scale }: SceneClock, time: number) => offset + time * scale

/** The containers between a node and its scene, the outermost first. */
export function holdersOf(node: SceneNode): SceneNode[] {
  const holders: SceneNode[] = []
  for (let at = node.parent; at && at.tag !== "scene" && at.tag !== "stage"; at = at.parent) holders.push(at)
  return holders.reverse()
}

/** The clock that a node's span is on. A container without a place in time counts as its own parent does. */
export function clockAround(spans: Spans, node: SceneNode): SceneClock {
  return holdersOf(node).reduce((clock, holder) => {
    const span = spans.get(holder)
    return span ? clockInside(clock, span) : clock
  }, SCENE_CLOCK)
}

/** The clock of a container's children, given the one that the container's own span is on. */
export function clockInside(clock: SceneClock, { origin, rate }: Pick<Span, "origin" | "rate">): SceneClock {
  return { offset: sceneTime(clock, origin), scale: clock.scale / (rate || 1) }
}

/** The time that the node's parent is at when its scene is at `time`. */
export function parentTime(spans: Spans, node: SceneNode, time: number): number {
  const { offset, scale } = clockAround(spans, node)
  return (time - offset) / scale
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
  return span && sceneTime(clockAround(spans, node), span.start + (local - span.sourceIn) / (span.rate || 1))
}

/** Where a node lies in its scene. */
export function sceneSpan(spans: Spans, node: SceneNode): [start: number, end: number] | undefined {
  const span = spans.get(node)
  if (!span) return undefined
  const clock = clockAround(spans, node)
  return [sceneTime(clock, span.start), sceneTime(clock, span.end)]
}
