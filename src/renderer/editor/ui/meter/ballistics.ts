// How the bars of a meter move: up at once, down slowly. All levels are in dB, all speeds in dB a second.

import { clamp } from "../../../../shared/numbers"

/** Where a bar rests. */
export const FLOOR_DB = -90

const LEVEL_FALL = 20
const PEAK_FALL = 6
/** Sound that has stopped is not to read as sound that still plays. */
const STOPPED_FALL = 360
/** A page that was out of sight for longer goes on from where it was. */
const LONGEST_STEP_S = 0.1

export class Ballistics {
  /** Of each channel's bar. */
  readonly level: number[]
  /** Of each channel's peak hold. */
  readonly peak: number[]
  /** The loudest since the last step. */
  readonly #fresh: number[]

  constructor(channels = 2) {
    const resting = () => Array.from({ length: channels }, () => FLOOR_DB)
    this.level = resting()
    this.peak = resting()
    this.#fresh = resting()
  }

  /** Takes one reading: the highest level of each channel. */
  take(peaks: readonly number[]): void {
    for (const [i, db] of peaks.entries()) if (db > this.#fresh[i]!) this.#fresh[i] = db
  }

  /** Moves on by so many seconds. Tells whether anything still stands above the floor. */
  step(seconds: number, isLive: boolean): boolean {
    // A late frame carries a time from before the last drawing.
    const passed = clamp(seconds, 0, LONGEST_STEP_S)
    const fall = (db: number, speed: number) => Math.max(FLOOR_DB, db - (isLive ? speed : STOPPED_FALL) * passed)
    let isMoving = false
    for (const [i, fresh] of this.#fresh.entries()) {
      const reached = isLive ? fresh : FLOOR_DB
      this.level[i] = Math.max(reached, fall(this.level[i]!, LEVEL_FALL))
      this.peak[i] = Math.max(reached, fall(this.peak[i]!, PEAK_FALL))
      this.#fresh[i] = FLOOR_DB
      isMoving ||= this.peak[i]! > FLOOR_DB || this.level[i]! > FLOOR_DB
    }
    return isMoving
  }
}
