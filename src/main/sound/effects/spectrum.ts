/** The power of each frequency of a sound up to half its rate; it is filled with silence to a power of two. */
export function spectrumPower(sound: ArrayLike<number>): Float64Array {
  const length = 2 ** Math.ceil(Math.log2(sound.length))
  let [re, im] = [Float64Array.from({ length }, (_, i) => sound[i] ?? 0), new Float64Array(length)]
  let [nextRe, nextIm] = [new Float64Array(length), new Float64Array(length)]
  // Each pass joins pairs of shorter spectra and writes them in order, so nothing has to be sorted afterwards.
  for (let half = 1; half < length; half *= 2) {
    const pairs = length / (2 * half)
    for (let k = 0; k < half; k++) {
      const cos = Math.cos((-Math.PI * k) / half)
      const sin = Math.sin((-Math.PI * k) / half)
      for (let pair = 0; pair < pairs; pair++) {
        const even = k * 2 * pairs + pair
        const odd = even + pairs
        const oddRe = re[odd]! * cos - im[odd]! * sin
        const oddIm = re[odd]! * sin + im[odd]! * cos
        const low = k * pairs + pair
        const high = low + half * pairs
        nextRe[low] = re[even]! + oddRe
        nextIm[low] = im[even]! + oddIm
        nextRe[high] = re[even]! - oddRe
        nextIm[high] = im[even]! - oddIm
      }
    }
    ;[re, im, nextRe, nextIm] = [nextRe, nextIm, re, im]
  }
  return re.subarray(0, length / 2).map((value, bin) => value ** 2 + im[bin]! ** 2)
}
