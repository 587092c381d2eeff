import { newCanvas } from "../../runtime/draw/canvas"

// Pictures that the worker makes, none of which is ever on screen.

export function newPicture(width: number, height: number): CanvasRenderingContext2D {
  // Every picture is read back, which takes many times as long from a graphics card.
  return newCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)), { willReadFrequently: true })
}

/** A copy of another size. */
export function scaledTo(
  { canvas }: CanvasRenderingContext2D,
  width: number,
  height: number,
): CanvasRenderingContext2D {
  const copy = newPicture(width, height)
  copy.imageSmoothingQuality = "high"
  copy.drawImage(canvas, 0, 0, width, height)
  return copy
}

export async function toPng({ canvas }: CanvasRenderingContext2D): Promise<Uint8Array> {
  const blob = await new Promise<Blob | null>((encoded) => canvas.toBlob(encoded))
  if (!blob) throw new Error("The picture could not be encoded.")
  return new Uint8Array(await blob.arrayBuffer())
}

export function decodePng(png: Uint8Array): Promise<ImageBitmap> {
  return createImageBitmap(new Blob([png as Uint8Array<ArrayBuffer>]))
}
