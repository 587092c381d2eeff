// A gain that never steps while sound passes through it, so no change of level clicks.

/** The time constant with which a level glides to a new value, in seconds. */
const SETTLE = 0.01

/** How long sound that starts or ends takes to fade, in seconds: as long as at each cut of an export. */
export const DECLICK = 0.005

/** Levels that are this close are the same. */
const SAME_LEVEL = 0.00001

export class SmoothGain {
  readonly node: GainNode
  /** The level that it has or is on its way to. The node's own value stands still while the context sleeps. */
  #target: number
  #fadesUntil = 0

  constructor(context: BaseAudioContext, level: number, options?: AudioNodeOptions) {
    this.node = new GainNode(context, { gain: level, ...options })
    this.#target = level
  }

  get isFading(): boolean {
    return this.node.context.currentTime < this.#fadesUntil
  }

  glideTo(level: number): void {
    if (Math.abs(level - this.#target) <= SAME_LEVEL) return
    this.#target = level
    this.node.gain.setTargetAtTime(level, this.node.context.currentTime, SETTLE)
  }

  /** Goes to the level in a straight line. */
  fadeTo(level: number, from = this.node.gain.value): void {
    const now = this.#takeOver(level)
    this.node.gain.setValueAtTime(from, now).linearRampToValueAtTime(level, now + DECLICK)
    this.#fadesUntil = now + DECLICK
  }

  /** Is silent at once, for when no sound passes. */
  mute(): void {
    this.node.gain.setValueAtTime(0, this.#takeOver(0))
    this.#fadesUntil = 0
  }

  /** Drops whatever was under way; answers the time. */
  #takeOver(target: number): number {
    this.#target = target
    const now = this.node.context.currentTime
    this.node.gain.cancelScheduledValues(now)
    return now
  }
}
