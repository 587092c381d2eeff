// Layers: canvases that things are drawn on off to the side, to come back as one picture. They are as large as the target,
// or reach beyond it on all sides where a blur carries in what lies there.

import { type Canvas2D, newCanvas } from "../canvas"
import type { Drawing } from "../drawing"

export type Layer = CanvasRenderingContext2D

/** New canvases of full size for every node of every frame would cost more than what is drawn on them. */
const KEPT = 12
const kept: Layer[] = []

/**
 * An empty canvas that is kept where its target is. From one kind of memory to the other each frame would take longer than
 * to draw it. Give it back with `releaseLayer`.
 */
export function takeLayer(target: Canvas2D, width: number, height: number): Layer {
  const willReadFrequently = isRead(target)
  const fits = (layer: Layer) => isRead(layer) === willReadFrequently
  const fitting = kept.findLastIndex((layer) => {
    return fits(layer) && layer.canvas.width === width && layer.canvas.height === height
  })
  const found = fitting >= 0 ? fitting : kept.findLastIndex(fits)
  const [layer] = found >= 0 ? kept.splice(found, 1) : []
  if (!layer) return newCanvas(width, height, { willReadFrequently })
  if (fitting >= 0) layer.reset()
  else Object.assign(layer.canvas, { width, height })
  return layer
}

const isRead = (ctx: Canvas2D) =>
  "getContextAttributes" in ctx && ctx.getContextAttributes().willReadFrequently === true

export function releaseLayer(layer: Layer): void {
  kept.push(layer)
  if (kept.length > KEPT) kept.shift()
}

/** An empty layer over the target, under the target's transform. `margin` is how far it reaches beyond, in pixels. */
export function layerOver(target: Canvas2D, margin = 0): Layer {
  const { width, height } = target.canvas
  const layer = takeLayer(target, width + 2 * margin, height + 2 * margin)
  layer.setTransform(shifted(target.getTransform(), margin))
  return layer
}

/** Draws on a new layer over the target. */
export function drawOnLayer(drawing: Drawing, draw: () => void, margin = 0): Layer {
  const layer = layerOver(drawing.ctx, margin)
  drawing.margin += margin
  try {
    drawInto(drawing, layer, draw)
  } finally {
    drawing.margin -= margin
  }
  return layer
}

/** The same way to pixels that lie so much further from the corner. */
export const shifted = (toDevice: DOMMatrix, by: number) =>
  by === 0 ? toDevice : new DOMMatrix().translate(by, by).multiply(toDevice)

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
export function drawAsOne(drawing: Drawing, draw: () => void): void {
  const layer = drawOnLayer(drawing, draw)
  composite(drawing.ctx, layer)
  releaseLayer(layer)
}

export interface Compositing {
  operation?: GlobalCompositeOperation
  filter?: string
  /** In place of the target's own. */
  alpha?: number
}

/** Puts a layer on the target, pixel on pixel and middle on middle. */
export function composite(target: Canvas2D, layer: Layer, { operation, filter, alpha }: Compositing = {}): void {
  target.save()
  target.resetTransform()
  if (operation) target.globalCompositeOperation = operation
  if (filter) target.filter = filter
  if (alpha !== undefined) target.globalAlpha = alpha
  const { width, height } = layer.canvas
  target.drawImage(layer.canvas, (target.canvas.width - width) / 2, (target.canvas.height - height) / 2)
  target.restore()
}
