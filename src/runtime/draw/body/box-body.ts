// What a box shows inside its outline.

import { cssColor } from "../../color"
import type { SceneNode } from "../../scene/node"
import { lottieTime } from "../../timing/spans"
import { traceBox } from "../box"
import type { Drawing } from "../drawing"
import { rasterScale } from "../drawn-box"
import type { NodeState } from "../node-state"
import { drawPathShadows, drawStrokes } from "./outline"
import { drawPaints } from "./paints"
import { drawInPath, fitOf, fitted, pictureOf } from "./picture"
import { drawPlaceholder } from "./placeholder"

/** Draws all of a box but its children. */
export function drawBox(drawing: Drawing, node: SceneNode, state: NodeState): void {
  const { ctx } = drawing
  traceBox(ctx, state.box)
  drawPathShadows(drawing, node, state.local)
  fillBox(drawing, node, state)
  traceBox(ctx, state.box)
  drawStrokes(drawing, node, state.local)
}

/** Fills the current path, which is the box's own. */
function fillBox(drawing: Drawing, node: SceneNode, state: NodeState): void {
  const { width, height } = state.box
  fillColor(drawing, state.props)
  const isShown = node.tag === "lottie" ? drawLottie(drawing, node, state) : drawPicture(drawing, node, state)
  drawPaints(drawing, node, width, height, state)
  if (!isShown) drawPlaceholder(drawing, node, state.props, width, height)
}

export function fillColor({ ctx }: Drawing, { fill, color }: NodeState["props"]): void {
  if (!fill && !color) return
  ctx.fillStyle = cssColor(fill || color)
  ctx.fill()
}

/** Whether there was one to draw. */
function drawPicture(drawing: Drawing, node: SceneNode, { props, box, local }: NodeState): boolean {
  const picture = pictureOf(drawing, node, props, box.width, box.height, local)
  if (picture) drawInPath(drawing.ctx, picture, box.width, box.height, fitOf(node, props))
  return picture !== null
}

/** Has the animation drawn at just the size that it shows in: it is made of vectors. */
function drawLottie({ ctx, media }: Drawing, node: SceneNode, { props, box, local }: NodeState): boolean {
  const { src, objectFit = "contain" } = props
  const info = typeof src === "string" ? media.info(src, node) : undefined
  if (!info?.width || !info.height) return false
  const place = fitted(info.width, info.height, box.width, box.height, objectFit)
  const scale = rasterScale(ctx.getTransform())
  const picture = media.lottie?.(
    src as string,
    node,
    lottieTime(local, props, info.duration ?? Infinity),
    Math.max(1, Math.round(place.width * scale)),
    Math.max(1, Math.round(place.height * scale)),
  )
  if (!picture) return false
  ctx.save()
  try {
    ctx.clip()
    ctx.drawImage(picture, place.x, place.y, place.width, place.height)
  } finally {
    ctx.restore()
  }
  return true
}
