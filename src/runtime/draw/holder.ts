import { frameSize } from "../scene/frame-size"
import type { SceneNode } from "../scene/node"
import { adjustingBox, adjustmentsOf } from "./adjustment-layers"
import { type Box, boxMatrix, type Matrix } from "./box"
import type { Canvas2D } from "./canvas"
import { clockOf } from "./clock"
import type { Drawing, DrawOptions } from "./drawing"
import { STILL, times } from "./matrix"
import { stateOf } from "./node-state"

/**
 * From the space that a node's `x` and `y` count in to its scene's frame, as a draw at that time has it. It can move with
 * the node itself: groups turn and grow about the middle of all that they hold. Nothing while a holder doesn't play.
 */
export function holderMatrix(
  ctx: Canvas2D,
  node: SceneNode,
  time: number,
  options: Pick<DrawOptions, "media" | "spans">,
): Matrix | undefined {
  const chain: SceneNode[] = [node]
  let scene = node.parent
  for (; scene && scene.tag !== "scene"; scene = scene.parent) chain.unshift(scene)
  if (!scene) return undefined
  const { width, height } = frameSize(scene)
  const adjustments = adjustmentsOf(scene)
  const toDevice = ctx.getTransform()
  const drawing: Drawing = {
    ...options,
    ctx,
    scale: 1,
    frameWidth: width,
    frameHeight: height,
    toDevice,
    margin: 0,
    adjustments,
  }
  let matrix = STILL
  let now = time
  for (const each of chain) {
    for (const adjustment of adjustments.get(each)?.toReversed() ?? []) {
      const adjusting = adjustingBox(adjustment, options.spans, now)
      if (adjusting) matrix = times(matrix, placeOf(adjusting))
    }
    if (each === node) break
    const state = each.tag === "sequence" ? undefined : stateOf(drawing, each, now)
    const clock = state ?? clockOf(options.spans, each, now)
    if (!clock) return undefined
    if (state) matrix = times(matrix, placeOf(state.box))
    now = clock.child
  }
  return matrix
}

/** The size of a group is measured only where it matters. */
function placeOf(box: Box): Matrix {
  return box.rotation === 0 && box.scaleX === 1 && box.scaleY === 1 ? [1, 0, 0, 1, box.x, box.y] : boxMatrix(box)
}
