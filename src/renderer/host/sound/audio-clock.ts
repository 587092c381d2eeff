/** What is planned so far ahead is rendered in time. */
export const SOON_S = 0.02
/** The first sounds are planned from here on, so that nothing of them is lost. */
const LEAD_S = 2 * SOON_S
/** A frame that is being drawn comes on screen so much later. */
const SHOWN_AFTER_S = 0.024
/**
 * The device tells a place that is up to one of its buffers too far on, in turns of some ten frames: what lies furthest back
 * counts. The first one is too far by so much on the mean.
 */
const TOLD = 10
const TOO_FAR_S = 0.005
/** So far off it has stood still, or was another one. */
const JUMP_S = 0.1
/** Frames of the display can be missed, but none is shorter: its pace is that of the shortest one, forgotten so slowly. */
const FORGETS = 1.02

/** The time of the animation frame: the same for everything that is done in it. */
export const frameTime = () => Number(document.timeline.currentTime ?? performance.now())

/**
 * Tells what is heard while a frame is on screen, in seconds of the audio context. The picture goes by it: a device takes
 * its time to sound what it is given, and each its own.
 */
export class AudioClock {
  #wokenAt = performance.now()
  /** How far the context was ahead of the page's clock, as it was told last, and as it is. */
  #told: number[] = []
  #offset: number | undefined
  #first = Number.NaN
  #frame = { ms: Number.NaN, heard: 0, standsS: 0 }
  #lastMs = Number.NaN
  #displayS = 1 / 60

  constructor(private readonly context: Pick<AudioContext, "currentTime" | "getOutputTimestamp">) {}

  /** The device starts. */
  wake(): void {
    this.#wokenAt = performance.now()
    this.#told = []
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
    this.#keepPace(frameMs)
    const isNew = this.#offset === undefined
    this.#listen()
    if (this.#offset === undefined) return undefined
    const heard = frameMs / 1000 + SHOWN_AFTER_S + this.#offset
    if (isNew) this.#first = this.#firstAfter(heard - TOO_FAR_S)
    // Where the device stood still, so does the picture.
    this.#frame = {
      ms: frameMs,
      heard: Math.max(isNew ? this.#first : this.#frame.heard, heard),
      standsS: Math.max(0, this.#first - heard),
    }
    return this.#frame.heard
  }

  /** Whether the first sound is still to come. */
  isStanding(frameMs: number): boolean {
    return this.at(frameMs) === this.#first
  }

  /** How many seconds after that frame the first sound is heard; nothing while that is unknown. */
  standsFor(frameMs: number): number | undefined {
    return this.at(frameMs) === undefined ? undefined : this.#frame.standsS
  }

  #keepPace(frameMs: number): void {
    const passedS = (frameMs - this.#lastMs) / 1000
    this.#lastMs = frameMs
    if (passedS > 0) this.#displayS = Math.min(passedS, this.#displayS * FORGETS)
  }

  #listen(): void {
    const { contextTime = 0, performanceTime = 0 } = this.context.getOutputTimestamp()
    // One that is started anew while it plays, as for the first meter, tells nothing for a moment: the clock goes on.
    if (contextTime === 0 || performanceTime <= this.#wokenAt) return
    const offset = contextTime - performanceTime / 1000
    if (Math.abs(offset - (this.#offset ?? offset)) > JUMP_S) this.#told = []
    this.#told = [...this.#told.slice(1 - TOLD), offset]
    this.#offset = Math.min(...this.#told)
  }

  /**
   * The first sound is heard half way between two frames of the display. Those of the film then change there as well, so
   * each play shows them equally near their sound, and for equally long.
   */
  #firstAfter(heard: number): number {
    const soonest = this.context.currentTime + LEAD_S
    const frames = Math.ceil((soonest - heard) / this.#displayS + 0.5)
    return heard + (frames - 0.5) * this.#displayS
  }
}
