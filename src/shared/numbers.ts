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
