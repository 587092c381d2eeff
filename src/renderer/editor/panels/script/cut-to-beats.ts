// The picture of a narrated film is cut to its beats. A beat that a new reading moves leaves its cuts behind.

/** A cut that was made to a beat, and how much later that begins now. Times are seconds of the scene. */
export interface LeftCut {
  beat: number
  time: number
  by: number
}

/** A cut may stand in the pause before its beat. */
const BEFORE_S = 0.6
const AFTER_S = 0.15
/** Less than that nobody notices. */
const MOVED_S = 0.05
/** Who fits a cut anew may place it a little otherwise. */
const NEAR_S = 0.3

/**
 * The cuts that a reading has left behind, besides those that were left before. `cuts` are the film's as they were, and
 * each beat's `start` is where it begins now.
 */
export function leftCuts(
  cuts: readonly number[],
  beats: readonly { index: number; start: number; moved: number }[],
  before: readonly LeftCut[] = [],
): LeftCut[] {
  const left = beats.flatMap(({ index, start, moved }): LeftCut[] => {
    const was = start - moved
    const isItsOwn = (time: number) => time > was - BEFORE_S && time < was + AFTER_S
    const earlier = before.find(({ time, by }) => isItsOwn(time + by))
    if (earlier) return [{ beat: index, time: earlier.time, by: earlier.by + moved }]
    const own = cuts.filter((time) => isItsOwn(time) && !before.some((cut) => cut.time === time))
    const [time] = own.sort((a, b) => Math.abs(a - was) - Math.abs(b - was))
    return time === undefined ? [] : [{ beat: index, time, by: moved }]
  })
  return left.filter(({ by }) => Math.abs(by) >= MOVED_S)
}

/** Those that still stand where their beat began, with none where it begins now. */
export function unfitted(left: readonly LeftCut[], cuts: readonly number[]): LeftCut[] {
  const isThere = (time: number, within: number) => cuts.some((cut) => Math.abs(cut - time) < within)
  return left.filter(({ time, by }) => isThere(time, 0.02) && !isThere(time + by, Math.min(NEAR_S, Math.abs(by) / 2)))
}
