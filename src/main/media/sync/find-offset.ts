import { clamp } from "../../../shared/numbers"
import { ENVELOPE_RATE } from "./envelope"
import { inSlices } from "./slices"
import { transform } from "./transform"

export interface SyncMeasure {
  /** Seconds: where the clip's first sample falls in the reference. Negative when the clip started first. */
  offset: number
  /** From 0 to 1: how far the best match stands above chance, and above the next best. */
  confidence: number
}

const NONE: SyncMeasure = { offset: 0, confidence: 0 }

const SHORTEST_S = 0.5
const FEWEST_SHARED_S = 2
/** Two recordings that share this long count in full; less can agree by chance. */
const TRUSTED_SHARED_S = 30
const TRUSTED_LENGTH_S = 8
const PEAK_WIDTH_S = 0.25

/** Finds how two envelopes lie against each other, by comparing them at every offset. */
export async function findOffset(
  reference: Float32Array,
  clip: Float32Array,
  rate = ENVELOPE_RATE,
): Promise<SyncMeasure> {
  const shorter = Math.min(reference.length, clip.length)
  if (shorter < SHORTEST_S * rate) return NONE
  const [a, b] = [await measured(reference), await measured(clip)]
  const { forward, backward } = await crossProducts(a, b)
  const compare = comparison(a, b, rate)
  const [first, last] = [1 - clip.length, reference.length - 1]
  const scoreAt = (lag: number) => compare(lag, forward(lag), false).score

  const best = await highest(first, last, scoreAt)
  if (best.score <= 0) return NONE
  const apart = Math.round(PEAK_WIDTH_S * rate) + 1
  // Played backwards the clip has its own loudness and rhythm, yet can't match: that shows what chance alone reaches.
  const rivals = [
    await highest(first, best.lag - apart, scoreAt),
    await highest(best.lag + apart, last, scoreAt),
    await highest(first, last, (lag) => compare(lag, backward(lag), true).score),
  ]
  const rival = Math.max(0, ...rivals.map(({ score }) => score))

  const [left, top, right] = [-1, 0, 1].map((by) => compare(best.lag + by, forward(best.lag + by), false).correlation)
  const isEdge = best.lag === first || best.lag === last
  const evidence = Math.min(1, shorter / (TRUSTED_LENGTH_S * rate))
  return {
    offset: (best.lag + (isEdge ? 0 : summit(left!, top!, right!))) / rate,
    confidence: clamp((best.score - rival) * evidence, 0, 1),
  }
}

interface Measured {
  values: Float32Array
  mean: number
  /** Running totals of the values less their mean, and of the squares of those: a stretch's sum is one subtraction. */
  sums: Float64Array
  squares: Float64Array
}

async function measured(values: Float32Array): Promise<Measured> {
  let total = 0
  await inSlices(0, values.length, (from, to) => {
    for (let i = from; i < to; i++) total += values[i]!
  })
  const mean = total / values.length
  const sums = new Float64Array(values.length + 1)
  const squares = new Float64Array(values.length + 1)
  await inSlices(0, values.length, (from, to) => {
    for (let i = from; i < to; i++) {
      const value = values[i]! - mean
      sums[i + 1] = sums[i]! + value
      squares[i + 1] = squares[i]! + value * value
    }
  })
  return { values, mean, sums, squares }
}

/**
 * The sums of `b[i] * a[i + lag]` for every lag, with b as it is and played backwards. Both signals are real, so they
 * travel through one transform as its two halves, and so do both results on the way back.
 */
async function crossProducts(a: Measured, b: Measured) {
  const n = 2 ** Math.max(1, Math.ceil(Math.log2(a.values.length + b.values.length)))
  const [re, im] = [new Float64Array(n), new Float64Array(n)]
  for (const [signal, half] of [
    [a, re],
    [b, im],
  ] as const) {
    // The zeros are written too: the system gives memory at its first use, which a transform makes all at once.
    await inSlices(0, n, (from, to) => {
      for (let i = from; i < to; i++) half[i] = i < signal.values.length ? signal.values[i]! - signal.mean : 0
    })
  }
  await transform({ re, im })
  await inSlices(0, n / 2 + 1, (from, to) => {
    for (let k = from; k < to; k++) combine(re, im, k, (n - k) % n)
  })
  await transform({ re: im, im: re })
  return {
    forward: (lag: number) => re[(lag + n) % n]! / n,
    backward: (lag: number) => im[lag + b.values.length - 1]! / n,
  }
}

/** Takes the spectra A and B of both signals apart at k and its mirror, and leaves `A * conj(B) + i * A * B` there. */
function combine(re: Float64Array, im: Float64Array, k: number, mirror: number): void {
  const aRe = (re[k]! + re[mirror]!) / 2
  const aIm = (im[k]! - im[mirror]!) / 2
  const bRe = (im[k]! + im[mirror]!) / 2
  const bIm = (re[mirror]! - re[k]!) / 2
  // The products without their common factors: A * conj(B) = (p + q) + i(r - s), A * B = (p - q) + i(r + s).
  const [p, q, r, s] = [aRe * bRe, aIm * bIm, aIm * bRe, aRe * bIm]
  re[k] = p + q - (r + s)
  im[k] = r - s + (p - q)
  re[mirror] = p + q + (r + s)
  im[mirror] = s - r + (p - q)
}

/** Compares just the stretch that both share at a lag, so a short clip in a long reference can match in full. */
function comparison(a: Measured, b: Measured, rate: number) {
  const [lengthA, lengthB] = [a.values.length, b.values.length]
  const shorter = Math.min(lengthA, lengthB)
  const fewest = Math.min(FEWEST_SHARED_S * rate, shorter / 2)
  const trusted = Math.min(TRUSTED_SHARED_S * rate, shorter)
  // Rounding leaves a little energy in true silence, which must not read as a perfect match.
  const silent = 1e-9 * Math.max(a.squares[lengthA]! / lengthA, b.squares[lengthB]! / lengthB, 1e-12)
  return (lag: number, product: number, isBackwards: boolean) => {
    const from = Math.max(0, -lag)
    const to = Math.min(lengthB, lengthA - lag)
    const shared = to - from
    if (shared < fewest) return { correlation: 0, score: 0 }
    const [fromB, toB] = isBackwards ? [lengthB - to, lengthB - from] : [from, to]
    const sumA = a.sums[to + lag]! - a.sums[from + lag]!
    const sumB = b.sums[toB]! - b.sums[fromB]!
    const varA = a.squares[to + lag]! - a.squares[from + lag]! - (sumA * sumA) / shared
    const varB = b.squares[toB]! - b.squares[fromB]! - (sumB * sumB) / shared
    if (varA <= silent * shared || varB <= silent * shared) return { correlation: 0, score: 0 }
    const correlation = (product - (sumA * sumB) / shared) / Math.sqrt(varA * varB)
    return { correlation, score: correlation * Math.min(1, Math.sqrt(shared / trusted)) }
  }
}

/** The first lag with the highest score, both ends included. */
async function highest(first: number, last: number, scoreAt: (lag: number) => number) {
  const best = { lag: first, score: Number.NEGATIVE_INFINITY }
  await inSlices(first, last + 1, (from, to) => {
    for (let lag = from; lag < to; lag++) {
      const score = scoreAt(lag)
      if (score > best.score) Object.assign(best, { lag, score })
    }
  })
  return best
}

/** How far from the middle of three values the top of the curve through them lies. */
function summit(left: number, top: number, right: number): number {
  const curve = left - 2 * top + right
  return curve < 0 ? clamp((left - right) / (2 * curve), -0.5, 0.5) : 0
}
