// Pictures that the worker makes, none of which is ever on screen.

export type Picture = OffscreenCanvasRenderingContext2D

export function newPicture(width: number, height: number): Picture {
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)))
  // Every picture is read back, which takes many times as long from a graphics card.
  return canvas.getContext("2d", { willReadFrequently: true })!
}

/** A copy of another size. */
export function scaledTo({ canvas }: Picture, width: number, height: number): Picture {
  const copy = newPicture(width, height)
  copy.imageSmoothingQuality = "high"
  copy.drawImage(canvas, 0, 0, width, height)
  return copy
}

export async function toPng({ canvas }: Picture): Promise<Uint8Array> {
  const blob = await canvas.convertToBlob({ type: "image/png" })
  return new Uint8Array(await blob.arrayBuffer())
}

export function decodePng(png: Uint8Array): Promise<ImageBitmap> {
  return createImageBitmap(new Blob([png as Uint8Array<ArrayBuffer>]))
}
