import { clamp } from "../../../../shared/numbers"

/** The paces at which browsers play. */
const [SLOWEST, FASTEST] = [0.0625, 16]
/** An element that plays is sought only when it is this far off: each seek is seen. */
const DRIFT_S = 0.2
/** One that is less off comes into step by itself: it plays a little faster or slower, for about so long. */
const CATCHES_UP_S = 0.5
/** So near it is in step, until it is further off than the other. */
const [IN_STEP_S, OUT_OF_STEP_S] = [0.002, 0.008]
/** An element tells its place a little early or late each time: so much of a difference counts. */
const TRUST = 0.15
/** A seek that took longer says nothing about the next one: the page itself was held up. */
const LONGEST_LEAD_S = 2

/**
 * Holds an element that plays by itself to the playhead. A seek takes its time, in a large film or on a busy machine more
 * than it may be off. So it aims at where the playhead will be by then; else each would be late and follow the last one,
 * and nothing would be heard.
 */
export class KeepStep {
  #soughtAt: number | undefined
  #tookS = 0
  /** How far the playhead is ahead of it. */
  #off: number | undefined
  #isCatchingUp = false

  constructor(private readonly element: HTMLMediaElement) {
    element.addEventListener("seeking", () => {
      this.#soughtAt ??= performance.now()
    })
    element.addEventListener("seeked", () => {
      if (this.#soughtAt !== undefined) this.#tookS = (performance.now() - this.#soughtAt) / 1000
      this.#soughtAt = undefined
    })
  }

  /** Has the element play on from that second at that pace, as far as browsers can. */
  play(time: number, pace: number, seek?: (to: number) => void): void {
    const { element } = this
    const speed = clamp(pace * this.#correction(time), SLOWEST, FASTEST)
    if (Math.abs(element.playbackRate - speed) > 0.001) element.playbackRate = speed
    const target = this.target(time, speed)
    if (target !== undefined) {
      if (seek) seek(target)
      else element.currentTime = target
    }
    // At its end it would start over.
    if (element.paused && !element.ended) element.play().catch(() => {})
  }

  /** How much faster than its clip the element plays. */
  #correction(time: number): number {
    const { paused, seeking, currentTime } = this.element
    if (paused || seeking) {
      this.#off = undefined
      return 1
    }
    const off = time - currentTime
    this.#off = this.#off === undefined ? off : this.#off + TRUST * (off - this.#off)
    this.#isCatchingUp = Math.abs(this.#off) > (this.#isCatchingUp ? IN_STEP_S : OUT_OF_STEP_S)
    // In steps, as each change is work for the player.
    return this.#isCatchingUp && Math.abs(off) <= DRIFT_S ? 1 + Math.round((this.#off / CATCHES_UP_S) * 50) / 50 : 1
  }

  /** Where to seek to while the playhead is at that second and moves at that pace; nothing while it is near enough. */
  target(time: number, pace: number): number | undefined {
    const { seeking, currentTime, duration } = this.element
    // Behind its end it rests there.
    if (seeking || Math.abs(currentTime - Math.min(time, duration || Infinity)) <= DRIFT_S) return undefined
    return time + Math.min(this.#tookS, LONGEST_LEAD_S) * pace
  }
}
