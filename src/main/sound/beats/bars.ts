import { clamp } from "../../../shared/numbers"
import { CHROMA_HOP } from "./chroma"
import { FEWEST_BEATS } from "./grid"
import type { Onsets } from "./onsets"
import { unitLength } from "./statistics"

// Which beats begin a bar: they are louder, deeper, bring a new chord, or sound unlike the others.

export interface Bars {
  meter: 3 | 4
  /** Which of the first beats begins a bar. */
  phase: number
  confidence: number
}

const METERS = [4, 3] as const
/** Four beats to the bar, unless three explain the music this much better. */
const TRIPLE_ADVANTAGE = 1.2
const MIN_CONTRAST = 3.5
const FULL_CONTRAST = 4
const CUE_MIN_SPREAD = 0.05
const REACH_FRAMES = 5

/** What may mark each beat; over all beats each cue has a mean of 0 and a variance of 1, or is 0. */
type Cues = number[][]

export function findBars(
  times: readonly number[],
  onsets: Onsets,
  chroma: readonly Float32Array[],
  rate: number,
): Bars | undefined {
  if (times.length < FEWEST_BEATS) return
  const cues = barCues(times, onsets, chroma, rate)
  const [four, three] = METERS.map((meter) => {
    const contrasts = Array.from({ length: meter }, (_, phase) =>
      // Cues add up as a vector's length: one clear cue is enough, and one that points elsewhere takes nothing away.
      Math.hypot(...cues.map((cue) => Math.max(0, cueContrast(cue, meter, phase)))),
    )
    const contrast = Math.max(...contrasts)
    const phase = contrasts.indexOf(contrast)
    return { meter, phase, contrast, rival: Math.max(...contrasts.filter((_, other) => other !== phase)) }
  })
  const { meter, phase, contrast, rival } = three!.contrast > TRIPLE_ADVANTAGE * four!.contrast ? three! : four!
  if (contrast < MIN_CONTRAST) return
  const strength = clamp((contrast - MIN_CONTRAST) / FULL_CONTRAST, 0, 1)
  const lead = clamp((contrast - rival) / contrast, 0, 1)
  return { meter, phase, confidence: 0.2 + 0.8 * strength * (0.3 + 0.7 * lead) }
}

function barCues(times: readonly number[], onsets: Onsets, chroma: readonly Float32Array[], rate: number): Cues {
  const frames = times.map((time) => Math.round(time * onsets.fps))
  const rises = (values: Float32Array) => frames.map((frame) => riseNear(values, frame))
  const chordBetween = (from: number, to: number) => {
    const first = Math.max(0, Math.round((from * rate) / CHROMA_HOP))
    const end = Math.max(first + 1, Math.round((to * rate) / CHROMA_HOP))
    return unitSum(chroma.slice(first, end), 12)
  }
  const [bass, middle, treble] = [rises(onsets.bass), rises(onsets.middle), rises(onsets.treble)]
  const harmony = times.map((time, k) =>
    k < 2 || k >= times.length - 2 ? 0 : distance(chordBetween(times[k - 2]!, time), chordBetween(time, times[k + 2]!)),
  )
  const shapes = times.map((_, k) => unitLength(Float64Array.of(bass[k]!, middle[k]!, treble[k]!)))
  const usual = unitSum(shapes, 3)
  const unlike = shapes.map((shape) => Math.sqrt(2 * Math.max(0, distance(shape, usual))))
  return [zScores(rises(onsets.all)), zScores(bass, 0.1), zScores(harmony, 0.02), zScores(unlike, 0.02)]
}

/** A sum, since the peak of a short hit varies with where it falls among the frames by more than an accent would. */
function riseNear(onsets: Float32Array, frame: number): number {
  return onsets
    .subarray(Math.max(0, frame - REACH_FRAMES), Math.max(0, frame + REACH_FRAMES + 1))
    .reduce((sum, onset) => sum + onset, 0)
}

function unitSum(vectors: readonly ArrayLike<number>[], size: number): Float64Array {
  const sum = new Float64Array(size)
  for (const vector of vectors) for (let i = 0; i < size; i++) sum[i]! += vector[i]!
  return unitLength(sum)
}

function distance(a: Float64Array, b: Float64Array): number {
  return 1 - a.reduce((sum, value, i) => sum + value * b[i]!, 0)
}

/** A cue that hardly changes tells nothing. */
function zScores(values: readonly number[], floor = 0): number[] {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length
  const spread = Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length)
  const tells = spread > Math.max(1e-6, floor, CUE_MIN_SPREAD * Math.abs(mean))
  return values.map((value) => (tells ? (value - mean) / spread : 0))
}

/** How far the first beats of the bars stand above the others, in standard errors. */
function cueContrast(cue: readonly number[], meter: number, phase: number): number {
  let [on, ons, off, offs] = [0, 0, 0, 0]
  for (const [k, value] of cue.entries()) {
    if (k >= phase && (k - phase) % meter === 0) {
      on += value
      ons++
    } else {
      off += value
      offs++
    }
  }
  return ons && offs ? (on / ons - off / offs) / Math.sqrt(1 / ons + 1 / offs) : 0
}
