/*
 * Draws film frames into a grid of cells by their index, cropped to fill each cell, then adds the
 * time rulers and encodes the whole as one PNG.
 */
import { filmstripLayout } from "../../../shared/sheet"
import type { FilmstripOrder } from "../../../shared/worker/pictures"
import { decodePng, newPicture, toPng } from "../picture"
import { drawRuler, RULER_HEIGHT } from "./ruler"

/** Frames of a film in rows under rulers, as a PNG. */
export async function filmstrip({
  frames,
  scale,
  aspect,
  secPerCell,
  fps,
  start,
}: FilmstripOrder): Promise<Uint8Array> {
  const { cells, cols, thumbW, thumbH, rowH, width, height } = filmstripLayout(scale, aspect)
  const picture = newPicture(width, height)
  picture.fillRect(0, 0, width, height)
  for (const [i, png] of frames.slice(0, cells).entries()) {
    // The index still counts, so a missing frame leaves its cell black and moves no other.
    if (!png) continue
    const frame = await decodePng(png)
    drawCovering(picture, frame, (i % cols) * thumbW, RULER_HEIGHT + Math.floor(i / cols) * rowH, thumbW, thumbH)
    frame.close()
  }
  drawRuler(picture, { cells, columns: cols, columnWidth: thumbW, rowHeight: rowH, secPerCell, fps, start })
  return toPng(picture)
}

/** Fills the box with the middle of the image. */
function drawCovering(
  picture: CanvasRenderingContext2D,
  image: ImageBitmap,
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  // The larger ratio fills the box both ways and the rest is cut off: a 100 by 200 image in a 50
  // by 50 box gives 0.5, so its middle 100 by 100 is taken, from y 50.
  const scale = Math.max(width / image.width, height / image.height)
  const [w, h] = [width / scale, height / scale]
  picture.drawImage(image, (image.width - w) / 2, (image.height - h) / 2, w, h, x, y, width, height)
}
