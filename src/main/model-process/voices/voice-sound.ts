/** The silence between two paragraphs that a voice reads. */
export const PARAGRAPH_PAUSE_S = 0.6

/** Raises a voice, or lowers it, until its loudest sample is at a level in dBFS. */
export function peakNormalize(samples: Float32Array, peakDb = -1): Float32Array {
  const peak = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
  const gain = 10 ** (peakDb / 20) / peak
  return peak === 0 ? samples : samples.map((sample) => sample * gain)
}
