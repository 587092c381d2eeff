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
  pictured: number
  pace: number
  /** Plays in so many seconds of real time. */
  inS: number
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
      if (span.start > now + EDGE) {
        parked.push(...opening(node, span, { time: span.start, pace, inS: (span.start - now) / pace }, spans))
      } else if (CONTAINER_TAGS.has(node.tag)) visit(node, clocks(span, now).child, pace * span.rate)
      else if (MEDIA_TAGS.has(node.tag)) {
        const clock = { ...clocks(span, Math.max(now, span.start)), rate: span.rate }
        playing.push({ node, clock, pace: pace * span.rate })
      }
    }
  }
  visit(scene, time, 1)
  if (loop && isPlaying && time > loop[0] && loop[1] - time <= PREROLL_S) {
    const atStart = openingsOf(scene, { time: loop[0], pace: 1, inS: loop[1] - time }, spans)
    parked.push(...atStart.filter(({ node }) => !playing.some((clip) => clip.node === node)))
  }
  return { playing, parked }
}

/** A time of a container's clock, how fast that goes, and when it comes. */
type Opening = Pick<ParkedClip, "pace" | "inS"> & { time: number }

/** What shows of a node then. */
function opening(node: SceneNode, span: Span, { time, pace, inS }: Opening, spans: Spans): ParkedClip[] {
  const { pictured, child } = clocks(span, Math.max(time, span.start))
  const own = { pace: pace * span.rate, inS }
  if (CONTAINER_TAGS.has(node.tag)) return openingsOf(node, { time: child, ...own }, spans)
  return MEDIA_TAGS.has(node.tag) ? [{ node, pictured, ...own }] : []
}

function openingsOf(container: SceneNode, at: Opening, spans: Spans): ParkedClip[] {
  const near = lineUpOf(container, spans).near(at.time + EDGE, at.time + EDGE)
  return Array.from(near).flatMap(({ node, span }) => (node.props.hidden ? [] : opening(node, span, at, spans)))
}
