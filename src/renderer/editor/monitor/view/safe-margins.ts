const BOXES = [
  { share: 0.9, alpha: 120 / 255 },
  { share: 0.8, alpha: 90 / 255 },
]
const CROSS = 8

/** What every screen shows of a picture, and where words are safe. `k` of the drawing's pixels make one on screen. */
export function drawSafeMargins(
  ctx: CanvasRenderingContext2D,
  x: number,
  y: number,
  w: number,
  h: number,
  k: number,
): void {
  ctx.save()
  ctx.lineWidth = k
  for (const { share, alpha } of BOXES) {
    ctx.strokeStyle = `rgb(255 255 255 / ${alpha})`
    ctx.strokeRect(x + (w * (1 - share)) / 2, y + (h * (1 - share)) / 2, w * share, h * share)
  }
  const [middle, centre, reach] = [x + w / 2, y + h / 2, CROSS * k]
  ctx.strokeStyle = "rgb(255 255 255 / 0.47)"
  ctx.beginPath()
  ctx.moveTo(middle - reach, centre)
  ctx.lineTo(middle + reach, centre)
  ctx.moveTo(middle, centre - reach)
  ctx.lineTo(middle, centre + reach)
  ctx.stroke()
  ctx.restore()
}
