// What fills a box, from the bottom up.

import { keyframed } from "../../animation/keyframes"
import type { SceneNode } from "../../scene/node"
import { PAINT_TAGS } from "../../scene/tags"
import type { Clock } from "../clock"
import { type Drawing, scoped } from "../drawing"
import { setMix } from "../layer/blend"
import { fillStyleOf } from "./fill-style"
import { drawInPath, fitOf, pictureOf } from "./picture"
import { FAILED, isUndecodable } from "./placeholder"

/** Draws the holder's visible paints over the current path, which is that of a box of that size. */
export function drawPaints(drawing: Drawing, holder: SceneNode, width: number, height: number, clock: Clock): void {
  for (const child of holder.children) {
    if (PAINT_TAGS.has(child.tag) && !child.props.hidden) drawPaint(drawing, child, width, height, clock)
  }
}

export function drawPaint(drawing: Drawing, paint: SceneNode, width: number, height: number, clock: Clock): void {
  const { ctx } = drawing
  const props = keyframed(paint, clock.local)
  const picture = pictureOf(drawing, paint, props, width, height, clock.local)
  scoped(ctx, () => {
    setMix(ctx, props.opacity, props.blendMode)
    if (picture) {
      drawInPath(ctx, picture, width, height, fitOf(paint, props))
      return
    }
    const style = isUndecodable(drawing, paint, props)
      ? FAILED
      : fillStyleOf(ctx, paint, props, width, height, clock.local)
    if (!style) return
    ctx.fillStyle = style
    ctx.fill()
  })
}
