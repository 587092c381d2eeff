// Every clip and container has a clock of its own; these lead from the scene's to a node's and back.

import { EDGE } from "../../shared/time"
import { cutParts, frameRateOf, isClipPath, isCut, type SceneNode } from "../scene/node"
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
    if (!span) return clock
    // What clips its holder counts from when that is first seen.
    const isShape = holder === node.parent && isClipPath(node)
    return isShape ? { offset: sceneTime(clock, span.start), scale: clock.scale } : clockInside(clock, span)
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
 * the clip that holds it. A cut clip is where the part is that plays, or else the nearest one.
 */
export function localTime(spans: Spans, node: SceneNode, time: number): number {
  const clip = timedFrom(spans, node)
  if (!clip) return 0
  const at = parentTime(spans, clip, time)
  const parts = playedOf(spans, clip)
  return clocks(parts.find(({ end }) => at < end - EDGE) ?? parts.at(-1)!, at).local
}

/**
 * When, in its scene, a node is at that second of its source; nothing for a node without a place in time, and where that
 * second was cut out.
 */
export function sceneTimeOfLocal(spans: Spans, node: SceneNode, local: number): number | undefined {
  const clip = timedFrom(spans, node)
  if (!clip) return undefined
  const timeIn = (span: Span) => span.start + (local - span.sourceIn) / (span.rate || 1)
  const isIn = (span: Span) => timeIn(span) >= span.start - EDGE && timeIn(span) <= span.end + EDGE
  const part = isCut(clip) ? playedOf(spans, clip).find(isIn) : spans.get(clip)
  return part && sceneTime(clockAround(spans, clip), timeIn(part))
}

/** The nearest node from this one up that has a place in time. */
function timedFrom(spans: Spans, node: SceneNode): SceneNode | undefined {
  let at: SceneNode | undefined = node
  while (at && !spans.get(at)) at = at.parent
  return at
}

/** A clip's span, or those of the parts that play in its place. */
function playedOf(spans: Spans, clip: SceneNode): Span[] {
  const parts = isCut(clip) ? cutParts(clip).flatMap((part) => spans.get(part) ?? []) : []
  return parts.length > 0 ? parts : [spans.get(clip)!]
}

/** Where a node lies in its scene. */
export function sceneSpan(spans: Spans, node: SceneNode): [start: number, end: number] | undefined {
  const span = spans.get(node)
  if (!span) return undefined
  const clock = clockAround(spans, node)
  return [sceneTime(clock, span.start), sceneTime(clock, span.end)]
}

/** What is certain of that: how long a clip lasts whose file is missing can be a guess, and only its first frame counts. */
export function sureSpan(spans: Spans, node: SceneNode): [start: number, end: number] | undefined {
  const span = sceneSpan(spans, node)
  return span && spans.get(node)!.guessed ? [span[0], Math.min(span[1], span[0] + 1 / frameRateOf(node))] : span
}

/**
 * When a node can be seen or heard, in seconds of its scene: what holds it may end before it does. An effect is there with
 * its clip.
 */
export function playedSpan(spans: Spans, node: SceneNode): readonly [start: number, end: number] | undefined {
  const clip = timedFrom(spans, node)
  const own = clip && sceneSpan(spans, clip)
  if (!own) return undefined
  const all = [own, ...holdersOf(clip).flatMap((holder) => [sceneSpan(spans, holder) ?? own])]
  const start = Math.max(...all.map(([start]) => start))
  const end = Math.min(...all.map(([, end]) => end))
  return end > start ? [start, end] : own
}
