import { fade, gainOf, highpass, lowpass, type Mono, peakOf, place, SR, type Stereo } from "./dsp"
import type { Rng } from "./rng"

// What every sound goes through last: it is filtered, stands in a small room with two sides, and ends without a click.

export interface Finishing {
  /** What is lower goes; 0 lets everything pass. */
  hp: number
  /** What is higher goes; 20000 lets everything pass. */
  lp: number
  /** How loud the room is beside the sound itself. */
  roomWet: number
  /** How long the room rings, in seconds. */
  rt60: number
  /** From 0, the same on both sides, to 1. */
  width: number
  /** The sound is over when it is this much quieter than its peak. */
  endDb?: number
  fadeS?: number
}

const FADE_IN_S = 0.0005
/** Long enough for a low tone to end without a chop; a shorter sound gives a quarter of itself. */
const FADE_OUT_S = 0.08
/** Takes of one sound end a little apart; in whole steps they are equally long. */
const LENGTH_STEP_S = 0.1

export function finish(y: Mono, rng: Rng, options: Finishing): Stereo {
  const { hp, lp, roomWet, rt60, width, endDb = -60, fadeS = Math.min(FADE_OUT_S, y.length / SR / 4) } = options
  const low = hp > 0 ? highpass(y, hp) : y
  const sound = lp < 20_000 ? lowpass(low, lp) : low
  const dry = widen(sound, rng, 0.5 - 0.5 * width)
  if (roomWet > 0) {
    const room = reverb(sound, rt60)
    const level = (roomWet * peakOf(...dry)) / (peakOf(...room) || 1)
    for (const side of [0, 1] as const) place(dry[side], room[side], 0, level)
  }
  const floor = peakOf(...dry) * gainOf(endDb)
  const heard = Math.max(...dry.map((side) => soundEnd(side, floor))) / SR
  const kept = Math.ceil(heard / LENGTH_STEP_S) * LENGTH_STEP_S
  const [left, right] = dry.map((side) => fade(side.subarray(0, Math.round(kept * SR)), FADE_IN_S, fadeS))
  return [left!, right!]
}

/** How many samples a sound has without its tail under the floor, of which a hundredth of a second stays. */
function soundEnd(x: Mono, floor: number): number {
  const last = x.findLastIndex((sample) => Math.abs(sample) > floor)
  return last < 0 ? 0 : Math.min(x.length, last + Math.round(0.01 * SR))
}

/** Two sides that hear the sound a moment apart: a width of 0.5 makes them equal, 0 and 1 keep them apart. */
function widen(x: Mono, rng: Rng, width: number): Stereo {
  const delay = Math.round(rng.range(0.0008, 0.0025) * SR)
  const late = place(new Float32Array(x.length), x, delay / SR)
  const side = x.map((sample, i) => width * (late[i]! - sample))
  return [x.map((sample, i) => 0.5 * (sample + side[i]!)), late.map((sample, i) => 0.5 * (sample - side[i]!))]
}

// The lengths of the delays are those of a well-known room for 44100 samples a second.
const COMBS = [1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617]
const ALL_PASSES = [556, 441, 341, 225]
const ROOM_SCALE = (SR / 44_100) * (0.7 + 0.6 * 0.5)
const DAMPING = 0.6

/** What a small room answers, as long as the sound itself. The right side's delays are a little longer. */
const reverb = (x: Mono, rt60: number): Stereo => [roomSide(x, rt60, 0, 0), roomSide(x, rt60, 23, 11)]

function roomSide(x: Mono, rt60: number, combMore: number, allPassMore: number): Mono {
  const sum = new Float64Array(x.length)
  for (const base of COMBS) {
    const length = Math.round(base * ROOM_SCALE) + combMore
    const feedback = 10 ** ((-3 * length) / (SR * Math.max(rt60, 0.02)))
    const delay = new Float32Array(length)
    let damped = 0
    for (let i = 0, at = 0; i < x.length; i++, at = (at + 1) % length) {
      const heard = delay[at]!
      damped = (1 - DAMPING) * heard + DAMPING * damped
      delay[at] = x[i]! + feedback * damped
      sum[i]! += heard
    }
  }
  for (const base of ALL_PASSES) {
    const length = Math.round(base * ROOM_SCALE) + allPassMore
    const delay = new Float32Array(length)
    for (let i = 0, at = 0; i < x.length; i++, at = (at + 1) % length) {
      const heard = delay[at]!
      delay[at] = sum[i]! + 0.5 * heard
      sum[i] = heard - sum[i]!
    }
  }
  return Float32Array.from(sum)
}
