// The thread that counts frames for the scopes, so that playback never waits for them.

import { type Color, type Counts, countVectors, countWaveform, paint } from "./counting"
import type { CountAnswer, CountRequest } from "./traces"

const LUMA_GREEN: Color = [0.55, 1, 0.7]
const PALE_MINT: Color = [0.78, 1, 0.84]

/**
 * Kept from frame to frame, and replaced only when the size changes.
 */
let reading = new OffscreenCanvas(1, 1)

self.onmessage = async ({ data: { id, frame } }: MessageEvent<CountRequest>) => {
  try {
    const pixels = pixelsOf(frame)
    const waveform = await picture(countWaveform(pixels), LUMA_GREEN, false)
    const vectorscope = await picture(countVectors(pixels), PALE_MINT, true)
    // The bitmaps are moved, not copied, so this thread can't use them afterwards.
    answer({ id, traces: { waveform, vectorscope } }, [waveform, vectorscope])
  } catch (error) {
    console.error("A frame could not be counted for the scopes.", error)
    // An answer without traces still tells the asker that this count is over, so it can go on to
    // the next frame.
    answer({ id })
  } finally {
    // The bitmap's memory is given back whether or not the count worked.
    frame.close()
  }
}

const answer = (message: CountAnswer, handedOver: Transferable[] = []) =>
  self.postMessage(message, { transfer: handedOver })

function pixelsOf(frame: ImageBitmap): ImageData {
  const { width, height } = frame
  if (reading.width !== width || reading.height !== height) reading = new OffscreenCanvas(width, height)
  const ctx = reading.getContext("2d", { willReadFrequently: true })!
  // Without this, the last frame would show through where the new one is transparent.
  ctx.clearRect(0, 0, width, height)
  ctx.drawImage(frame, 0, 0)
  return ctx.getImageData(0, 0, width, height)
}

function picture(counts: Counts, color: Color, glows: boolean): Promise<ImageBitmap> {
  const pixels = paint(counts, color, glows)
  // A page's image data holds colours that aren't scaled by their alpha.
  for (let i = 0; i < pixels.length; i += 4) {
    const alpha = pixels[i + 3]!
    // A red of 28 at an alpha of 51 becomes 140, which is 0.55 of 255 again. Cells without alpha
    // are skipped, as they would divide by zero.
    if (alpha > 0) for (let c = i; c < i + 3; c++) pixels[c] = (pixels[c]! * 255) / alpha
  }
  return createImageBitmap(new ImageData(pixels as Uint8ClampedArray<ArrayBuffer>, counts.columns, counts.rows))
}
