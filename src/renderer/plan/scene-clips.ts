// What plays on a scene's timeline. Sound, missing files and handoffs to other programs all go by this one walk.

import type { SceneNode } from "../../runtime/scene/node"
import { clockInside, SCENE_CLOCK, type SceneClock, sceneTime } from "../../runtime/timing/scene-clock"
import type { Span, Spans } from "../../runtime/timing/spans"
import { CONTAINER_TAGS } from "../../shared/source/tags"
import { EDGE } from "../../shared/time"

/** A stretch of time, in seconds of the scene. */
export type Window = readonly [start: number, end: number]

/** An element that plays within the window asked for. All times are seconds of the scene. */
export interface SceneClip {
  node: SceneNode
  sourceIn: number
  /** Its pictures are so much further into its source. */
  pictureLead: number
  /** Seconds of its source per second of the scene. */
  rate: number
  start: number
  end: number
  /** The part that plays within the window and within all that holds the element. */
  from: number
  to: number
}

/** Every clip and container that plays in that part of the scene, in the order of the tree. */
export function sceneClips(scene: SceneNode, spans: Spans, window: Window): Generator<SceneClip> {
  return clipsIn(scene, SCENE_CLOCK, spans, window)
}

export const sourceTime = ({ start, sourceIn, rate }: SceneClip, time: number) => sourceIn + (time - start) * rate

function* clipsIn(holder: SceneNode, clock: SceneClock, spans: Spans, window: Window): Generator<SceneClip> {
  for (const node of holder.nodeChildren()) {
    const span = spans.get(node)
    if (!span || node.props.hidden) continue
    const clip = clipOf(node, span, clock, window)
    if (clip.to - clip.from <= EDGE) continue
    yield clip
    // As on screen, what a container holds ends with it.
    if (CONTAINER_TAGS.has(node.tag)) yield* clipsIn(node, clockInside(clock, span), spans, [clip.from, clip.to])
  }
}

function clipOf(node: SceneNode, span: Span, clock: SceneClock, [first, last]: Window): SceneClip {
  const start = sceneTime(clock, span.start)
  const end = sceneTime(clock, span.end)
  return {
    node,
    sourceIn: span.sourceIn,
    pictureLead: span.pictures?.lead ?? 0,
    rate: span.rate / clock.scale,
    start,
    end,
    from: Math.max(start, first),
    to: Math.min(end, last),
  }
}
