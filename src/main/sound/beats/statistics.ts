const rising = (values: ArrayLike<number>) => Float64Array.from(values).sort()

/** 0 for an empty list. */
export function median(values: ArrayLike<number>): number {
  const sorted = rising(values)
  const middle = sorted.length >> 1
  if (sorted.length === 0) return 0
  return sorted.length % 2 === 1 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

/** The value under which a share of the others lies, 0 for an empty list. */
export function quantile(values: ArrayLike<number>, at: number): number {
  return rising(values)[Math.min(values.length - 1, Math.floor(at * values.length))] ?? 0
}

/** Scales a list to length 1 as a vector, in place; one of zeros stays. */
export function unitLength<List extends Float32Array | Float64Array>(vector: List): List {
  const length = Math.hypot(...vector)
  if (length > 0) for (let i = 0; i < vector.length; i++) vector[i]! /= length
  return vector
}
