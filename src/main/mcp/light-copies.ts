// What agents see of pictures that are too large to send: copies in 256 colours, if need be at the size models look at.

import { ffmpeg } from "../media/ffmpeg"
import type { ToolImage } from "./tool"

/** The longest side of a copy, in the order tried: that of a contact sheet, and what photographs and grain fit in. */
const LONGEST_SIDES = [2576, 1568, 1100]

/** The pictures, with a copy in place of each that has more than `maxBytes`, where a copy has fewer. */
export const lightCopies = (
  images: readonly ToolImage[],
  maxBytes: number,
  signal: AbortSignal,
): Promise<ToolImage[]> =>
  Promise.all(images.map((image) => (image.png.length > maxBytes ? lightCopy(image, maxBytes, signal) : image)))

async function lightCopy(image: ToolImage, maxBytes: number, signal: AbortSignal): Promise<ToolImage> {
  for (const side of LONGEST_SIDES) {
    const png = await reduced(image.png, side, signal).catch(() => null)
    if (png && png.length <= maxBytes) return { ...image, png }
  }
  return image
}

function reduced(png: Uint8Array, side: number, signal: AbortSignal): Promise<Buffer> {
  const size = `scale='min(iw,${side})':'min(ih,${side})':force_original_aspect_ratio=decrease:flags=area`
  const colours = "split[a][b];[a]palettegen[p];[b][p]paletteuse=dither=bayer:bayer_scale=4"
  const output = ["-frames:v", "1", "-f", "image2pipe", "-c:v", "png", "pipe:1"]
  return ffmpeg(["-f", "png_pipe", "-i", "pipe:0", "-vf", `${size},${colours}`, ...output], { signal, input: png })
}
