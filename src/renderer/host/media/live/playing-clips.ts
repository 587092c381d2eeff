// What plays at a moment, and what is about to.

import type { SceneNode } from "../../../../runtime/scene/node"
import { clocks, type Span, type Spans } from "../../../../runtime/timing/spans"
import { CONTAINER_TAGS, MEDIA_TAGS } from "../../../../shared/source/tags"
import { EDGE } from "../../../../shared/time"
import { lineUpOf } from "./line-up"

/** Clips are made ready this many seconds before they start. */
const PREROLL_S = 1

export interface PlayingClip {
  node: SceneNode
  /** Seconds since the clip started, of its source, and of its whole length. */
  clock: ReturnType<typeof clocks> & { rate: number }
  /** Seconds of its source in one second of real time. */
  pace: number
}

/** A clip that waits on its first frame, given in seconds of its source. */
export interface ParkedClip {
  node: SceneNode
  local: number
}

export interface PlayingClips {
  playing: PlayingClip[]
  parked: ParkedClip[]
}

/** The videos and sounds of a scene at a time. `loop` is the range that playback starts anew at its end. */
export function clipsAt(
  scene: SceneNode,
  time: number,
  spans: Spans,
  isPlaying: boolean,
  loop?: [start: number, end: number],
): PlayingClips {
  const playing: PlayingClip[] = []
  const parked: ParkedClip[] = []
  const visit = (container: SceneNode, now: number, pace: number) => {
    const until = isPlaying && pace > 0 ? now + PREROLL_S * pace + 1e-9 : now
    for (const { node, span } of lineUpOf(container, spans).near(now + EDGE, Math.max(until, now + EDGE))) {
      if (node.props.hidden) continue
      if (span.start > now + EDGE) park(node, span, span.start, parked, spans)
      else if (CONTAINER_TAGS.has(node.tag)) visit(node, clocks(span, now).child, pace * span.rate)
      else if (MEDIA_TAGS.has(node.tag)) {
        const clock = { ...clocks(span, Math.max(now, span.start)), rate: span.rate }
        playing.push({ node, clock, pace: pace * span.rate })
      }
    }
  }
  visit(scene, time, 1)
  if (loop && isPlaying && time > loop[0] && loop[1] - time <= PREROLL_S) {
    const atStart: ParkedClip[] = []
    parkAll(scene, loop[0], atStart, spans)
    parked.push(...atStart.filter(({ node }) => !playing.some((clip) => clip.node === node)))
  }
  return { playing, parked }
}

/** Finds what shows of a node at a time of its parent's clock. */
function park(node: SceneNode, span: Span, time: number, parked: ParkedClip[], spans: Spans): void {
  const { local, child } = clocks(span, Math.max(time, span.start))
  if (CONTAINER_TAGS.has(node.tag)) parkAll(node, child, parked, spans)
  else if (MEDIA_TAGS.has(node.tag)) parked.push({ node, local })
}

function parkAll(container: SceneNode, time: number, parked: ParkedClip[], spans: Spans): void {
  for (const { node, span } of lineUpOf(container, spans).near(time + EDGE, time + EDGE)) {
    if (!node.props.hidden) park(node, span, time, parked, spans)
  }
}
