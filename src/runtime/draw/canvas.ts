export type Canvas2D = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** A canvas to draw scenes on. An offscreen one would do, but the edges of its clips are jagged. */
export function newCanvas(
  width: number,
  height: number,
  settings?: CanvasRenderingContext2DSettings,
): CanvasRenderingContext2D {
  const canvas = document.createElement("canvas")
  return Object.assign(canvas, { width, height }).getContext("2d", settings)!
}

/** What `draw` changes about the canvas's state lasts no longer than it, also when a provider throws. */
export function scoped(ctx: Canvas2D, draw: () => void): void {
  ctx.save()
  try {
    draw()
  } finally {
    ctx.restore()
  }
}
