// Mattes: where in a node's box its masked effects show.

import { timeProp } from "../../../shared/time"
import { keyframed } from "../../animation/keyframes"
import { numberOr, shareOr } from "../../prop-numbers"
import { frameRateOf, type SceneNode } from "../../scene/node"
import { drawFit, fitted } from "../body/picture"
import { type Box, traceBox } from "../box"
import type { Drawing } from "../drawing"
import type { MaskOutline } from "../media-provider"
import { type Beyond, mirrorBeyondFrame } from "./beyond-frame"
import { blurFilter, blurMargin, LEAST } from "./filters"
import { composite, type Layer, layerOver, releaseLayer } from "./layers"

/** A layer over the target that is opaque inside the node's box where all of the masks let an effect through. */
export function maskMatte(
  drawing: Drawing,
  node: SceneNode,
  box: Box,
  masks: SceneNode[],
  { local, pictured }: { local: number; pictured: number },
  beyond: Beyond,
): Layer {
  const { ctx, media, scale } = drawing
  const { margin } = beyond
  const matte = layerOver(ctx, margin)
  traceBox(matte, box)
  matte.fill()
  for (const mask of masks) {
    const props = keyframed(mask, local)
    const alpha = shareOr(props.opacity, 1)
    if (alpha <= LEAST || typeof props.src !== "string") continue
    const shape = media.mask?.(props.src, mask, pictured - (timeProp(props.sourceIn, frameRateOf(mask)) ?? 0))
    if (!shape) continue
    const outside = layerOver(ctx, margin)
    traceBox(outside, box)
    if (!props.inverted) outside.fill()
    outside.clip()
    const operation = props.inverted ? "source-over" : "destination-out"
    const sharp = { ...beyond, margin: margin + blurMargin(numberOr(props.blur, 0) * scale) }
    const drawn = layerOver(ctx, sharp.margin)
    drawShape(drawn, shape, box, footageFit(node))
    const filter = blurFilter(props, scale)
    if (filter) mirrorBeyondFrame(drawn, drawing, sharp)
    composite(outside, drawn, { operation, filter })
    releaseLayer(drawn)
    composite(matte, outside, { operation: "destination-out", alpha })
    releaseLayer(outside)
  }
  return matte
}

/** Stretches a mask over the box as the footage lies in it, so that the two stay together. */
function drawShape(layer: Layer, shape: CanvasImageSource | MaskOutline, box: Box, fit: unknown): void {
  if (!("path" in shape)) {
    drawFit(layer, shape, box, fit)
    return
  }
  const place = fitted(shape.width, shape.height, box.width, box.height, fit)
  layer.translate(place.x, place.y)
  layer.scale(place.width / shape.width, place.height / shape.height)
  layer.fill(shape.path)
}

/** How the node's own picture lies in its box, or that of its first footage paint. */
function footageFit(node: SceneNode): unknown {
  const isFootage = node.tag === "video" || node.tag === "image"
  const paint = node.children.find(({ tag, props }) => (tag === "videoPaint" || tag === "imagePaint") && !props.hidden)
  return (isFootage ? node : paint)?.props.objectFit
}
