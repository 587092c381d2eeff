import { SOUND_RATE } from "../../../../shared/media/sound-block"
import { SOON_S } from "../audio-clock"
import { DECLICK } from "../smooth-gain"
import type { Strip } from "../strip"

/** When a clip sounds, in seconds of the audio clock. */
export interface SoundPlan {
  /** Names the file, and how fast it plays. */
  file: string
  begin: number
  end: number
  /** When the file's first second would sound. */
  zero: number
}

/** Gives a second of the file's sound; a promise while that is decoded. */
export type SoundSource = (second: number) => AudioBuffer | Promise<AudioBuffer>

/** By then a fade out has left the device. */
const STOPPED_MS = 80

/** Times that are worked out anew for each frame differ by less. */
const SAME_S = 0.0005
const isSame = (a: number, b: number) => a === b || Math.abs(a - b) < SAME_S

/** Whole samples: what follows one another then meets without a gap. */
const onSample = (time: number) => (time === Infinity ? time : Math.round(time * SOUND_RATE) / SOUND_RATE)

/** The sound of one clip, planned ahead on the audio clock: it begins and ends on the sample, however busy the page is. */
export class PlannedSound {
  readonly #plan: SoundPlan
  /** Fades in where the clip begins, and out where it ends. */
  readonly #edge: GainNode
  readonly #playing = new Set<AudioBufferSourceNode>()
  #nextSecond: number
  #plannedUntil = Number.NEGATIVE_INFINITY
  #isOver = false

  constructor(
    readonly strip: Strip,
    plan: SoundPlan,
    private readonly source: SoundSource,
  ) {
    this.#plan = { ...plan, begin: onSample(plan.begin), end: onSample(plan.end), zero: onSample(plan.zero) }
    const { begin, zero } = this.#plan
    this.#edge = new GainNode(strip.context, { gain: 0, channelCount: 2, channelCountMode: "explicit" })
    this.#edge.connect(strip.input.node)
    this.#nextSecond = Math.max(0, Math.floor(Math.max(begin, strip.context.currentTime) - zero))
  }

  /** Whether all that is still to be heard of it is as in that plan. */
  follows({ file, begin, end, zero }: SoundPlan): boolean {
    const own = this.#plan
    const { currentTime } = this.strip.context
    const hasBegun = Math.max(begin, own.begin) <= currentTime
    return file === own.file && isSame(zero, own.zero) && isSame(end, own.end) && (hasBegun || isSame(begin, own.begin))
  }

  /** Plans what sounds until then. */
  planUntil(time: number): void {
    const { zero, end } = this.#plan
    while (zero + this.#nextSecond < Math.min(time, end)) {
      const second = this.#nextSecond++
      const block = this.source(second)
      if (block instanceof AudioBuffer) this.#play(second, block)
      else
        block.then(
          (block) => this.#play(second, block),
          () => {},
        )
    }
  }

  /** Fades out, wherever it is. What takes its place begins `soon`. */
  stop(soon = 0): void {
    this.#isOver = true
    const time = this.strip.context.currentTime + soon
    if (this.#plan.begin > time || this.#plan.end <= time) {
      this.#close()
      return
    }
    this.#edge.gain.cancelAndHoldAtTime(time).linearRampToValueAtTime(0, time + DECLICK)
    setTimeout(() => this.#close(), STOPPED_MS)
  }

  #play(second: number, buffer: AudioBuffer): void {
    if (this.#isOver) return
    const { begin, end, zero } = this.#plan
    const { context } = this.strip
    const [start, until] = [zero + second, Math.min(zero + second + 1, end)]
    const from = Math.max(start, begin, context.currentTime + SOON_S)
    if (from >= until) return
    const node = new AudioBufferSourceNode(context, { buffer })
    node.connect(this.#edge)
    node.onended = () => this.#playing.delete(node)
    node.start(from, from - start, until - from)
    this.#playing.add(node)

    const fade = Math.min(DECLICK, (until - from) / 2)
    const { gain } = this.#edge
    // Also one that comes late, as its file was still being decoded.
    if (!isSame(from, this.#plannedUntil)) gain.setValueAtTime(0, from).linearRampToValueAtTime(1, from + fade)
    if (until === end) gain.setValueAtTime(1, end - fade).linearRampToValueAtTime(0, end)
    this.#plannedUntil = until
  }

  #close(): void {
    for (const node of this.#playing) node.stop()
    this.#playing.clear()
    this.strip.disconnect()
  }
}
