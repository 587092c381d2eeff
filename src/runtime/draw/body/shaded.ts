// Shader paints and colour grades work on the pixels that their holder has drawn so far. The holder is therefore drawn
// on a layer of its own, upright however the box is turned, and put in place when they are done.

import { clamp } from "../../../shared/numbers"
import { keyframed } from "../../animation/keyframes"
import { numberOr } from "../../prop-numbers"
import type { Props, SceneNode } from "../../scene/node"
import { GPU_PAINT_TAGS, gpuUniforms } from "../../shader/gpu-paints"
import { isRounded, type Rect, type Shape, type Size, traceBox } from "../box"
import { type Canvas2D, scoped } from "../canvas"
import type { Clock } from "../clock"
import type { Drawing } from "../drawing"
import { setMix } from "../layer/blend"
import { drawInto, type Layer, releaseLayer, takeLayer } from "../layer/layers"
import type { ShaderOutput } from "../media-provider"
import type { NodeState } from "../node-state"
import { outlinesOf, setShadow } from "./outline"
import { FAILED } from "./placeholder"

/** Every GPU takes pictures of this size. */
const MAX_SHADER_SIDE = 8192
/** So far to the left of the canvas a picture is drawn of which only the shadow shows. */
const SHADOW_ONLY = 1 << 16

export const isGpuPaint = ({ tag, props }: SceneNode) => GPU_PAINT_TAGS.has(tag) && !props.hidden

interface Cut {
  /** Only what is inside of it stays. */
  shape: Shape
  /** What the result casts. */
  shadows: readonly Props[]
}

/** The pixels of a layer, and the way to them from the space that it shows. */
export interface LayerSpace {
  pixels: Size
  toLayer: DOMMatrix
}

/**
 * Draws the body on a layer over that part of the box's space, for GPU paints to run on. `findDone` may know a picture of
 * what the layer would show in the end.
 */
export function drawShaded(
  drawing: Drawing,
  area: Rect,
  drawBody: () => void,
  cut?: Cut,
  findDone?: (space: LayerSpace) => CanvasImageSource | undefined,
): void {
  const { ctx } = drawing
  const { x, y, width, height } = area
  if (width <= 0 || height <= 0) return
  const toDevice = ctx.getTransform()
  const pixels = {
    width: sideOf(width * Math.hypot(toDevice.a, toDevice.b)),
    height: sideOf(height * Math.hypot(toDevice.c, toDevice.d)),
  }
  const [across, down] = [pixels.width / width, pixels.height / height]
  const space = { pixels, toLayer: new DOMMatrix([across, 0, 0, down, -x * across, -y * down]) }
  const done = findDone?.(space)
  const layer = done ? undefined : drawLayer(drawing, space, drawBody, cut)
  const put = () => ctx.drawImage(done ?? layer!.canvas, x, y, width, height)
  for (const shadow of cut?.shadows ?? []) {
    scoped(ctx, () => {
      ctx.setTransform(new DOMMatrix().translate(-SHADOW_ONLY, 0).multiply(toDevice))
      setShadow(ctx, shadow, drawing.scale)
      ctx.shadowOffsetX += SHADOW_ONLY
      put()
    })
  }
  put()
  if (layer) releaseLayer(layer)
}

function drawLayer(drawing: Drawing, { pixels, toLayer }: LayerSpace, drawBody: () => void, cut?: Cut): Layer {
  const layer = takeLayer(drawing.ctx, pixels.width, pixels.height)
  layer.setTransform(toLayer)
  drawInto(drawing, layer, () => scoped(layer, drawBody))
  // Straight edges are those of the layer.
  if (cut && isRounded(cut.shape)) {
    layer.globalCompositeOperation = "destination-in"
    traceBox(layer, cut.shape)
    layer.fill()
  }
  return layer
}

/** A turned box's sides come out a hair too long. */
const sideOf = (length: number) => clamp(Math.ceil(length - 1e-6), 1, MAX_SHADER_SIDE)

/** Draws words on a layer with room for all that reaches beyond their box, and runs their GPU paints over it. */
export function drawShadedText(drawing: Drawing, node: SceneNode, state: NodeState, drawWords: () => void): void {
  const { box, local } = state
  const strokes = outlinesOf(node, "stroke", local).map(({ width }) => numberOr(width, 1))
  const shadows = outlinesOf(node, "shadow", local).map(({ blur, offsetX, offsetY }) => {
    return numberOr(blur, 0) + Math.max(Math.abs(numberOr(offsetX, 0)), Math.abs(numberOr(offsetY, 0)))
  })
  const pad = Math.ceil(0.25 * box.height + Math.max(0, ...strokes) + Math.max(0, ...shadows))
  const area = { x: -pad, y: -pad, width: box.width + 2 * pad, height: box.height + 2 * pad }
  drawShaded(drawing, area, () => {
    drawWords()
    for (const paint of node.children.filter(isGpuPaint)) drawGpuPaint(drawing, paint, state)
  })
}

/** Runs a GPU paint over the layer that is being drawn on, which may hold nothing but a picture. */
export function drawGpuPaint(
  { ctx, media }: Drawing,
  paint: SceneNode,
  clock: Clock,
  picture?: CanvasImageSource,
): void {
  const props = keyframed(paint, clock.local)
  const { a, b } = ctx.getTransform()
  const source = (ctx as Layer).canvas
  const { width, height } = source
  const output = media.shader?.(paint, {
    source,
    picture,
    width,
    height,
    time: clock.u,
    sourceTime: clock.local,
    duration: clock.duration,
    // Those of a grade are many, and not always asked for.
    get uniforms() {
      return gpuUniforms(paint.tag, props, Math.hypot(a, b))
    },
  })
  const reason = media.shader ? media.shaderError?.(paint) : "This renderer cannot run shaders."
  scoped(ctx, () => {
    ctx.resetTransform()
    setMix(ctx, props.opacity, props.blendMode)
    if (reason) drawFailure(ctx, reason, width, height)
    else if (output) replacePixels(ctx, output, width, height)
  })
}

/** Without a blend mode the paint has seen all pixels and stands for them, transparent ones included. */
function replacePixels(ctx: Canvas2D, output: ShaderOutput, width: number, height: number): void {
  const isReplaced = ctx.globalCompositeOperation === "source-over"
  const isAll = isReplaced && ctx.globalAlpha === 1
  if (output instanceof ImageData) {
    if (isAll) {
      ctx.putImageData(output, 0, 0)
      return
    }
    const layer = takeLayer(ctx, width, height)
    layer.putImageData(output, 0, 0)
    replacePixels(ctx, layer.canvas, width, height)
    releaseLayer(layer)
    return
  }
  if (isAll) ctx.globalCompositeOperation = "copy"
  else if (isReplaced) {
    ctx.globalCompositeOperation = "destination-out"
    ctx.fillStyle = "#000000"
    ctx.fillRect(0, 0, width, height)
    ctx.globalCompositeOperation = "lighter"
  }
  ctx.drawImage(output, 0, 0)
}

/** Says on the picture itself why a paint can't draw, so that no preview is quietly wrong. */
function drawFailure(ctx: Canvas2D, reason: string, width: number, height: number): void {
  const size = Math.max(10, Math.min(height / 4, width / 40))
  ctx.globalAlpha = 1
  ctx.globalCompositeOperation = "source-over"
  ctx.fillStyle = FAILED
  ctx.fillRect(0, 0, width, height)
  ctx.fillStyle = "#FFFFFF"
  ctx.font = `${size}px sans-serif`
  ctx.textAlign = "left"
  ctx.textBaseline = "top"
  const lines: string[] = []
  for (const word of reason.split(/\s+/)) {
    const longer = lines.length > 0 ? `${lines.at(-1)} ${word}` : word
    if (lines.length > 0 && ctx.measureText(longer).width <= width - size) lines[lines.length - 1] = longer
    else lines.push(word)
  }
  for (const [i, line] of lines.entries()) ctx.fillText(line, size / 2, size / 2 + i * 1.25 * size)
}
