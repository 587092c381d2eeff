import type { Picture } from "../picture"

/**
 * Gives a function that reads a picture as red, green, blue and opacity, from top to bottom. The memory is used again for
 * each frame: to fill fresh memory takes longer than all the rest.
 */
export function pixelReader(picture: Picture, isOpaque: boolean): () => Promise<Uint8Array> | Uint8Array {
  const { canvas } = picture
  const { width, height } = canvas
  if (!isOpaque) return () => new Uint8Array(picture.getImageData(0, 0, width, height).data.buffer)
  const pixels = new Uint8Array(width * height * 4)
  return async () => {
    // Its colours are multiplied by their opacity, which changes nothing where all is opaque.
    const frame = new VideoFrame(canvas, { timestamp: 0 })
    try {
      await frame.copyTo(pixels, { format: "RGBA" })
    } finally {
      frame.close()
    }
    return pixels
  }
}
