/** The forward Fourier transform of one length, a power of two. Its tables are made once, so keep it for many frames. */
export class Fft {
  readonly #reversed: Uint32Array
  readonly #cos: Float64Array
  readonly #sin: Float64Array

  constructor(readonly size: number) {
    const bits = Math.log2(size)
    this.#reversed = new Uint32Array(size)
    for (let i = 1; i < size; i++) this.#reversed[i] = (this.#reversed[i >> 1]! >> 1) | ((i & 1) << (bits - 1))
    this.#cos = Float64Array.from({ length: size / 2 }, (_, i) => Math.cos((2 * Math.PI * i) / size))
    this.#sin = Float64Array.from({ length: size / 2 }, (_, i) => -Math.sin((2 * Math.PI * i) / size))
  }

  /** In place, and without scaling. */
  transform(re: Float64Array, im: Float64Array): void {
    const { size } = this
    const reversed = this.#reversed
    for (let i = 0; i < size; i++) {
      const j = reversed[i]!
      if (j <= i) continue
      const [real, imaginary] = [re[i]!, im[i]!]
      re[i] = re[j]!
      im[i] = im[j]!
      re[j] = real
      im[j] = imaginary
    }
    for (let span = 2; span <= size; span *= 2) this.#join(re, im, span)
  }

  /** Makes one spectrum of each two neighbours. */
  #join(re: Float64Array, im: Float64Array, span: number): void {
    const half = span / 2
    const step = this.size / span
    for (let block = 0; block < this.size; block += span) {
      for (let k = 0; k < half; k++) {
        const a = block + k
        const b = a + half
        const cos = this.#cos[k * step]!
        const sin = this.#sin[k * step]!
        const real = cos * re[b]! - sin * im[b]!
        const imaginary = cos * im[b]! + sin * re[b]!
        re[b] = re[a]! - real
        im[b] = im[a]! - imaginary
        re[a]! += real
        im[a]! += imaginary
      }
    }
  }
}
