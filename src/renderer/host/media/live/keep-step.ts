import { clamp } from "../../../../shared/numbers"

/** The paces at which browsers play. */
const [SLOWEST, FASTEST] = [0.0625, 16]
/** An element that plays is sought only when it is this far off: each seek is seen and heard. */
const DRIFT_S = 0.2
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
    const speed = clamp(pace, SLOWEST, FASTEST)
    if (Math.abs(element.playbackRate - speed) > 0.001) element.playbackRate = speed
    const target = this.target(time, speed)
    if (target !== undefined) {
      if (seek) seek(target)
      else element.currentTime = target
    }
    // At its end it would start over.
    if (element.paused && !element.ended) element.play().catch(() => {})
  }

  /** Where to seek to while the playhead is at that second and moves at that pace; nothing while it is near enough. */
  target(time: number, pace: number): number | undefined {
    const { seeking, currentTime, duration } = this.element
    // Behind its end it rests there.
    if (seeking || Math.abs(currentTime - Math.min(time, duration || Infinity)) <= DRIFT_S) return undefined
    return time + Math.min(this.#tookS, LONGEST_LEAD_S) * pace
  }
}
