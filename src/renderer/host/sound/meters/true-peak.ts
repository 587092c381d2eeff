// Between two samples a wave can rise higher than either. This finds how high, at four points for each sample.

const OVERSAMPLE = 4
const TAPS = 24

/** A windowed sinc. Each sample meets four coefficients in a row, one for each of the points. */
const COEFFICIENTS = Float64Array.from({ length: OVERSAMPLE * TAPS }, (_, i) => {
  const x = ((i - (OVERSAMPLE * TAPS) / 2) * Math.PI) / OVERSAMPLE
  const window = 0.5 * (1 - Math.cos((2 * Math.PI * i) / (OVERSAMPLE * TAPS)))
  return (x === 0 ? 1 : Math.sin(x) / x) * window
})

export class TruePeak {
  /** The highest value since the last reset, where 1 is full scale. */
  max = 0
  /** The latest samples, newest first from `#newest` on. Each stands here twice, so that they never wrap. */
  readonly #samples = new Float64Array(2 * TAPS)
  #newest = 0

  push(sample: number): void {
    const [samples, newest] = [this.#samples, (this.#newest || TAPS) - 1]
    this.#newest = newest
    samples[newest] = sample
    samples[newest + TAPS] = sample
    let [a, b, c, d] = [0, 0, 0, 0]
    for (let i = 0, at = 0; i < TAPS; i++, at += OVERSAMPLE) {
      const value = samples[newest + i]!
      a += COEFFICIENTS[at]! * value
      b += COEFFICIENTS[at + 1]! * value
      c += COEFFICIENTS[at + 2]! * value
      d += COEFFICIENTS[at + 3]! * value
    }
    this.max = Math.max(this.max, Math.abs(a), Math.abs(b), Math.abs(c), Math.abs(d))
  }

  reset(): void {
    this.max = 0
    this.#samples.fill(0)
  }
}
