import { clamp } from "../../../shared/numbers"
import { Fft } from "../fft"
import { hann } from "./frames"
import { median } from "./statistics"

// How fast the music goes at each moment: every second asks which tempo fits best, and the best route through all of
// them costs something for each change, so that one uneven bar barely moves it.

export interface TempoPath {
  /** The time from beat to beat at each onset frame, in frames. */
  periods: Float32Array
  /** From 0 to 1: how evenly the onsets come back at this tempo. */
  clarity: number
}

const WINDOW_SECONDS = 8
const HOP_SECONDS = 1
const STEPS_PER_OCTAVE = 36
const MAX_STEP = 6
const MOVE_COST = 2
const USUAL_BPM = 120
const USUAL_OCTAVES = 1.1
const HARMONIC_WEIGHTS = [1, 0.8, 0.6, 0.4]
const OFFBEAT_WEIGHT = 0.35
/** A window with less than this share of the loudest one's energy says nothing about clarity. */
const SOUNDING_ENERGY = 0.1

interface Windows {
  count: number
  /** For each window and each step of the tempo scale. */
  salience: Float64Array
  plain: Float64Array
  energies: Float64Array
}

/** Nothing where no window has a pulse. */
export function* followTempo(
  onsets: Float32Array,
  fps: number,
  minTempo: number,
  maxTempo: number,
): Generator<void, TempoPath | undefined> {
  const span = Math.min(onsets.length, Math.round(WINDOW_SECONDS * fps))
  const hop = Math.round(HOP_SECONDS * fps)
  const steps = Math.max(2, Math.ceil(Math.log2(maxTempo / minTempo) * STEPS_PER_OCTAVE) + 1)
  const tempos = Array.from({ length: steps }, (_, s) => minTempo * (maxTempo / minTempo) ** (s / (steps - 1)))
  const lags = tempos.map((bpm) => (60 * fps) / bpm)

  const windows = yield* weighTempos(smoothed(onsets), { span, hop, lags, priors: tempos.map(periodPrior) })
  const path = yield* bestRoute(windows, steps)
  if (!path) return

  const periods = new Float32Array(onsets.length).map((_, frame) => {
    const window = clamp(Math.round((frame - span / 2) / hop), 0, windows.count - 1)
    return lags[path[window]!]!
  })
  const sounding = SOUNDING_ENERGY * windows.energies.reduce((top, energy) => Math.max(top, energy), 0)
  const clarities = [...path.keys()]
    .filter((window) => windows.energies[window]! >= sounding)
    .map((window) => Math.max(0, windows.plain[window * steps + path[window]!]!))
  return { periods, clarity: clamp(median(clarities), 0, 1) }
}

interface Scale {
  span: number
  hop: number
  lags: number[]
  priors: number[]
}

/** How well each tempo fits each window. */
function* weighTempos(pulse: Float32Array, { span, hop, lags, priors }: Scale): Generator<void, Windows> {
  const steps = lags.length
  const count = Math.max(1, 1 + Math.floor((pulse.length - span) / hop))
  const salience = new Float64Array(count * steps)
  const plain = new Float64Array(count * steps)
  const energies = new Float64Array(count)
  // With as much silence again behind the window, the comparison doesn't wrap round.
  const size = 2 ** Math.ceil(Math.log2(Math.max(2, 2 * span)))
  const fft = new Fft(size)
  const [re, im] = [new Float64Array(size), new Float64Array(size)]
  const fades = hann(span)
  const compareWithItself = () => {
    fft.transform(re, im)
    for (let i = 0; i < size; i++) re[i] = re[i]! ** 2 + im[i]! ** 2
    im.fill(0)
    // A spectrum of powers is real and even, so the way back is the way forward.
    fft.transform(re, im)
  }
  // The fades weaken long lags, so what comes out is measured against the fades' own.
  re.set(fades)
  compareWithItself()
  const shape = Float64Array.from({ length: span }, (_, lag) => Math.max(re[lag]! / size, 0.001))
  const whole = re[0]! / size

  const correlation = new Float64Array(span)
  for (let window = 0; window < count; window++) {
    if (window % 10 === 0) yield
    const part = pulse.subarray(window * hop, window * hop + span)
    const mean = part.reduce((sum, value) => sum + value, 0) / Math.max(1, span)
    re.fill(0)
    im.fill(0)
    for (let i = 0; i < span; i++) re[i] = (part[i]! - mean) * fades[i]!
    compareWithItself()
    const energy = re[0]!
    energies[window] = energy
    for (let lag = 0; lag < span; lag++) {
      correlation[lag] = energy > 1e-9 ? (re[lag]! / energy) * (whole / shape[lag]!) : 0
    }
    for (let step = 0; step < steps; step++) {
      const at = window * steps + step
      const own = lagValue(correlation, lags[step]!)
      plain[at] = own
      salience[at] = comb(correlation, lags[step]!) * Math.sqrt(Math.max(0, own)) * priors[step]!
    }
  }
  return { count, salience, plain, energies }
}

/**
 * How well a beat every `lag` frames explains the onsets. Its multiples speak against a tempo twice as fast, the pulses
 * between its beats against one that is two or three times as slow.
 */
function comb(correlation: Float64Array, lag: number): number {
  let [sum, weights] = [0, 0]
  for (const [i, weight] of HARMONIC_WEIGHTS.entries()) {
    if ((i + 1) * lag >= 0.75 * correlation.length) break
    sum += weight * lagValue(correlation, (i + 1) * lag)
    weights += weight
  }
  if (weights === 0) return 0
  const between = Math.max(0, lagValue(correlation, lag / 2), lagValue(correlation, lag / 3))
  return Math.max(0, sum / weights - OFFBEAT_WEIGHT * between)
}

/** The tempo step of each window on the route that scores best. */
function* bestRoute({ count, salience }: Windows, steps: number): Generator<void, Int16Array | undefined> {
  const cameFrom = new Int16Array(count * steps)
  let best = new Float64Array(steps)
  for (let window = 0; window < count; window++) {
    if (window % 50 === 0) yield
    const next = new Float64Array(steps)
    for (let step = 0; step < steps; step++) {
      let [top, from] = [Number.NEGATIVE_INFINITY, step]
      for (let t = Math.max(0, step - MAX_STEP); t <= Math.min(steps - 1, step + MAX_STEP); t++) {
        const score = best[t]! - (MOVE_COST * Math.abs(step - t)) / STEPS_PER_OCTAVE
        if (score > top) [top, from] = [score, t]
      }
      cameFrom[window * steps + step] = from
      next[step] = top + salience[window * steps + step]!
    }
    best = next
  }
  const highest = best.reduce((top, score) => Math.max(top, score), 0)
  if (highest <= 0) return
  const path = new Int16Array(count)
  path[count - 1] = best.indexOf(highest)
  for (let window = count - 1; window > 0; window--) {
    path[window - 1] = cameFrom[window * steps + path[window]!]!
  }
  return path
}

/** Most music lies near the usual tempo. */
function periodPrior(bpm: number): number {
  return Math.exp(-0.5 * (Math.log2(bpm / USUAL_BPM) / USUAL_OCTAVES) ** 2)
}

/** Spreads each onset over its neighbours, so that a beat between two frames still meets it. */
export function smoothed(onsets: Float32Array): Float32Array {
  const at = (i: number) => onsets[i] ?? 0
  return onsets.map((value, i) => (3 * value + 2 * (at(i - 1) + at(i + 1)) + at(i - 2) + at(i + 2)) / 9)
}

function lagValue(correlation: Float64Array, lag: number): number {
  const low = Math.floor(lag)
  if (low + 1 >= correlation.length) return 0
  return correlation[low]! + (correlation[low + 1]! - correlation[low]!) * (lag - low)
}
