/*
 * Fills one frame's planes by one of two paths: unturned, halved at most once and of a width that
 * `PASS_STEP` divides, it is read straight into them; otherwise a picture is made first, blue
 * first, and converted.
 */
import { PlanarFrames } from "../../../../../shared/export/planar"
import { type DecodedPixels, PASS_STEP } from "../pixels/decoded-pixels"
import type { PixelMemory } from "../pixels/pixel-memory"
import { type FilmFrame, pictureOf, pictureSizeOf } from "./film-frame"

/** Films' frames in the form that encoders take, which are spared the way through a picture. Both sides are even. */
export class EncoderPlanes {
  #drawn: PlanarFrames | undefined

  constructor(
    private readonly decoded: DecodedPixels,
    private readonly memory: PixelMemory,
  ) {}

  async of(film: FilmFrame): Promise<Uint8Array<ArrayBuffer>> {
    const { width, height } = pictureSizeOf(film)
    const bytes = (width * height * 3) / 2
    // Taken in units of four bytes, rounded up: 2 × 2 pixels make 6 bytes, so 2 units are taken
    // and the view ends after 6.
    const planes = new Uint8Array(this.memory.take(Math.ceil(bytes / 4)).buffer, 0, bytes)
    if (film.turns === 0 && film.halvings < 2 && width % PASS_STEP === 0) {
      await this.decoded.readPlanes(film.frame, film.halvings > 0, planes)
      return planes
    }
    if (this.#drawn?.width !== width || this.#drawn.height !== height) this.#drawn = new PlanarFrames(width, height)
    const { data } = await pictureOf(film, this.decoded, this.memory, true)
    new Int32Array(this.#drawn.pixels.buffer, 0, data.length).set(data)
    this.memory.keep([data])
    return this.#drawn.planar(planes)
  }
}
