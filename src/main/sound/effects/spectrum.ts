import { Fft } from "../fft"

/** The power of each frequency of a sound up to half its rate; it is filled with silence to a power of two. */
export function spectrumPower(sound: ArrayLike<number>): Float64Array {
  const length = 2 ** Math.ceil(Math.log2(sound.length))
  const re = Float64Array.from({ length }, (_, i) => sound[i] ?? 0)
  const im = new Float64Array(length)
  new Fft(length).transform(re, im)
  return re.subarray(0, length / 2).map((value, bin) => value ** 2 + im[bin]! ** 2)
}
