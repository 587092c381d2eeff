/*
 * Turns samples at BEAT_RATE into beat times, a tempo, bars and a measure of how sure they are. A
 * generator does the work and yields between steps, and analyzeBeats drives it, pausing for other
 * work and for cancellation. Onsets lead to a path of tempos, the path to a chain of beats, and
 * the chain to an exact grid where one fits. Bars are sought last, on the final times. Where too
 * little is found on the way, the empty answer comes back early.
 */
import { setImmediate as othersTurn } from "node:timers/promises"
import { Failure } from "../../../shared/failure"
import { clamp, round } from "../../../shared/numbers"
import { findBars } from "./bars"
import { beatFit, chainBeats, refine, trimQuietEnds } from "./beat-chain"
import { findChroma } from "./chroma"
import { lockGrid } from "./grid"
import { findOnsets } from "./onsets"
import { median, quantile } from "./statistics"
import { followTempo } from "./tempo-path"

// Finds the beats and bars of music. The same samples always give the same answer.

export const BEAT_RATE = 22_050
export const MIN_BEAT_SECONDS = 4
export const MAX_BEAT_SECONDS = 1800
export const MIN_TEMPO = 30
export const MAX_TEMPO = 300
export const DEFAULT_MIN_TEMPO = 40
export const DEFAULT_MAX_TEMPO = 240
/** Beats found with less confidence may be none. */
export const WEAK_BEATS = 0.4

/**
 * Looked at only when the generator yields, so a long step can run over it.
 */
const SLICE_MS = 8
const SILENT_PEAK = 0.001
const ONSETS_PRESENT = 0.5
/** An onset shows in its frame a little before it sounds. */
const ONSET_LEAD_SECONDS = 0.0116
const FIRST_BEAT_SECONDS = 0.04
/** Of the next beat's. */
const HEARD_POWER = 0.05

export interface BeatOptions {
  minTempo?: number
  maxTempo?: number
}

export interface BeatAnalysis {
  /** Beats a minute. */
  tempo: number | null
  /**
   * Both ends are equal for steady music and for fewer than five beats.
   */
  tempoRange: [low: number, high: number] | null
  /** The beats keep one exact tempo, as programmed music does. */
  steady: boolean
  meter: 3 | 4 | null
  confidence: number
  /**
   * Never above confidence, as bars are worth no more than the beats they count.
   */
  downbeatConfidence: number
  /** Seconds from the first sample. */
  beats: number[]
  downbeats: number[]
}

/**
 * One object serves all such answers, so whoever gets it must leave its arrays as they are.
 */
const NOTHING: BeatAnalysis = {
  tempo: null,
  tempoRange: null,
  steady: false,
  meter: null,
  confidence: 0,
  downbeatConfidence: 0,
  beats: [],
  downbeats: [],
}

/** Works in slices, between which the process goes on with its other work. */
export async function analyzeBeats(
  samples: Float32Array,
  options: BeatOptions = {},
  signal?: AbortSignal,
): Promise<BeatAnalysis> {
  const steps = analyse(samples, BEAT_RATE, options)
  // Makes the first yield pause at once, so a signal that is already aborted stops the work near
  // its start.
  let sliceStartMs = Number.NEGATIVE_INFINITY
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
    if (performance.now() - sliceStartMs < SLICE_MS) continue
    await othersTurn()
    if (signal?.aborted) throw new Failure("canceled", "Canceled")
    sliceStartMs = performance.now()
  }
}

function* analyse(
  samples: Float32Array,
  rate: number,
  { minTempo = DEFAULT_MIN_TEMPO, maxTempo = DEFAULT_MAX_TEMPO }: BeatOptions,
): Generator<void, BeatAnalysis> {
  let [peak, power] = [0, 0]
  for (let i = 0; i < samples.length; i++) {
    // A million samples are about 45 seconds of music.
    if (i % 1_000_000 === 0) yield
    const sample = samples[i]!
    peak = Math.max(peak, Math.abs(sample))
    power += sample * sample
  }
  // Empty input ends here too, with a peak of 0, before the division by its length below.
  if (peak < SILENT_PEAK) return NOTHING

  // The last argument is one over the root mean square: a level of 0.1 gives 10, so quiet and loud
  // recordings compare.
  const onsets = yield* findOnsets(samples, rate, 1 / Math.sqrt(power / samples.length))
  const { all, fps } = onsets
  const path = yield* followTempo(all, fps, minTempo, maxTempo)
  if (!path) return NOTHING
  const chain = trimQuietEnds(yield* chainBeats(all, path.periods), all)
  if (chain.length < 2) return NOTHING
  yield

  const tracked = chain.map((frame) => refine(all, frame) / fps)
  const grid = lockGrid(tracked, all, fps)
  // A grid replaces the tracked times: origin 0.5 and period 0.5 give 0.5, 1, 1.5 and so on.
  const found = grid ? Array.from({ length: grid.count }, (_, k) => grid.origin + k * grid.period) : tracked
  // The lead is added before withFirst, which compares the times with the samples themselves.
  const times = withFirst(
    found.map((time) => time + ONSET_LEAD_SECONDS).filter((time) => time >= 0 && time <= samples.length / rate),
    samples,
    rate,
  )
  if (times.length < 2) return NOTHING

  const { tempo, tempoRange } = grid ? even(60 / grid.period) : tempoOf(times)
  const chroma = yield* findChroma(samples, rate)
  const bars = findBars(times, onsets, chroma, rate)
  // The factors multiply, so one weak one is enough to lower the whole: clarity 0.25, presence 0.5
  // and a fit of 0.8 give 0.5 × 1 × 0.8 = 0.4.
  const confidence =
    clamp(path.clarity / 0.5, 0, 1) * clamp(onsets.presence / ONSETS_PRESENT, 0, 1) * beatFit(chain, all)
  // Downbeats are picked from these rounded times, so each equals a beat exactly. Meter 4 and
  // phase 1 pick indexes 1, 5 and 9.
  const beats = times.map((time) => round(time))
  return {
    tempo: round(tempo, 2),
    tempoRange: [round(tempoRange[0], 2), round(tempoRange[1], 2)],
    steady: grid !== undefined,
    meter: bars?.meter ?? null,
    confidence: round(confidence, 2),
    downbeatConfidence: round(Math.min(bars?.confidence ?? 0, confidence), 2),
    beats,
    downbeats: bars ? beats.filter((_, k) => k % bars.meter === bars.phase) : [],
  }
}

/** Nothing rises at the first sample, so a beat there shows by those behind it, and by being heard. */
function withFirst(times: number[], samples: Float32Array, rate: number): number[] {
  const [first = 0, second = 0] = times
  // Beats at 0.5 and 1 point back to 0, so one may be missing there; 0.3 and 0.8 point to -0.2 and
  // stay as they are. A first beat within 40 ms of the start already is that beat, and an empty
  // list ends here as well.
  if (Math.abs(2 * first - second) > FIRST_BEAT_SECONDS || first < FIRST_BEAT_SECONDS) return times
  const loudness = (from: number) => {
    const heard = samples.subarray(Math.round(from * rate), Math.round((from + FIRST_BEAT_SECONDS) * rate))
    return heard.reduce((sum, sample) => sum + sample ** 2, 0)
  }
  return loudness(0) >= HEARD_POWER * loudness(first) ? [0, ...times] : times
}

interface Tempo {
  tempo: number
  tempoRange: [number, number]
}

const even = (tempo: number): Tempo => ({ tempo, tempoRange: [tempo, tempo] })

/** Measured across four beats, loose playing evens out. */
function tempoOf(times: readonly number[]): Tempo {
  // Four beats' distance needs five times, so fewer fall back on the median of single gaps.
  if (times.length < 5) return even(60 / median(times.slice(1).map((time, i) => time - times[i]!)))
  // 240 is 60 seconds times four beats: four beats in 2 s give 120.
  const tempos = times.slice(4).map((time, i) => 240 / (time - times[i]!))
  return { tempo: median(tempos), tempoRange: [quantile(tempos, 0.05), quantile(tempos, 0.95)] }
}
