import { clampPan, panGains } from "../../../shared/export/pan"
import type { AudioClip, SampledTrack } from "../../../shared/export/plan"
import { MIX_RATE } from "../../media/sound/sound-reader"
import { type ClipJoins, DECLICK_S } from "./clip-edges"
import { fadedTo } from "./fades"

/** Keyframed values are sampled every 10 ms; between those the gain runs straight. */
const STEP = MIX_RATE / 100

/** How loud a clip is on each side, frame by frame. */
export class ClipLevel {
  /** Frames of the short fades that its cuts get. */
  readonly #start: number
  readonly #end: number

  constructor(
    private readonly clip: AudioClip,
    joins: ClipJoins,
    private readonly frames: number,
  ) {
    const declick = Math.min(DECLICK_S, clip.duration / 2) * MIX_RATE
    this.#start = joins.start ? declick : 0
    this.#end = joins.end ? declick : 0
  }

  /** Adds the clip's sound from its frame `first` on to a mix, where that lies at `at`. */
  addTo(mix: Float32Array, at: number, sound: Float32Array, first: number): void {
    const { fades = [] } = this.clip
    const end = first + sound.length / 2
    for (let frame = first; frame < end; ) {
      const step = Math.floor(frame / STEP)
      const [from, to] = [this.#gains(step), this.#gains(step + 1)]
      const until = Math.min(end, (step + 1) * STEP)
      const isFlat = fades.length === 0 && frame >= this.#start && this.frames - until >= this.#end
      if (isFlat && from.left === to.left && from.right === to.right) {
        // Most of any film.
        for (let i = 2 * (frame - first), out = 2 * at + i; frame < until; frame++, i += 2, out += 2) {
          mix[out]! += sound[i]! * from.left
          mix[out + 1]! += sound[i + 1]! * from.right
        }
      }
      for (; frame < until; frame++) {
        const left = this.frames - frame
        const rise = frame < this.#start ? frame / this.#start : 1
        const fall = left < this.#end ? left / this.#end : 1
        const level = fades.length > 0 ? rise * fall * fadedTo(fades, frame / MIX_RATE) : rise * fall
        const way = frame / STEP - step
        const i = 2 * (frame - first)
        const out = 2 * at + i
        mix[out]! += sound[i]! * level * (from.left + way * (to.left - from.left))
        mix[out + 1]! += sound[i + 1]! * level * (from.right + way * (to.right - from.right))
      }
    }
  }

  #gains(step: number): { left: number; right: number } {
    const { volumeTrack, volumeDb, panTrack, pan } = this.clip
    const gain = 10 ** ((valueAt(volumeTrack, step) ?? volumeDb) / 20)
    const { left, right } = panGains(clampPan(valueAt(panTrack, step) ?? pan))
    return { left: gain * left, right: gain * right }
  }
}

const valueAt = (track: SampledTrack | undefined, step: number) => track?.[Math.min(step, track.length - 1)]?.[1]
