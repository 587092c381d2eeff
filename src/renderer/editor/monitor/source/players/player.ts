/** What shows and sounds in the Source monitor. The monitor's clock says where it is. */
export interface Player {
  /** Stands still at a second. */
  stand(time: number): void
  /** Goes on from a second at that speed, which is below 0 for backwards. Called for each frame. */
  play(time: number, rate: number): void
  /** Draws what shows now over the whole canvas. */
  paint(ctx: CanvasRenderingContext2D): void
  close(): void
}

export interface PlayerOwner {
  /** There is something new to draw. */
  onFrame(): void
  /** It can't be shown, with the reason where one is known. */
  onFail(reason?: string): void
}

export function fill(ctx: CanvasRenderingContext2D, picture: CanvasImageSource): void {
  ctx.drawImage(picture, 0, 0, ctx.canvas.width, ctx.canvas.height)
}
