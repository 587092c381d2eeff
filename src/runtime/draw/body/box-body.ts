// What a box shows inside its outline.

import { keyframed } from "../../animation/keyframes"
import { cssColor } from "../../color"
import { frameRateOf, type SceneNode } from "../../scene/node"
import { lottieTime } from "../../timing/spans"
import { traceBox } from "../box"
import { scoped } from "../canvas"
import type { Drawing } from "../drawing"
import { rasterScale } from "../drawn-box"
import { isPlainMix } from "../layer/blend"
import type { NodeState } from "../node-state"
import { drawPathShadows, drawStrokes, outlinesOf } from "./outline"
import { drawPaints, isVisiblePaint } from "./paints"
import { drawInShape, fitOf, fitted, isWhole, pictureOf, pictureSize } from "./picture"
import { drawPlaceholder } from "./placeholder"
import { drawShaded, isGpuPaint, type LayerSpace } from "./shaded"

/** Draws all of a box but its children. Its path is the current one from then on. */
export function drawBox(drawing: Drawing, node: SceneNode, state: NodeState, isFilled = true): void {
  const { box, local } = state
  traceBox(drawing.ctx, box)
  if (isFilled && node.children.some(isGpuPaint)) {
    const fill = () => {
      traceBox(drawing.ctx, box)
      fillBox(drawing, node, state)
    }
    const shadows = outlinesOf(node, "shadow", local)
    const area = { x: 0, y: 0, width: box.width, height: box.height }
    drawShaded(drawing, area, fill, { shape: box, shadows }, (space) => gradedFilm(drawing, node, state, space))
  } else if (isFilled) {
    drawPathShadows(drawing, node, local)
    fillBox(drawing, node, state)
  }
  drawStrokes(drawing, node, local)
}

/** A film's graded frame, where that is all that the layer would show and is known already. */
function gradedFilm(
  { media }: Drawing,
  node: SceneNode,
  { props, box, local }: NodeState,
  { pixels, toLayer }: LayerSpace,
): CanvasImageSource | undefined {
  const [grade, ...others] = node.children.filter(isVisiblePaint)
  if (node.tag !== "video" || typeof props.src !== "string" || others.length > 0) return undefined
  if (grade?.tag !== "colorGrade" || !isWhole(pixels, pixels, toLayer, box, fitOf(node, props))) return undefined
  const values = keyframed(grade, local)
  return isPlainMix(values) ? media.gradedFrame?.(props.src, node, local, values, pixels) : undefined
}

/** Fills the current path, which is the box's own. */
function fillBox(drawing: Drawing, node: SceneNode, state: NodeState): void {
  const { ctx } = drawing
  const { props, box } = state
  const fill = props.fill || props.color
  if (fill) {
    ctx.fillStyle = cssColor(fill)
    ctx.fill()
  }
  const picture = (node.tag === "lottie" ? drawLottie : drawPicture)(drawing, node, state)
  const isAll = picture && isWhole(pictureSize(picture), ctx.canvas, ctx.getTransform(), box, fitOf(node, props))
  drawPaints(drawing, node, box, state, isAll ? picture : undefined)
  if (picture === null) drawPlaceholder(drawing, node, props, box.width, box.height)
}

/** Gives what was drawn: null while the element's picture isn't there. */
function drawPicture(drawing: Drawing, node: SceneNode, { props, box, pictured }: NodeState): Drawn {
  const picture = pictureOf(drawing, node, props, box.width, box.height, pictured)
  if (picture) drawInShape(drawing.ctx, picture, box, fitOf(node, props))
  return picture
}

type Drawn = ReturnType<typeof pictureOf>

/** Has the animation drawn at just the size that it shows in: it is made of vectors. */
function drawLottie({ ctx, media }: Drawing, node: SceneNode, { props, box, local }: NodeState): Drawn {
  const { src, objectFit = "contain" } = props
  const info = typeof src === "string" ? media.info(src, node) : undefined
  if (!info?.width || !info.height) return null
  const place = fitted(info.width, info.height, box.width, box.height, objectFit)
  const scale = rasterScale(ctx.getTransform())
  const picture = media.lottie?.(
    src as string,
    node,
    lottieTime(local, props, info.duration ?? Infinity, frameRateOf(node)),
    Math.max(1, Math.round(place.width * scale)),
    Math.max(1, Math.round(place.height * scale)),
  )
  if (!picture) return null
  scoped(ctx, () => {
    ctx.clip()
    ctx.drawImage(picture, place.x, place.y, place.width, place.height)
  })
  return picture
}
