/** Gives a canvas as many pixels as the screen has there, empty, to be drawn on in pixels of the page. */
export function sharpContext(canvas: HTMLCanvasElement, width: number, height: number): CanvasRenderingContext2D {
  const density = devicePixelRatio || 1
  const [across, down] = [Math.round(width * density), Math.round(height * density)]
  // Setting a size costs, even the same one.
  if (canvas.width !== across) canvas.width = across
  if (canvas.height !== down) canvas.height = down
  const ctx = canvas.getContext("2d")!
  ctx.setTransform(density, 0, 0, density, 0, 0)
  ctx.clearRect(0, 0, width, height)
  return ctx
}
