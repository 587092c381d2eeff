// What the model remembers of an object: the frame on which it was shown, and the last frames on which it was found. They
// always fill the same number of rows, so that the thousandth frame costs as much as the second.

/** Frames among the rows. */
export const MEMORY_SLOTS = 7
export const MEMORY_CHANNELS = 64
/** Pointers to the object among the rows: what the model made of it as a whole, frame by frame. */
const POINTER_SLOTS = 16
const POINTER_CHANNELS = 256
const ROWS_PER_POINTER = POINTER_CHANNELS / MEMORY_CHANNELS
const RECENT_LIMIT = POINTER_SLOTS - 1

/** One frame, as it is remembered. */
export interface Memory {
  /** Counts the frames of the tracked span. */
  index: number
  /** The channels of one place after those of another. */
  tokens: Float32Array
  pointer: Float32Array
}

export class MemoryBank {
  #prompted: Memory | undefined
  /** The oldest first. */
  #tracked: Memory[] = []

  get isEmpty(): boolean {
    return this.#prompted === undefined
  }

  /** Begins anew with the frame on which the object was shown. */
  seed(prompted: Memory): void {
    this.#prompted = prompted
    this.#tracked = []
  }

  remember(tracked: Memory): void {
    this.#tracked = [...this.#tracked, tracked].slice(-RECENT_LIMIT)
  }

  /** Forgets all but the frame on which the object was shown. */
  rewind(): void {
    this.#tracked = []
  }

  /** That frame, then the others from the newest back. */
  get #known(): Memory[] {
    return [this.#prompted!, ...this.#tracked.toReversed()]
  }

  /** How far each slot's frame is from this one, as a share of the span. */
  distances(index: number, total: number): Float32Array {
    const span = Math.max(1, Math.min(total, POINTER_SLOTS) - 1)
    return Float32Array.from(this.#pointed(), (frame) => Math.abs(index - frame.index) / span)
  }

  /**
   * The rows and where each belongs. `slotPositions` has an array for each slot by how long ago it was, the last one for
   * the prompted frame; `pointerPositions` those for the distances.
   */
  rows(slotPositions: readonly Float32Array[], pointerPositions: Float32Array) {
    const known = this.#known
    const slotSize = known[0]!.tokens.length
    const size = MEMORY_SLOTS * slotSize + POINTER_SLOTS * POINTER_CHANNELS
    const memory = new Float32Array(size)
    const positions = new Float32Array(size)
    for (let slot = 0; slot < MEMORY_SLOTS; slot++) {
      // Slots without a frame of their own show the newest one again.
      const frame = slot < known.length ? slot : Math.min(1, known.length - 1)
      memory.set(known[frame]!.tokens, slot * slotSize)
      positions.set(slotPositions[frame === 0 ? MEMORY_SLOTS - 1 : frame - 1]!, slot * slotSize)
    }
    for (const [slot, { pointer }] of this.#pointed().entries()) {
      const at = MEMORY_SLOTS * slotSize + slot * POINTER_CHANNELS
      memory.set(pointer, at)
      const position = pointerPositions.subarray(slot * MEMORY_CHANNELS, (slot + 1) * MEMORY_CHANNELS)
      for (let row = 0; row < ROWS_PER_POINTER; row++) positions.set(position, at + row * MEMORY_CHANNELS)
    }
    return { memory, positions, count: size / MEMORY_CHANNELS }
  }

  #pointed(): Memory[] {
    const known = this.#known
    return Array.from({ length: POINTER_SLOTS }, (_, slot) => known[Math.min(slot, known.length - 1)]!)
  }
}
