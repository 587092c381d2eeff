// Layers: canvases as large as the target that things are drawn on off to the side, to come back as one picture.

import { type Canvas2D, type Drawing, newCanvas } from "../drawing"

export type Layer = CanvasRenderingContext2D

/** New canvases of full size for every node of every frame would cost more than what is drawn on them. */
const KEPT = 12
const kept: Layer[] = []

/** An empty canvas. Give it back with `releaseLayer`. */
export function takeLayer(width: number, height: number): Layer {
  const fitting = kept.findLastIndex(({ canvas }) => canvas.width === width && canvas.height === height)
  const [layer] = fitting >= 0 ? kept.splice(fitting, 1) : kept.splice(-1)
  if (!layer) return newCanvas(width, height)
  if (fitting >= 0) layer.reset()
  else Object.assign(layer.canvas, { width, height })
  return layer
}

export function releaseLayer(layer: Layer): void {
  if (kept.length < KEPT) kept.push(layer)
}

/** Draws on a new layer of the target's size, under the target's transform. */
export function drawOnLayer(drawing: Drawing, draw: () => void): Layer {
  const { ctx } = drawing
  const layer = takeLayer(ctx.canvas.width, ctx.canvas.height)
  layer.setTransform(ctx.getTransform())
  drawInto(drawing, layer, draw)
  return layer
}

/** Everything that `draw` draws goes to the layer in place of the target. */
export function drawInto(drawing: Drawing, layer: Layer, draw: () => void): void {
  const target = drawing.ctx
  drawing.ctx = layer
  try {
    draw()
  } finally {
    drawing.ctx = target
  }
}

/** Draws on a layer and puts it on the target as a whole, under the target's alpha and blend mode. */
export function drawAsOne(drawing: Drawing, draw: () => void, filter?: string): void {
  const layer = drawOnLayer(drawing, draw)
  composite(drawing.ctx, layer, { filter })
  releaseLayer(layer)
}

export interface Compositing {
  operation?: GlobalCompositeOperation
  filter?: string
  /** In place of the target's own. */
  alpha?: number
}

/** Puts a layer on the target, pixel on pixel. */
export function composite(target: Canvas2D, layer: Layer, { operation, filter, alpha }: Compositing = {}): void {
  target.save()
  target.resetTransform()
  if (operation) target.globalCompositeOperation = operation
  if (filter) target.filter = filter
  if (alpha !== undefined) target.globalAlpha = alpha
  target.drawImage(layer.canvas, 0, 0)
  target.restore()
}
