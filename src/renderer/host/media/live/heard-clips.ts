// What is heard from a moment on.

import type { SceneNode } from "../../../../runtime/scene/node"
import { clocks, type Spans } from "../../../../runtime/timing/spans"
import { CONTAINER_TAGS, MEDIA_TAGS } from "../../../../shared/source/tags"
import { EDGE } from "../../../../shared/time"
import { lineUpOf } from "./line-up"
import type { PlayingClip } from "./playing-clips"

/** A clip that plays now or soon, as it is now or when it begins. */
export interface ComingClip extends PlayingClip {
  /** Seconds of the scene. What holds a clip can begin after it and end before it. */
  from: number
  to: number
  /** The second of its source at `from`. */
  sourceStart: number
}

/** The videos and sounds of a scene that play within these seconds after a time. */
export function clipsWithin(scene: SceneNode, time: number, seconds: number, spans: Spans): ComingClip[] {
  const found: ComingClip[] = []
  const visit = (container: SceneNode, now: number, pace: number, first: number, last: number) => {
    const [soonest, latest] = [Math.max(first, time), Math.min(last, time + seconds)]
    const clockAt = (at: number) => now + (at - time) * pace
    for (const { node, span } of lineUpOf(container, spans).near(clockAt(soonest) + EDGE, clockAt(latest) - EDGE)) {
      if (node.props.hidden) continue
      const from = Math.max(first, time + (span.start - now) / pace)
      const to = Math.min(last, time + (span.end - now) / pace)
      if (to - from <= EDGE) continue
      const own = pace * span.rate
      if (CONTAINER_TAGS.has(node.tag)) visit(node, clocks(span, now).child, own, from, to)
      else if (MEDIA_TAGS.has(node.tag)) {
        const sourceAt = (at: number) => clocks(span, clockAt(at)).local
        const clock = { ...clocks(span, clockAt(Math.max(from, time))), rate: span.rate }
        found.push({ node, clock, pace: own, from, to, sourceStart: sourceAt(from) })
      }
    }
  }
  visit(scene, time, 1, 0, Number.POSITIVE_INFINITY)
  return found
}
