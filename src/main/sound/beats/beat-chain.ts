import { clamp } from "../../../shared/numbers"
import { median } from "./statistics"

// The beats as a chain of onset frames: strong onsets, about a beat's period apart.

/** How much a beat may stray from the period before a weaker onset wins. */
const TIGHTNESS = 100
const FRAMES_A_STEP = 2000
/** Beats at the ends that are weaker than this share of the usual one are none. */
const HEARD_SHARE = 0.25
const REFINE_FRAMES = 3
const NEAR_FRAMES = 2

export function* chainBeats(onsets: Float32Array, periods: Float32Array): Generator<void, number[]> {
  const frames = onsets.length
  const scores = new Float64Array(frames)
  const cameFrom = new Int32Array(frames)
  for (let frame = 0; frame < frames; frame++) {
    if (frame % FRAMES_A_STEP === 0) yield
    const period = periods[frame]!
    let [best, from] = [0, -1]
    const last = frame - Math.max(1, Math.round(period / 2))
    for (let earlier = Math.max(0, frame - Math.round(2 * period)); earlier <= last; earlier++) {
      const score = scores[earlier]! - TIGHTNESS * Math.log((frame - earlier) / period) ** 2
      if (score > best) [best, from] = [score, earlier]
    }
    scores[frame] = onsets[frame]! + best
    cameFrom[frame] = from
  }
  const first = Math.max(0, frames - Math.round(2 * (periods[frames - 1] ?? 0)))
  const end = scores.subarray(first)
  const chain: number[] = []
  for (let frame = first + indexOfHighest(end); frame >= 0 && frame < frames; frame = cameFrom[frame]!) {
    chain.push(frame)
  }
  return chain.reverse()
}

/** The chain runs on through silence or a pad at either end. */
export function trimQuietEnds(chain: readonly number[], onsets: Float32Array): number[] {
  const strengths = chain.map((frame) => peakNear(onsets, frame))
  const strongest = strengths.reduce((top, strength) => Math.max(top, strength), 0)
  const floor = HEARD_SHARE * median(strengths.filter((strength) => strength >= HEARD_SHARE * strongest))
  const isHeard = (strength: number) => strength >= floor
  const first = strengths.findIndex(isHeard)
  return first < 0 ? chain.slice(0, 1) : chain.slice(first, strengths.findLastIndex(isHeard) + 1)
}

function peakNear(onsets: Float32Array, frame: number): number {
  const near = onsets.subarray(Math.max(0, frame - NEAR_FRAMES), frame + NEAR_FRAMES + 1)
  return near.reduce((top, onset) => Math.max(top, onset), 0)
}

/** Where between frames the onset peaks that a beat means. */
export function refine(onsets: Float32Array, frame: number): number {
  const first = Math.max(1, frame - REFINE_FRAMES)
  const near = onsets.subarray(first, Math.min(onsets.length - 1, frame + REFINE_FRAMES + 1))
  const highest = first + indexOfHighest(near)
  const peak = near.length === 0 || onsets[highest]! <= onsets[frame]! ? frame : highest
  if (peak === 0 || peak === onsets.length - 1) return peak
  const [before, at, after] = [onsets[peak - 1]!, onsets[peak]!, onsets[peak + 1]!]
  const curve = before - 2 * at + after
  return curve < 0 ? peak + (0.5 * (before - after)) / curve : peak
}

/** From 0 to 1: how much of what begins does so on the beats. */
export function beatFit(chain: readonly number[], onsets: Float32Array): number {
  const mean = onsets.reduce((sum, onset) => sum + onset, 0) / onsets.length
  const onBeat = chain.reduce((sum, frame) => sum + peakNear(onsets, frame), 0) / chain.length
  return onBeat > 0 ? clamp(1 - (3 * mean) / onBeat, 0, 1) : 0
}

function indexOfHighest(values: ArrayLike<number>): number {
  let highest = 0
  for (let i = 1; i < values.length; i++) if (values[i]! > values[highest]!) highest = i
  return highest
}
