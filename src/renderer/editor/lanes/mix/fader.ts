// The law of every volume control: how far up it stands for a level in dB.

import { clamp, round } from "../../../../shared/numbers"

/** The foot of every fader, which is silence, and its top. */
export const FADER_MIN_DB = -96
export const FADER_MAX_DB = 15

/** Levels that are worked on get most of the way. Heights run from 0 to 1, and in between the law is straight. */
const TAPER: readonly (readonly [db: number, height: number])[] = [
  [FADER_MIN_DB, 0],
  [-60, 0.05],
  [-40, 0.14],
  [-30, 0.24],
  [-20, 0.38],
  [-12, 0.52],
  [-6, 0.64],
  [0, 0.76],
  [6, 0.88],
  [FADER_MAX_DB, 1],
]

export const dbToPos = (db: number) => along(TAPER, db)

/** So close to the foot it is off, and not a level that nobody hears. */
const OFF_BELOW = 0.001

export const posToDb = (height: number) => (height < OFF_BELOW ? FADER_MIN_DB : along(INVERSE, height))

const INVERSE = TAPER.map(([db, height]) => [height, db] as const)

/** Where a value falls on a rising line of points; outside it, the point at that end. */
function along(points: readonly (readonly [from: number, to: number])[], value: number): number {
  const next = points.findIndex(([from]) => value < from)
  if (next === -1) return points.at(-1)![1]
  if (next === 0) return points[0]![1]
  const [from, to] = points[next - 1]!
  const [nextFrom, nextTo] = points[next]!
  return to + ((value - from) / (nextFrom - from)) * (nextTo - to)
}

/** The pixels of a drag that cross the whole fader, however small it is drawn. */
const TRAVEL = 150

/** The level after a drag of so many pixels down. A fine one goes a fifth as far. */
export function dbAfterDrag(db: number, down: number, isFine = false): number {
  return inTenths(posToDb(dbToPos(db) - down / (TRAVEL * (isFine ? 5 : 1))))
}

/** Keys of one line move by the same level, not by the same height. */
export const dbShifted = (db: number, by: number) => inTenths(db + by)

const inTenths = (db: number) => round(clamp(db, FADER_MIN_DB, FADER_MAX_DB), 1)

/** "-6.5 dB", "+0.0 dB". */
export const dbText = (db: number) => `${round(db, 1) < 0 ? "" : "+"}${levelText(db)} dB`

/** As faders say it: "-6.5", "3.0", "-∞". */
export function levelText(db: number): string {
  const shown = round(db, 1)
  return shown <= FADER_MIN_DB ? "-∞" : shown.toFixed(1)
}
