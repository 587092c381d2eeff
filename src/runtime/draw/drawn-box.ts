// What hosts ask ahead of a draw, to prepare pictures at the size that they will be drawn in.

import { type Computed, computed } from "../animation/computed"
import { captionBox } from "../captions/presets"
import type { SceneNode } from "../scene/node"
import { layoutElement } from "../text/element"
import type { TextContext } from "../text/style"
import type { Spans } from "../timing/spans"
import { adjustingBox, adjustmentsOf } from "./adjustment-layers"
import { type Box, boxMatrix, boxOf, type Size } from "./box"
import { clockOf } from "./clock"
import { STILL, times } from "./matrix"

export interface DrawnSize {
  width: number
  height: number
  /** How much larger the node is drawn than its box, by its own scale and those of all that hold it. */
  scale: number
}

/** The box that a node draws at a scene time; null while it doesn't. One that is held draws past its ends, too. */
export function drawnBox(node: SceneNode, time: number, spans: Spans, isHeld = false): DrawnSize | null {
  const chain: SceneNode[] = []
  let above: SceneNode | undefined = node
  for (; above && above.tag !== "scene"; above = above.parent) chain.unshift(above)
  const adjustments = above && adjustmentsOf(above)
  let matrix = STILL
  const enter = (box: Box) => {
    matrix = times(matrix, boxMatrix(box))
  }
  let box: Box | undefined
  let now = time
  for (const holder of chain) {
    const clock = holder.props.hidden ? undefined : clockOf(spans, holder, now, isHeld)
    if (!clock) return null
    for (const adjustment of adjustments?.get(holder)?.toReversed() ?? []) {
      const adjusting = adjustingBox(adjustment, spans, spans.get(holder)!.start + clock.u)
      if (adjusting) enter(adjusting)
    }
    now = clock.child
    if (holder.tag === "sequence") continue
    const look = computed(holder, clock.local, clock)
    box = boxOf(holder, look.props, holder === node ? sizeOfWords(node, look, clock.local) : undefined)
    enter(box)
  }
  const [a, b, c, d] = matrix
  return box ? { width: box.width, height: box.height, scale: Math.max(Math.hypot(a, b), Math.hypot(c, d)) } : null
}

let measuring: TextContext | undefined

/** Words have a box as large as they are. */
function sizeOfWords(node: SceneNode, { props, reveal }: Computed, local: number): Size | undefined {
  if (node.tag === "captions") return captionBox(props, 0, 0)
  if (node.tag !== "text") return undefined
  measuring ??= new OffscreenCanvas(1, 1).getContext("2d")!
  return layoutElement(measuring, node, props, local, reveal?.(node.textContent()))
}

const STEPS = 8

/** Device pixels for one pixel of a box, in steps, so that a picture made to measure isn't made anew on every frame. */
export function rasterScale({ a, b, c, d }: Pick<DOMMatrix, "a" | "b" | "c" | "d">): number {
  const scale = Math.max(Math.hypot(a, b), Math.hypot(c, d))
  return Math.max(1 / STEPS, Math.ceil(scale * STEPS - 1e-6) / STEPS)
}
