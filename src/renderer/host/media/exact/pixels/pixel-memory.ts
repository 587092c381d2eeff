import type { Pixels } from "./pixels"

/** Eight frames at 1080p; of larger ones at least what a single frame takes. */
const MOST_BYTES = 72 << 20
const FEWEST = 2

/** Memory of earlier frames, of this film or the last one: to fill fresh memory takes longer than to decode. */
export class PixelMemory {
  readonly #spares: Pixels["data"][] = []

  keep(memory: readonly Pixels["data"][]): void {
    const spares = this.#spares
    spares.push(...memory)
    const bytes = () => spares.reduce((sum, { byteLength }) => sum + byteLength, 0)
    while (spares.length > FEWEST && bytes() > MOST_BYTES) spares.shift()
  }

  readonly take = (size: number): Pixels["data"] => {
    const at = this.#spares.findLastIndex(({ length }) => length === size)
    return at < 0 ? new Int32Array(size) : this.#spares.splice(at, 1)[0]!
  }
}
