/**
 * The randomness of one sound: xoshiro128**, seeded with a number. A sound draws from it in a fixed order, so the seed
 * decides every sample.
 */
export class Rng {
  readonly #state: Uint32Array
  /** Normal values come in pairs; this one waits for its turn. */
  #spare: number | null = null

  constructor(seed: number) {
    let z = seed >>> 0 || 1
    this.#state = Uint32Array.from({ length: 4 }, () => {
      z = (z + 0x9e3779b9) >>> 0
      let word = Math.imul(z ^ (z >>> 16), 0x21f0aaad)
      word = Math.imul(word ^ (word >>> 15), 0x735a2d97)
      return word ^ (word >>> 15)
    })
    if (this.#state.every((word) => word === 0)) this.#state[0] = 1
  }

  /** From 0 up to 1. */
  next(): number {
    const s = this.#state
    const drawn = Math.imul(rotated(Math.imul(s[1]!, 5), 7), 9) >>> 0
    const shifted = s[1]! << 9
    s[2]! ^= s[0]!
    s[3]! ^= s[1]!
    s[1]! ^= s[2]!
    s[0]! ^= s[3]!
    s[2]! ^= shifted
    s[3] = rotated(s[3]!, 11)
    return drawn / 2 ** 32
  }

  range(low: number, high: number): number {
    return low + (high - low) * this.next()
  }

  /** Around 0, with a variance of 1. */
  normal(): number {
    if (this.#spare !== null) {
      const spare = this.#spare
      this.#spare = null
      return spare
    }
    for (;;) {
      const u = 2 * this.next() - 1
      const v = 2 * this.next() - 1
      const s = u * u + v * v
      if (s >= 1 || s === 0) continue
      const stretch = Math.sqrt((-2 * Math.log(s)) / s)
      this.#spare = v * stretch
      return u * stretch
    }
  }
}

const rotated = (word: number, by: number) => (word << by) | (word >>> (32 - by))
