// Video keeps one brightness for each pixel and one colour for every four. Frames that reach the encoder in that form are
// less than half as large, and it has nothing left to convert.

import { MARGIN, type OpenPass, openPass } from "../pixel-pass"
import { PASS } from "./planar-pass"

/** How the bytes of a frame lie, by ffmpeg's names. */
export type PixelFormat = "rgba" | "yuv420p"

export interface PlanarPass {
  planes(pixels: number, width: number, height: number, light: number, blue: number, red: number): void
}

/** Works on pixels where they are. */
export const openPlanarPass = (memory: WebAssembly.Memory): PlanarPass => openPass<PlanarPass>(PASS, memory)

/** Turns frames of one size, both sides even, from opaque pixels into planes. */
export class PlanarFrames {
  /** Where the frame's pixels go: blue, green, red and opacity, as browsers hold what they draw. */
  readonly pixels: Uint8Array<ArrayBuffer>
  readonly #pass: OpenPass<PlanarPass>
  readonly #planes: readonly { at: number; bytes: number }[]

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    const size = width * height
    const light = 4 * size + MARGIN
    const blue = light + size + MARGIN
    const red = blue + size / 4 + MARGIN
    this.#planes = [
      { at: light, bytes: size },
      { at: blue, bytes: size / 4 },
      { at: red, bytes: size / 4 },
    ]
    this.#pass = openPass<PlanarPass>(PASS, red + size / 4 + MARGIN)
    this.pixels = new Uint8Array(this.#pass.memory.buffer, 0, 4 * size)
  }

  /** What `pixels` hold now, in a frame of its own or in the memory of an earlier one. */
  planar(spare?: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
    const { memory, planes } = this.#pass
    const [light, blue, red] = this.#planes.map(({ at }) => at) as [number, number, number]
    planes(0, this.width, this.height, light, blue, red)
    const frame = spare ?? new Uint8Array((this.width * this.height * 3) / 2)
    let to = 0
    for (const { at, bytes } of this.#planes) {
      frame.set(new Uint8Array(memory.buffer, at, bytes), to)
      to += bytes
    }
    return frame
  }
}
