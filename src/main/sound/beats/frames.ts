// Short stretches of sound, faded in and out, ready to be transformed.

/** The fades of a stretch. */
export function hann(size: number): Float64Array {
  return Float64Array.from({ length: size }, (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / size))
}

/** Fills a spectrum's arrays with the stretch around a sample; beyond the sound there is silence. */
export function loadFrame(
  samples: Float32Array,
  centre: number,
  window: Float64Array,
  re: Float64Array,
  im: Float64Array,
  gain = 1,
): void {
  const start = centre - Math.floor(window.length / 2)
  for (let i = 0; i < window.length; i++) re[i] = (samples[start + i] ?? 0) * gain * window[i]!
  im.fill(0)
}
