/** Between the two limits, both included. */
export function clamp(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), high)
}

export function round(n: number, places = 3): number {
  const scale = 10 ** places
  return Math.round(n * scale) / scale
}

/** Where in a rising list the first number stands that is above a limit. */
export function firstAbove(rising: ArrayLike<number>, limit: number): number {
  let low = 0
  let high = rising.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (rising[middle]! > limit) high = middle
    else low = middle + 1
  }
  return low
}

/** All values in one array, piece after piece. */
export function joined(pieces: readonly Float32Array[]): Float32Array {
  const all = new Float32Array(pieces.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const piece of pieces) {
    all.set(piece, at)
    at += piece.length
  }
  return all
}

/** "1 clip", "3 clips". */
export const counted = (count: number, word: string): string => `${count} ${word}${count === 1 ? "" : "s"}`
