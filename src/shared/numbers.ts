/** Between the two limits, both included. */
export function clamp(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), high)
}

export function round(n: number, places = 3): number {
  const scale = 10 ** places
  return Math.round(n * scale) / scale
}
