// Sounds are recognized in windows of two seconds.

const WINDOW_S = 2
/** The model takes down the whole process when it hears less. */
const MIN_WINDOW_S = 0.5

/** From and to which sample each window reaches. A short rest joins the window before it. */
export function listenRanges(length: number, rate: number): [from: number, to: number][] {
  const size = Math.round(WINDOW_S * rate)
  const ranges: [number, number][] = []
  for (let from = 0; from < length; from += size) ranges.push([from, Math.min(from + size, length)])
  const last = ranges.at(-1)
  if (last && ranges.length > 1 && last[1] - last[0] < Math.round(MIN_WINDOW_S * rate)) {
    ranges.pop()
    ranges.at(-1)![1] = length
  }
  return ranges
}

export function padForModel(samples: Float32Array, rate: number): Float32Array {
  const least = Math.round(MIN_WINDOW_S * rate)
  if (samples.length >= least) return samples
  const padded = new Float32Array(least)
  padded.set(samples)
  return padded
}
