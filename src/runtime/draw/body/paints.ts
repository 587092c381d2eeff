// What fills a box, from the bottom up.

import { PAINT_TAGS } from "../../../shared/source/tags"
import { keyframed } from "../../animation/keyframes"
import type { SceneNode } from "../../scene/node"
import type { Shape } from "../box"
import { scoped } from "../canvas"
import type { Clock } from "../clock"
import type { Drawing } from "../drawing"
import { setMix } from "../layer/blend"
import { fillStyleOf } from "./fill-style"
import { drawInShape, fitOf, pictureOf } from "./picture"
import { drawPlaceholder, isMissing } from "./placeholder"
import { drawGpuPaint, isGpuPaint } from "./shaded"

export const isVisiblePaint = (node: SceneNode) => isGpuPaint(node) || (PAINT_TAGS.has(node.tag) && !node.props.hidden)

/**
 * Draws the holder's visible paints over the current path, which is that of the shape. `beneath` is the one picture that
 * the canvas shows so far, pixel by pixel.
 */
export function drawPaints(
  drawing: Drawing,
  holder: SceneNode,
  shape: Shape,
  clock: Clock,
  beneath?: CanvasImageSource,
): void {
  let picture = beneath
  for (const child of holder.children.filter(isVisiblePaint)) {
    if (isGpuPaint(child)) drawGpuPaint(drawing, child, clock, picture)
    else drawPaint(drawing, child, shape, clock)
    picture = undefined
  }
}

function drawPaint(drawing: Drawing, paint: SceneNode, shape: Shape, clock: Clock): void {
  const { ctx } = drawing
  const { width, height } = shape
  const props = keyframed(paint, clock.local)
  const picture = pictureOf(drawing, paint, props, width, height, clock.pictured)
  scoped(ctx, () => {
    setMix(ctx, props.opacity, props.blendMode)
    if (picture) {
      drawInShape(ctx, picture, shape, fitOf(paint, props))
      return
    }
    if (isMissing(drawing, paint, props)) {
      drawPlaceholder(drawing, paint, props, width, height)
      return
    }
    const style = fillStyleOf(ctx, paint, props, width, height, clock.local)
    if (!style) return
    ctx.fillStyle = style
    ctx.fill()
  })
}
