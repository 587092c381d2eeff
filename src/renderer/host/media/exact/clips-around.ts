// Which elements a frame draws, and which ones the next frames will.

import { type Clock, clockOf } from "../../../../runtime/draw/clock"
import { transitionReach } from "../../../../runtime/draw/transitions"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { Spans } from "../../../../runtime/timing/spans"
import { PAINT_TAGS } from "../../../../shared/source/tags"
import { EDGE, FPS } from "../../../../shared/time"

/** How many seconds before its start and after its end a clip counts as near. */
export interface Nearness {
  before: number
  after: number
}

export interface NearClip {
  /** An element, or a paint of one. */
  node: SceneNode
  /** What a paint fills; for an element the element itself. */
  holder: SceneNode
  /** "on" is drawn now, "ahead" will be soon, "behind" was just now. */
  is: "on" | "ahead" | "behind"
  /** Held at the ends of the clip, where transitions draw it. */
  clock: Clock
  /** Seconds of its source in one second of the scene. */
  pace: number
  /** Seconds of the scene until it starts; 0 once it has. */
  startsIn: number
}

/** Everything near that time of the scene, from the bottom up. */
export function clipsAround(scene: SceneNode, time: number, spans: Spans, near: Nearness): NearClip[] {
  const found: NearClip[] = []
  const addPaints = (holder: SceneNode, clip: Omit<NearClip, "node" | "holder">) => {
    for (const node of holder.children) {
      if (PAINT_TAGS.has(node.tag) && !node.props.hidden) found.push({ ...clip, node, holder })
      else if (node.tag === "textRange" && !node.props.hidden) addPaints(node, clip)
    }
  }
  const visit = (parent: SceneNode, now: number, pace: number, above: NearClip["is"]) => {
    const transition = parent.tag === "sequence" ? transitionReach(parent) : 0
    const reach = transition > 0 ? transition + 1 / FPS : 0
    for (const node of parent.nodeChildren()) {
      const span = spans.get(node)
      if (!span || node.props.hidden) continue
      if (now < span.start - Math.max(near.before, reach) || now > span.end + Math.max(near.after, reach)) continue
      const clock = clockOf(spans, node, now, true)
      if (!clock) continue
      const isAhead = now < span.start - reach - EDGE
      const isBehind = now >= span.end + reach - EDGE
      const is: NearClip["is"] = above !== "on" ? above : isAhead ? "ahead" : isBehind ? "behind" : "on"
      const clip = { is, clock, pace: pace * span.rate, startsIn: Math.max(0, span.start - now) / pace }
      found.push({ ...clip, node, holder: node })
      addPaints(node, clip)
      if (node.tag !== "html") visit(node, clock.child, pace * span.rate, is)
    }
  }
  const duration = spans.sceneDuration.get(scene) ?? 0
  addPaints(scene, {
    is: "on",
    clock: { u: time, local: time, pictured: time, child: time, duration, rate: 1 },
    pace: 1,
    startsIn: 0,
  })
  visit(scene, time, 1, "on")
  return found
}

/** The masks that keep a node's effects off parts of it. */
export function masksOf(node: SceneNode): SceneNode[] {
  return node.children
    .filter(({ tag, props }) => tag === "effect" && !props.hidden)
    .flatMap((effect) => effect.childrenOf("mask").filter(({ props }) => !props.hidden))
}
