import { round } from "../../../shared/numbers"
import { CUT } from "../../media/frames/color-change"

// What can be measured of a reference video, which agents can't watch: its cuts, how much moves between them, and the
// moments that are worth a look frame by frame.

export const STUDY_RATE = 10
/** A reference is an example, and how it opens matters most. */
export const STUDY_MAX_S = 180

const STRIP_FPS = 12
const STRIP_S = 1

/** Of two cuts so near, the second is a flash or a fast move. */
const CUT_GAP_S = 0.25
/** What changes so near a cut belongs to it. */
const NEAR_CUT_S = 0.4
const STILL = 0.004
const CUT_MOMENTS = 3
const MOTION_MOMENTS = 5
/** Each shows another movement. */
const MOTION_GAP_S = 1.5

export interface Sample {
  time: number
  /** How much of the picture is another than in the last sample, from 0 to 1. */
  change: number
}

export interface Moment {
  kind: "cut" | "motion"
  time: number
  /** How much changed there, from 0 to 1. */
  amount: number
}

export interface Study {
  /** In seconds. */
  cuts: number[]
  /** The length of each shot, in order. */
  shots: number[]
  /** The share of moments within shots at which something moves. */
  moving: number
  /** How much changes within shots from one moment to the next. */
  motion: number
  /** In the order of time. */
  moments: Moment[]
}

export function study(samples: readonly Sample[], duration: number): Study {
  const cuts: number[] = []
  for (const { time, change } of samples) {
    if (change >= CUT && time - (cuts.at(-1) ?? Number.NEGATIVE_INFINITY) >= CUT_GAP_S) cuts.push(time)
  }
  const isNearCut = (time: number) => cuts.some((cut) => Math.abs(cut - time) < NEAR_CUT_S)
  const within = samples.slice(1).filter(({ time, change }) => change < CUT && !isNearCut(time))
  const edges = [0, ...cuts, duration]
  const moments = [...cutMoments(samples, cuts), ...motionMoments(samples, isNearCut)]
  return {
    cuts: cuts.map((time) => round(time, 2)),
    shots: edges.slice(1).map((edge, i) => round(edge - edges[i]!, 2)),
    moving: round(mean(within.map(({ change }) => (change > STILL ? 1 : 0))), 2),
    motion: round(mean(within.map(({ change }) => change)), 4),
    moments: moments.sort((a, b) => a.time - b.time),
  }
}

const mean = (values: readonly number[]) =>
  values.length > 0 ? values.reduce((sum, value) => sum + value, 0) / values.length : 0

function cutMoments(samples: readonly Sample[], cuts: readonly number[]): Moment[] {
  return cuts.slice(0, CUT_MOMENTS).map((cut) => {
    const { change } = samples.find(({ time }) => time === cut)!
    return { kind: "cut", time: round(cut, 2), amount: round(change, 3) }
  })
}

/** Where most moves, each some way from the others. */
function motionMoments(samples: readonly Sample[], isNearCut: (time: number) => boolean): Moment[] {
  const smooth = samples.map((_sample, i) => {
    const around = samples.slice(Math.max(0, i - 1), i + 2)
    return mean(around.map(({ change }) => change).filter((change) => change < CUT))
  })
  const peaks = samples.flatMap(({ time }, i) => {
    const [before, amount, after] = [smooth[i - 1], smooth[i]!, smooth[i + 1]]
    const isPeak = before !== undefined && after !== undefined && amount >= before && amount >= after
    return isPeak && amount > 3 * STILL && !isNearCut(time) ? [{ time, amount }] : []
  })
  const taken: typeof peaks = []
  for (const peak of peaks.sort((a, b) => b.amount - a.amount)) {
    if (taken.length === MOTION_MOMENTS) break
    if (taken.every(({ time }) => Math.abs(time - peak.time) >= MOTION_GAP_S)) taken.push(peak)
  }
  return taken.map(({ time, amount }) => ({ kind: "motion", time: round(time, 2), amount: round(amount, 3) }))
}

/** The frames that show a moment, all of them within a file whose last frame is at `last`. */
export function stripTimes({ time }: Moment, last: number): number[] {
  const start = Math.max(0, Math.min(time - STRIP_S / 2, last - STRIP_S))
  const times = Array.from({ length: STRIP_FPS * STRIP_S }, (_, i) => round(start + i / STRIP_FPS, 3))
  return times.filter((time) => time < last)
}
