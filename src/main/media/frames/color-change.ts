/** From here on, the change from one print to the next is a cut. */
export const CUT = 0.3

/** A channel's change from here on counts, and from there on counts in full. */
const NOISE = 0.02
const FULL = 0.1

/**
 * How much two prints of a picture differ, from 0 to 1. Colours count by themselves: graphics are often cut to others of
 * the same brightness.
 */
export function colorChange(before: Float32Array, after: Float32Array): number {
  let sum = 0
  for (let i = 0; i < before.length; i += 3) {
    let most = 0
    for (let channel = i; channel < i + 3; channel++) {
      most = Math.max(most, Math.abs(before[channel]! - after[channel]!))
    }
    if (most > NOISE) sum += Math.min(1, (most - NOISE) / (FULL - NOISE))
  }
  return sum / (before.length / 3)
}
