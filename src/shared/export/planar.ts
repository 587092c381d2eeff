// Video keeps one brightness for each pixel and one colour for every four. Frames that reach the encoder in that form are
// less than half as large, and it has nothing left to convert.

/** How the bytes of a frame lie, by ffmpeg's names. */
export type PixelFormat = "rgba" | "yuv420p"

export const planarBytes = (width: number, height: number) => (width * height * 3) / 2

/**
 * Turns opaque pixels, red in the lowest byte of each, into the colours of high-definition video in the range of
 * television. Both sides are even. All factors are in 65,536ths.
 */
export function toPlanar(pixels: Uint32Array, width: number, height: number, planar: Uint8Array): void {
  let blue = width * height
  let red = blue + blue / 4
  for (let y = 0; y < height; y += 2) {
    let above = y * width
    let below = above + width
    for (const end = below; above < end; above += 2, below += 2) {
      const a = pixels[above]!
      const b = pixels[above + 1]!
      const c = pixels[below]!
      const d = pixels[below + 1]!
      planar[above] = brightness(a)
      planar[above + 1] = brightness(b)
      planar[below] = brightness(c)
      planar[below + 1] = brightness(d)
      const r = (a & 255) + (b & 255) + (c & 255) + (d & 255)
      const g = ((a >> 8) & 255) + ((b >> 8) & 255) + ((c >> 8) & 255) + ((d >> 8) & 255)
      const bl = ((a >> 16) & 255) + ((b >> 16) & 255) + ((c >> 16) & 255) + ((d >> 16) & 255)
      planar[blue++] = (-6596 * r - 22_189 * g + 28_785 * bl + MIDDLE) >> 18
      planar[red++] = (28_785 * r - 26_146 * g - 2639 * bl + MIDDLE) >> 18
    }
  }
}

/** Colours count from 128, for the sum of four pixels and rounded. */
const MIDDLE = (128.5 * 4) << 16

const brightness = (pixel: number) =>
  (11_966 * (pixel & 255) + 40_254 * ((pixel >> 8) & 255) + 4064 * ((pixel >> 16) & 255) + 16.5 * 65_536) >> 16
