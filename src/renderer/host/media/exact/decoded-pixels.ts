import { MARGIN, type OpenPass, openPass, PAGE_BYTES } from "../../../../shared/pixel-pass"
import { PASS } from "./decoded-pixels-pass"
import type { Pixels, Room } from "./pixels"

interface Pass {
  rows(...numbers: number[]): void
}

/** The shares of red and blue in brightness, by the name of the colours. */
const SHARES: Partial<Record<string, readonly [red: number, blue: number]>> = {
  smpte170m: [0.299, 0.114],
  bt470bg: [0.299, 0.114],
  bt709: [0.2126, 0.0722],
  "bt2020-ncl": [0.2627, 0.0593],
}

/**
 * Turns decoded frames into pixels. The browser could do that, too, but it makes blue too pale: it takes the same factor
 * for all kinds of colours, and a blue of 250 comes out as 237.
 */
export class DecodedPixels {
  readonly #pass: OpenPass<Pass> = openPass<Pass>(PASS, PAGE_BYTES)

  /** The frame, or half as wide and high the mean of every four pixels. */
  async read(frame: VideoFrame, isHalf: boolean, room: Room): Promise<Pixels> {
    if (frame.format !== "I420") throw new Error(`The browser decodes it to ${frame.format}.`)
    const { memory, rows } = this.#pass
    const { width: across, height: down } = frame.visibleRect!
    const [width, height] = isHalf ? [across >> 1, down >> 1] : [across, down]
    const planes = frame.allocationSize()
    const first = Math.ceil((planes + MARGIN) / 16) * 16
    const second = first + 4 * width + MARGIN
    const missing = second + 4 * width + MARGIN - memory.buffer.byteLength
    if (missing > 0) memory.grow(Math.ceil(missing / PAGE_BYTES))
    const layout = await frame.copyTo(new Uint8Array(memory.buffer, 0, planes))
    const [light, blue, red] = layout as [PlaneLayout, PlaneLayout, PlaneLayout]
    const factors = factorsOf(frame.colorSpace)
    const data = room(width * height)
    const [upper, lower] = [new Int32Array(memory.buffer, first, width), new Int32Array(memory.buffer, second, width)]
    for (let y = 0; y + Number(isHalf) < down; y += 2) {
      const above = light.offset + y * light.stride
      const below = y + 1 < down ? above + light.stride : above
      const colours = y >> 1
      const [blues, reds] = [blue.offset + colours * blue.stride, red.offset + colours * red.stride]
      rows(above, below, blues, reds, first, second, width, Number(isHalf), ...factors)
      // Copied while the processor has them at hand: all rows at once would take as long again.
      data.set(upper, (isHalf ? colours : y) * width)
      if (!isHalf && below !== above) data.set(lower, (y + 1) * width)
    }
    return { width, height, data }
  }
}

/** What black is, and the factors of the pass: that of brightness in 16,384ths, those of colours in 8,192ths. */
function factorsOf({ matrix, fullRange }: VideoColorSpace): number[] {
  const [ofRed, ofBlue] = SHARES[matrix ?? ""] ?? SHARES.bt709!
  const ofGreen = 1 - ofRed - ofBlue
  const [black, light, colour] = fullRange ? [0, 1, 1] : [16, 255 / 219, 255 / 224]
  const [red, blue] = [colour * (2 - 2 * ofRed), colour * (2 - 2 * ofBlue)]
  const ofColours = [red, (red * ofRed) / ofGreen, (blue * ofBlue) / ofGreen, blue]
  return [black, Math.round(light * 16_384), ...ofColours.map((factor) => Math.round(factor * 8192))]
}
