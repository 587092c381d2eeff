import { openPlanarPass, type PlanarPass } from "../../../../../shared/export/planar"
import { MARGIN, type OpenPass, openPass, PAGE_BYTES } from "../../../../../shared/pixel-pass"
import { PASS } from "./decoded-pixels-pass"
import type { Pixels, Room } from "./pixels"

interface Pass {
  rows(...numbers: number[]): void
}

/** So many pixels of a row are worked on at once. */
export const PASS_STEP = 8

export const isReadable = ({ format }: VideoFrame) => format === "I420"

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
  #planar: PlanarPass | undefined

  /** The frame, or half as wide and high the mean of every four pixels. Blue and red may change places. */
  async read(frame: VideoFrame, isHalf: boolean, room: Room, isBlueFirst = false): Promise<Pixels> {
    const { width, height, upper, lower, makeRows } = await this.#open(frame, isHalf, isBlueFirst)
    const data = room(width * height)
    for (let y = 0; y < height; y += 2) {
      makeRows(y)
      // Copied while the processor has them at hand: all rows at once would take as long again.
      data.set(upper, y * width)
      if (y + 1 < height) data.set(lower, (y + 1) * width)
    }
    return { width, height, data }
  }

  /**
   * What an encoder would get of the drawn picture, without ever holding more than two rows of it. Both sides are even, and
   * the rows are as wide as whole steps of the pass.
   */
  async readPlanes(frame: VideoFrame, isHalf: boolean, planes: Uint8Array): Promise<void> {
    if (!isHalf && isReadable(frame) && hasEncoderColours(frame)) {
      await frame.copyTo(planes)
      return
    }
    const { width, height, upper, behind, makeRows } = await this.#open(frame, isHalf, true)
    const { memory } = this.#pass
    this.#planar ??= openPlanarPass(memory)
    const [light, blue, red] = [0, 2, 3].map((rows) => behind + rows * (width + MARGIN)) as [number, number, number]
    const lights = new Uint8Array(memory.buffer, light, 2 * width)
    const [blues, reds] = [blue, red].map((at) => new Uint8Array(memory.buffer, at, width / 2)) as [
      Uint8Array,
      Uint8Array,
    ]
    const [firstBlue, firstRed] = [width * height, (width * height * 5) / 4]
    for (let y = 0; y < height; y += 2) {
      makeRows(y)
      this.#planar.planes(upper.byteOffset, width, 2, light, blue, red)
      planes.set(lights, y * width)
      planes.set(blues, firstBlue + (y * width) / 4)
      planes.set(reds, firstRed + (y * width) / 4)
    }
  }

  /** `makeRows` turns two rows of the picture into pixels, from an even one on. */
  async #open(frame: VideoFrame, isHalf: boolean, isBlueFirst: boolean) {
    if (!isReadable(frame)) throw new Error(`The browser decodes it to ${frame.format}.`)
    const { memory, rows } = this.#pass
    const { width: across, height: down } = frame.visibleRect!
    const [width, height] = isHalf ? [across >> 1, down >> 1] : [across, down]
    const planes = frame.allocationSize()
    const first = Math.ceil((planes + MARGIN) / 16) * 16
    // Rows of whole steps can follow each other without a gap.
    const second = first + 4 * width + (width % PASS_STEP === 0 ? 0 : MARGIN)
    const behind = second + 4 * width + MARGIN
    const missing = behind + 4 * (width + MARGIN) - memory.buffer.byteLength
    if (missing > 0) memory.grow(Math.ceil(missing / PAGE_BYTES))
    const layout = await frame.copyTo(new Uint8Array(memory.buffer, 0, planes))
    const [light, ...colours] = layout as [PlaneLayout, PlaneLayout, PlaneLayout]
    const [black, gain, ...gains] = factorsOf(frame.colorSpace) as [number, number, ...number[]]
    // Both are worked out alike, so each can take the other's place.
    const [blue, red] = (isBlueFirst ? colours.toReversed() : colours) as [PlaneLayout, PlaneLayout]
    const factors = [Number(isHalf), black, gain, ...(isBlueFirst ? gains.toReversed() : gains)]
    const make = (y: number, above: number, below: number, to: number) => {
      const [blues, reds] = [blue.offset + y * blue.stride, red.offset + y * red.stride]
      rows(
        light.offset + above * light.stride,
        light.offset + below * light.stride,
        blues,
        reds,
        to,
        second,
        width,
        ...factors,
      )
    }
    return {
      ...{ width, height, behind },
      upper: new Int32Array(memory.buffer, first, width),
      lower: new Int32Array(memory.buffer, second, width),
      makeRows(y: number): void {
        if (isHalf) {
          make(y, 2 * y, 2 * y + 1, first)
          if (y + 1 < height) make(y + 1, 2 * y + 2, 2 * y + 3, second)
        } else make(y >> 1, y, Math.min(y + 1, down - 1), first)
      },
    }
  }
}

/** Drawing such a frame would change nothing that a screen shows. */
const hasEncoderColours = ({ colorSpace: { matrix, fullRange } }: VideoFrame) =>
  !fullRange && sharesOf(matrix) === SHARES.bt709

const sharesOf = (matrix: string | null) => SHARES[matrix ?? ""] ?? SHARES.bt709!

/** What black is, and the factors of the pass: that of brightness in 16,384ths, those of colours in 8,192ths. */
function factorsOf({ matrix, fullRange }: VideoColorSpace): number[] {
  const [ofRed, ofBlue] = sharesOf(matrix)
  const ofGreen = 1 - ofRed - ofBlue
  const [black, light, colour] = fullRange ? [0, 1, 1] : [16, 255 / 219, 255 / 224]
  const [red, blue] = [colour * (2 - 2 * ofRed), colour * (2 - 2 * ofBlue)]
  const ofColours = [red, (red * ofRed) / ofGreen, (blue * ofBlue) / ofGreen, blue]
  return [black, Math.round(light * 16_384), ...ofColours.map((factor) => Math.round(factor * 8192))]
}
