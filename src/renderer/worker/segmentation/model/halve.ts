/**
 * The grid of n by n whose bilinear enlargement to twice its size is `logits`. A pair of neighbours there sums to a quarter of
 * the cell before, one and a half of its own cell and a quarter of the next: as many equations as there are cells.
 */
export function halvedLogits(logits: Float32Array, n: number): Float32Array {
  const rows = new Float64Array(2 * n * n)
  for (let y = 0; y < 2 * n; y++) solveLine(n, logits.subarray(2 * n * y), 1, rows.subarray(n * y), 1)
  const half = new Float32Array(n * n)
  for (let x = 0; x < n; x++) solveLine(n, rows.subarray(x), n, half.subarray(x), n)
  return half
}

type Line = Float32Array | Float64Array

/** Solves the n cells of one line. The cells of a line lie `step` apart in their grid. */
function solveLine(n: number, from: Line, fromStep: number, to: Line, toStep: number): void {
  const { multipliers, pivots } = factorsOf(n)
  const solved = new Float64Array(n)
  for (let i = 0; i < n; i++) {
    const pair = from[2 * i * fromStep]! + from[(2 * i + 1) * fromStep]!
    solved[i] = pair - multipliers[i]! * (solved[i - 1] ?? 0)
  }
  for (let i = n - 1; i >= 0; i--) solved[i] = (solved[i]! - 0.25 * (solved[i + 1] ?? 0)) / pivots[i]!
  for (let i = 0; i < n; i++) to[i * toStep] = solved[i]!
}

interface Factors {
  multipliers: Float64Array
  pivots: Float64Array
}

const factors = new Map<number, Factors>()

/** What eliminating the cell before takes, which is the same for all lines of one length. */
function factorsOf(n: number): Factors {
  const known = factors.get(n)
  if (known) return known
  const multipliers = new Float64Array(n)
  const pivots = new Float64Array(n)
  for (let i = 0; i < n; i++) {
    const diagonal = 1.5 + (i === 0 ? 0.25 : 0) + (i === n - 1 ? 0.25 : 0)
    multipliers[i] = i === 0 ? 0 : 0.25 / pivots[i - 1]!
    pivots[i] = diagonal - 0.25 * multipliers[i]!
  }
  factors.set(n, { multipliers, pivots })
  return { multipliers, pivots }
}
