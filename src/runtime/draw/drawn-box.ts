// What hosts ask ahead of a draw, to prepare pictures at the size that they will be drawn in.

import { computed } from "../animation/computed"
import type { SceneNode } from "../scene/node"
import type { Spans } from "../timing/spans"
import { type Box, boxMatrix, boxOf } from "./box"
import { clockOf } from "./clock"

export interface DrawnBox {
  width: number
  height: number
  /** How much larger the node is drawn than its box, by its own scale and those of all that hold it. */
  scale: number
}

/** The box that a node draws at a scene time; null while it doesn't. One that is held draws past its ends, too. */
export function drawnBox(node: SceneNode, time: number, spans: Spans, isHeld = false): DrawnBox | null {
  const chain: SceneNode[] = []
  for (let at: SceneNode | undefined = node; at && at.tag !== "scene"; at = at.parent) chain.unshift(at)
  let [a, b, c, d] = [1, 0, 0, 1]
  let box: Box | undefined
  let now = time
  for (const holder of chain) {
    const clock = holder.props.hidden ? undefined : clockOf(spans, holder, now, isHeld)
    if (!clock) return null
    now = clock.child
    if (holder.tag === "sequence") continue
    box = boxOf(holder, computed(holder, clock.local, clock).props)
    const [e, f, g, h] = boxMatrix(box)
    ;[a, b, c, d] = [a * e + c * f, b * e + d * f, a * g + c * h, b * g + d * h]
  }
  return box ? { width: box.width, height: box.height, scale: Math.max(Math.hypot(a, b), Math.hypot(c, d)) } : null
}

const STEPS = 8

/** Device pixels for one pixel of a box, in steps, so that a picture made to measure isn't made anew on every frame. */
export function rasterScale({ a, b, c, d }: Pick<DOMMatrix, "a" | "b" | "c" | "d">): number {
  const scale = Math.max(Math.hypot(a, b), Math.hypot(c, d))
  return Math.max(1 / STEPS, Math.ceil(scale * STEPS - 1e-6) / STEPS)
}
