import type { SampledTrack } from "../../../../shared/export/plan"

// A keyframed value reaches ffmpeg as an expression of the stream's time `t`. It is sampled every 10 ms, but most points
// lie on a straight line between others and are left out.

/** How a value of the track turns into a gain: by our count, and as ffmpeg writes it. */
export interface GainLaw {
  gain(value: number): number
  formula(value: string): string
  /** How far a value may be off. */
  tolerance: number
}

export const VOLUME: GainLaw = {
  gain: (db) => 10 ** (db / 20),
  formula: (db) => `pow(10,(${db})/20)`,
  tolerance: 0.05,
}

/** Silence is no number, so it is a level that nobody hears; a line that comes below the other one will do for it. */
const SILENT_DB = -200
const INAUDIBLE_DB = -100

/**
 * The gain of a track at `t`. Between two points the value runs straight, not the gain: halfway from -60 dB to 0 dB lies
 * -30 dB.
 */
export function trackExpr(track: SampledTrack, { gain, formula, tolerance }: GainLaw): string {
  const points = simplify(track, tolerance)
  const gains = new Set(points.map(([, value]) => gain(value).toFixed(6)))
  if (gains.size === 1) return [...gains][0]!
  const [first, last] = [points[0]!, points.at(-1)!]
  const segments = points.slice(1).map((to, i) => segment(points[i]!, to))
  return formula([`lt(t,${at(first)})*${level(first)}`, ...segments, `gte(t,${at(last)})*${level(last)}`].join("+"))
}

function segment(from: Point, to: Point): string {
  const slope = (to[1] - from[1]) / Math.max(1e-6, to[0] - from[0])
  const value = Math.abs(slope) < 1e-6 ? level(from) : `(${level(from)}+(t-${at(from)})*${slope.toFixed(6)})`
  return `gte(t,${at(from)})*lt(t,${at(to)})*${value}`
}

type Point = SampledTrack[number]

const at = ([seconds]: Point) => seconds.toFixed(4)
const level = ([, value]: Point) => value.toFixed(6)

/**
 * The track without the points that a straight line between the kept ones gives. In one pass: the points since the last
 * kept one leave room for lines between a lowest and a highest slope.
 */
export function simplify(track: SampledTrack, tolerance: number): SampledTrack {
  const points = track.map(([time, value]): Point => [time, Number.isFinite(value) ? value : SILENT_DB])
  if (points.length <= 2) return points
  const kept = [points[0]!]
  let lowest = Number.NEGATIVE_INFINITY
  let highest = Number.POSITIVE_INFINITY
  for (let i = 1; i < points.length - 1; i++) {
    const [start, from] = kept.at(-1)!
    const [time, value] = points[i]!
    const [nextTime, next] = points[i + 1]!
    const isSilent = !Number.isFinite(track[i]![1])
    highest = Math.min(highest, ((isSilent ? INAUDIBLE_DB : value + tolerance) - from) / (time - start))
    lowest = Math.max(lowest, isSilent ? Number.NEGATIVE_INFINITY : (value - tolerance - from) / (time - start))
    const slope = (next - from) / (nextTime - start)
    if (slope >= lowest && slope <= highest) continue
    kept.push(points[i]!)
    lowest = Number.NEGATIVE_INFINITY
    highest = Number.POSITIVE_INFINITY
  }
  return [...kept, points.at(-1)!]
}
