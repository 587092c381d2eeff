/** What is planned so far ahead is rendered in time. */
export const SOON_S = 0.02
/** The first sounds are planned from here on, so that nothing of them is lost. */
const LEAD_S = 2 * SOON_S
/** A frame that is being drawn comes on screen so much later. */
const SHOWN_AFTER_S = 0.024
/** The device tells its place a little early or late each time: only so much of a difference counts. */
const TRUST = 0.05
/** So far off it has stood still, or was another one. */
const JUMP_S = 0.1

/**
 * Tells what is heard while a frame is on screen, in seconds of the audio context. The picture goes by it: a device takes
 * its time to sound what it is given, and each its own.
 */
export class AudioClock {
  #wokenAt = performance.now()
  /** How far the context is ahead of the page's clock. */
  #offset: number | undefined
  #first = 0
  #frame = { ms: Number.NaN, heard: 0 }

  constructor(private readonly context: AudioContext) {}

  /** The device starts. */
  wake(): void {
    this.#wokenAt = performance.now()
    this.#offset = undefined
    this.#frame.ms = Number.NaN
  }

  /** Since when the device has been starting. */
  get wokenAt(): number {
    return this.#wokenAt
  }

  /** When a second of the context was heard or will be, on the page's clock. */
  heardMs(second: number): number {
    return (second - (this.#offset ?? Number.NaN)) * 1000
  }

  /** Stands still until the first sound that can be planned is heard; nothing until then is known. */
  at(frameMs: number): number | undefined {
    if (frameMs === this.#frame.ms) return this.#frame.heard
    const { contextTime = 0, performanceTime = 0 } = this.context.getOutputTimestamp()
    if (contextTime === 0 || performanceTime <= this.#wokenAt) return undefined
    const offset = contextTime - performanceTime / 1000
    if (this.#offset === undefined) this.#first = this.context.currentTime + LEAD_S
    const off = offset - (this.#offset ?? Number.NEGATIVE_INFINITY)
    this.#offset = Math.abs(off) > JUMP_S ? offset : this.#offset! + TRUST * off
    this.#frame = { ms: frameMs, heard: Math.max(this.#first, frameMs / 1000 + SHOWN_AFTER_S + this.#offset) }
    return this.#frame.heard
  }
}
