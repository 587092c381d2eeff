/*
 * Samples two lists of played spans at fixed steps and puts into words what differs. One
 * comparison walks the film's time and pairs what plays at each moment by name and source second,
 * so it notices a shift. The other walks the seconds of the sources and compares counts, so a
 * piece that merely moved elsewhere passes. Both allow for `NEAR_S`, and an empty list means that
 * no sample differed.
 */
import type { Played } from "./played"

const STEP_S = 0.2
/** Splits and trims land on frames. */
const NEAR_S = 0.05

const nameOf = ({ kind, what }: Played) => `${kind} of ${what}`
/**
 * Linear between both ends: a clip from 2 to 6 that plays from 10 to 12 is at 4 when the time is
 * 11.
 */
const sourceAt = ({ from, to, start, end }: Played, time: number) =>
  from + ((time - start) * (to - from)) / (end - start)

/** What played at some moment before, and another thing after, or less of it. */
export function moved(before: readonly Played[], after: readonly Played[]): string[] {
  const end = Math.max(0, ...before.map((each) => each.end))
  const found = new Map<string, number>()
  // Samples lie in the middle of each step, at 0.1, 0.3 and so on, up to the end of `before`.
  for (let time = STEP_S / 2; time < end; time += STEP_S) {
    const at = (all: readonly Played[]) => all.filter((each) => isInside(time, each.start, each.end))
    const left = at(after)
    for (const each of at(before)) {
      const source = sourceAt(each, time)
      const i = left.findIndex(
        (other) => nameOf(other) === nameOf(each) && Math.abs(sourceAt(other, time) - source) < NEAR_S,
      )
      // A match is used up, so two equal clips before need two after.
      if (i >= 0) left.splice(i, 1)
      else if (!isAtEdge(time, after))
        found.set(`${nameOf(each)} no longer plays`, found.get(`${nameOf(each)} no longer plays`) ?? time)
    }
    // What found no partner is new here. Only the first time for each text is kept.
    for (const other of left) {
      if (!isAtEdge(time, before))
        found.set(`${nameOf(other)} plays anew`, found.get(`${nameOf(other)} plays anew`) ?? time)
    }
  }
  return Array.from(found, ([what, time]) => `${what} at ${time.toFixed(1)} s`)
}

const isInside = (time: number, start: number, end: number) => time >= start && time < end
const isAtEdge = (time: number, all: readonly Played[]) =>
  all.some(({ start, end }) => Math.abs(time - start) < NEAR_S || Math.abs(time - end) < NEAR_S)

/** Seconds of sources that played before, and play less often now, wherever that was. */
export function missing(before: readonly Played[], after: readonly Played[]): string[] {
  const found = new Set<string>()
  const times = (all: readonly Played[], { kind, what }: Played, source: number, slack: number) =>
    all.filter((each) => {
      const [low, high] = [Math.min(each.from, each.to) - slack, Math.max(each.from, each.to) + slack]
      return each.kind === kind && each.what === what && source > low && source < high
    }).length
  for (const each of before) {
    // A still has one source second, so it is sampled once. Narrowing its empty range would match
    // nothing, hence the positive slack below.
    const isInert = each.from === each.to
    const [first, last] = isInert ? [each.from, each.to] : [each.from + NEAR_S, each.to - NEAR_S]
    for (let source = first; source <= last; source += STEP_S) {
      // `after` is counted in widened ranges and `before` in narrowed ones, so a cut that moved by
      // less than a frame or so does not count as a loss.
      if (times(after, each, source, NEAR_S) >= times(before, each, source, isInert ? NEAR_S : -NEAR_S)) continue
      found.add(`${nameOf(each)} is gone at ${source.toFixed(1)} s of its source`)
      break
    }
  }
  return [...found]
}
