import { clamp } from "../../../../shared/numbers"

/** The paces at which browsers play. */
const [SLOWEST, FASTEST] = [0.0625, 16]
/** An element that plays is sought only when it is this far off: each seek is seen. */
const DRIFT_S = 0.2
/** One that is less off comes into step by itself: it plays a little faster or slower, for about so long. */
const CATCHES_UP_S = 0.25
/** So near it is in step, until it is further off than the other. */
const [IN_STEP_S, OUT_OF_STEP_S] = [0.002, 0.008]
/** An element tells its place a little early or late each time: so much of a difference counts. */
const TRUST = 0.15
/** A seek that took longer says nothing about the next one: the page itself was held up. */
const LONGEST_LEAD_S = 2
/** With sound, an element takes about so long from its start until it moves. How long each takes is known once it has played. */
const STARTS_S = 0.04
/** So long after its start it surely moves. The places that it tells before are guesses. */
const MOVES_AFTER_S = 0.12
/** Half a frame of the display: playback asks once on each. */
const HALF_FRAME_S = 0.008

/**
 * Holds an element that plays by itself to the playhead. A seek takes its time, in a large film or on a busy machine more
 * than it may be off. So it aims at where the playhead will be by then; else each would be late and follow the last one,
 * and nothing would be heard.
 */
export class KeepStep {
  #soughtAt: number | undefined
  #tookS = 0
  /** How long it takes from its start until it moves. */
  #startsS: number
  #started: { at: number; from: number; speed: number } | undefined
  /** How far the playhead is ahead of it. */
  #off: number | undefined
  #isCatchingUp = false

  constructor(
    private readonly element: HTMLMediaElement,
    hasSound = true,
  ) {
    this.#startsS = hasSound ? STARTS_S : 0
    element.addEventListener("seeking", () => {
      this.#soughtAt ??= performance.now()
    })
    element.addEventListener("seeked", () => {
      if (this.#soughtAt !== undefined) this.#tookS = (performance.now() - this.#soughtAt) / 1000
      this.#soughtAt = undefined
      if (!element.paused) this.#begin()
    })
  }

  /** Whether it is too early to start the element, which is to move on from there in so many seconds. */
  waits(time: number, inS: number): boolean {
    const { paused, currentTime } = this.element
    const seekS = Math.abs(currentTime - time) > DRIFT_S ? this.#tookS : 0
    return paused && inS > seekS + this.#startsS + HALF_FRAME_S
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
    if (element.paused && !element.ended) {
      this.#begin()
      element.play().catch(() => {})
    }
  }

  #begin(): void {
    const { currentTime, playbackRate } = this.element
    this.#started = { at: performance.now(), from: currentTime, speed: playbackRate }
  }

  /** How much faster than its clip the element plays. */
  #correction(time: number): number {
    const { paused, seeking, currentTime } = this.element
    if (paused || seeking) {
      this.#off = undefined
      this.#started = undefined
      return 1
    }
    if (this.#started) {
      const { at, from, speed } = this.#started
      const passedS = (performance.now() - at) / 1000
      if (passedS < MOVES_AFTER_S) return 1
      this.#startsS = clamp(passedS - (currentTime - from) / speed, 0, MOVES_AFTER_S)
      this.#started = undefined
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
    return time + (Math.min(this.#tookS, LONGEST_LEAD_S) + this.#startsS) * pace
  }
}
