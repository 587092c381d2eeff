// The size of the canvas that a project draws into.

import type { SceneNode, SurfaceCanvas } from "./node"

/** The box that each canvas was last sized to. */
const boxes = new WeakMap<SurfaceCanvas, string>()

/**
 * Sizes a surface's canvas to its box, only when the box changed: setting a canvas's size clears it, and a project may
 * have chosen a sharper size of its own.
 */
export function syncSurfaceSize(node: SceneNode, width: number, height: number): void {
  const w = Math.max(1, Math.round(width))
  const h = Math.max(1, Math.round(height))
  if (node.world?.surfaceBox) {
    node.world.surfaceBox(node, w, h)
    return
  }
  const canvas = node.element
  if (!canvas || boxes.get(canvas) === `${w}x${h}`) return
  boxes.set(canvas, `${w}x${h}`)
  if (canvas.width !== w) canvas.width = w
  if (canvas.height !== h) canvas.height = h
}

/** Takes the canvas's present size as its box, so that drawing at that box leaves it alone. */
export function recordSurfaceBox(canvas: SurfaceCanvas): void {
  boxes.set(canvas, `${canvas.width}x${canvas.height}`)
}
