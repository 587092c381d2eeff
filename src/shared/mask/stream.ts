// One field as a stream of bytes: how many cells are certainly outside, how many certainly inside, how many are neither
// and these cells themselves, over and over until the grid is covered.

import { INSIDE, OUTSIDE } from "./field"

/** A list of bytes that grows. */
export class ByteList {
  #bytes = new Uint8Array(16_384)
  length = 0

  get bytes(): Uint8Array {
    return this.#bytes.subarray(0, this.length)
  }

  append(bytes: ArrayLike<number>): void {
    const needed = this.length + bytes.length
    if (needed > this.#bytes.length) {
      const larger = new Uint8Array(Math.max(needed, 2 * this.#bytes.length))
      larger.set(this.bytes)
      this.#bytes = larger
    }
    this.#bytes.set(bytes, this.length)
    this.length = needed
  }
}

export function writeField(field: Int8Array, into: ByteList): void {
  let cell = 0
  const runOf = (isInRun: (value: number) => boolean) => {
    const start = cell
    while (cell < field.length && isInRun(field[cell]!)) cell++
    into.append(countBytes(cell - start))
    return field.subarray(start, cell)
  }
  while (cell < field.length) {
    runOf((value) => value === OUTSIDE)
    if (cell < field.length) runOf((value) => value === INSIDE)
    if (cell < field.length) into.append(runOf((value) => value !== OUTSIDE && value !== INSIDE))
  }
}

/** Fills the field with what the stream says. Whatever a damaged one doesn't say stays outside. */
export function readField(stream: Uint8Array, field: Int8Array): void {
  let at = 0
  const nextCount = () => {
    let count = 0
    for (let factor = 1; at < stream.length; factor *= 128) {
      const byte = stream[at++]!
      if (factor <= 2 ** 53) count += (byte % 128) * factor
      if (byte < 128) return count
    }
    return undefined
  }
  field.fill(OUTSIDE)
  let cell = 0
  while (cell < field.length) {
    cell += nextCount() ?? Infinity
    if (cell >= field.length) return
    const inside = nextCount() ?? 0
    field.fill(INSIDE, cell, cell + inside)
    cell += inside
    if (cell >= field.length) return
    const others = nextCount() ?? Infinity
    const copied = Math.min(others, stream.length - at, field.length - cell)
    field.set(stream.subarray(at, at + copied), cell)
    if (copied < others) return
    at += copied
    cell += copied
  }
}

/** Seven bits a byte, the lowest first. All bytes but the last have their top bit set. */
function countBytes(count: number): number[] {
  const bytes = []
  let rest = count
  for (; rest > 127; rest = Math.floor(rest / 128)) bytes.push((rest % 128) + 128)
  return [...bytes, rest]
}
