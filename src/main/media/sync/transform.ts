import { inSlices } from "./slices"

/** A list of complex numbers; its length is a power of two. */
interface Complex {
  re: Float64Array
  im: Float64Array
}

/** The discrete Fourier transform, in place. For the way back, swap `re` and `im` and divide by the length. */
export async function transform({ re, im }: Complex): Promise<void> {
  const n = re.length
  // Every value moves to the place whose number has the same bits in reverse; `j` counts up in that order.
  let j = 0
  await inSlices(0, n, (from, to) => {
    for (let i = from; i < to; i++) {
      if (i < j) {
        swap(re, i, j)
        swap(im, i, j)
      }
      let bit = n / 2
      for (; j & bit; bit >>= 1) j ^= bit
      j |= bit
    }
  })

  const cos = new Float64Array(n / 2)
  const sin = new Float64Array(n / 2)
  await inSlices(0, n / 2, (from, to) => {
    for (let k = from; k < to; k++) {
      cos[k] = Math.cos((2 * Math.PI * k) / n)
      sin[k] = -Math.sin((2 * Math.PI * k) / n)
    }
  })

  for (let half = 1; half < n; half *= 2) {
    const step = n / (2 * half)
    // Pair p of n / 2 lies in block p / half, at p % half.
    await inSlices(0, n / 2, (from, to) => {
      for (let p = from; p < to; p++) {
        const at = p & (half - 1)
        const i = 2 * (p - at) + at
        const j = i + half
        const [c, s] = [cos[at * step]!, sin[at * step]!]
        const oddRe = re[j]! * c - im[j]! * s
        const oddIm = re[j]! * s + im[j]! * c
        re[j] = re[i]! - oddRe
        im[j] = im[i]! - oddIm
        re[i]! += oddRe
        im[i]! += oddIm
      }
    })
  }
}

function swap(list: Float64Array, i: number, j: number): void {
  const value = list[i]!
  list[i] = list[j]!
  list[j] = value
}
