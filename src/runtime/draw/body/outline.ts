// Strokes and shadows, of a box's path as of glyphs.

import { keyframed } from "../../animation/keyframes"
import { cssColor } from "../../color"
import { numberOr, shareOr } from "../../prop-numbers"
import type { Props, SceneNode } from "../../scene/node"
import type { Canvas2D } from "../canvas"
import type { Drawing } from "../drawing"
import { setMix } from "../layer/blend"

/** The props of the holder's visible strokes or shadows at a time on its source clock. One without a colour is none. */
export function outlinesOf(holder: SceneNode, tag: "stroke" | "shadow", local: number): Props[] {
  const outlines: Props[] = []
  for (const child of holder.children) {
    if (child.tag !== tag || child.props.hidden) continue
    const props = keyframed(child, local)
    if (props.color) outlines.push(props)
  }
  return outlines
}

/** Strokes the current path. */
export function drawStrokes({ ctx }: Drawing, holder: SceneNode, local: number): void {
  for (const stroke of outlinesOf(holder, "stroke", local)) {
    ctx.save()
    setStroke(ctx, stroke)
    ctx.stroke()
    ctx.restore()
  }
}

/** Casts the current path's shadows. Each paints the path too, so the path's own fill comes after them. */
export function drawPathShadows({ ctx, scale }: Drawing, holder: SceneNode, local: number): void {
  for (const shadow of outlinesOf(holder, "shadow", local)) {
    ctx.save()
    setShadow(ctx, shadow, scale)
    ctx.fill()
    ctx.restore()
  }
}

export function setStroke(ctx: Canvas2D, stroke: Props): void {
  setLine(ctx, stroke)
  setMix(ctx, stroke.opacity, stroke.blendMode)
  ctx.strokeStyle = cssColor(stroke.color)
}

/** The stroke's line without its colour. The canvas passes over a join or cap that it doesn't know. */
export function setLine(ctx: Canvas2D, { width, join, cap, miterLimit }: Props): void {
  ctx.lineWidth = numberOr(width, 1)
  ctx.lineJoin = (join ?? "miter") as CanvasLineJoin
  ctx.lineCap = (cap ?? "butt") as CanvasLineCap
  ctx.miterLimit = numberOr(miterLimit, 10)
}

/** Whatever is drawn next is drawn in the shadow's colour and casts it. The canvas scales no shadow by itself. */
export function setShadow(ctx: Canvas2D, { color, opacity, blur, offsetX, offsetY }: Props, scale: number): void {
  const css = cssColor(color)
  ctx.fillStyle = css
  ctx.strokeStyle = css
  ctx.shadowColor = css
  ctx.shadowBlur = numberOr(blur, 0) * scale
  ctx.shadowOffsetX = numberOr(offsetX, 0) * scale
  ctx.shadowOffsetY = numberOr(offsetY, 0) * scale
  ctx.globalAlpha *= shareOr(opacity, 1)
}
