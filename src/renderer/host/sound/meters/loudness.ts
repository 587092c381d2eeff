// Loudness as broadcasters measure it (ITU-R BS.1770-4, EBU R128). It runs on the audio thread: it allocates nothing
// while it measures, and takes the same memory however long a programme plays.

import { type Biquad, kWeighting } from "../../../../shared/media/k-weighting"
import { TruePeak } from "./true-peak"

/** Since the last reset. A value is null until there is enough sound for it, and for silence. */
export interface Loudness {
  /** Of the last 400 ms, in LUFS. */
  momentary: number | null
  /** Of the last 3 s, in LUFS. */
  shortTerm: number | null
  /** Of everything that is loud enough to count, in LUFS. */
  integrated: number | null
  /** In dBTP. */
  truePeak: number | null
}

const LUFS_OFFSET = -0.691
/** A block counts only when it is louder than this. */
const ABSOLUTE_GATE = -70
/** What is this much quieter than the rest doesn't count either. */
const RELATIVE_GATE = -10

const SLOTS_PER_SECOND = 10
const MOMENTARY_SLOTS = 4
const SHORT_SLOTS = 30

/** The blocks that count are kept by their loudness, from the absolute gate up. */
const BINS_PER_LU = 100
const BIN_COUNT = 12_000

export class LoudnessMeter {
  readonly #channels: WeighedChannel[]
  readonly #slotLength: number
  /** Samples in the slot that is being filled. */
  #count = 0
  /** The mean energy of each of the last slots. */
  readonly #slots = new Float64Array(SHORT_SLOTS)
  #nextSlot = 0
  #filledSlots = 0
  readonly #binEnergies = new Float64Array(BIN_COUNT)
  readonly #binCounts = new Float64Array(BIN_COUNT)
  #gatedEnergy = 0
  #gatedCount = 0

  constructor(rate: number, channels = 2) {
    const stages = kWeighting(rate)
    this.#channels = Array.from({ length: channels }, () => new WeighedChannel(stages))
    this.#slotLength = Math.round(rate / SLOTS_PER_SECOND)
  }

  /** Takes the next `frames` samples of each channel; those that a channel lacks are silent. */
  process(input: readonly ArrayLike<number>[], frames: number): void {
    for (let from = 0, to = 0; from < frames; from = to) {
      to = Math.min(frames, from + this.#slotLength - this.#count)
      for (let i = 0; i < this.#channels.length; i++) this.#channels[i]!.add(input[i], from, to)
      this.#count += to - from
      if (this.#count === this.#slotLength) this.#closeSlot()
    }
  }

  read(): Loudness {
    let peak = 0
    for (const { truePeak } of this.#channels) peak = Math.max(peak, truePeak.max)
    return {
      momentary: shown(this.#latest(MOMENTARY_SLOTS)),
      shortTerm: shown(this.#latest(SHORT_SLOTS)),
      integrated: shown(this.#gated()),
      truePeak: peak > 0 ? toDb(peak) : null,
    }
  }

  /** Starts a new measurement. */
  reset(): void {
    for (const channel of this.#channels) channel.reset()
    this.#count = 0
    this.#nextSlot = 0
    this.#filledSlots = 0
    this.#binEnergies.fill(0)
    this.#binCounts.fill(0)
    this.#gatedEnergy = 0
    this.#gatedCount = 0
  }

  #closeSlot(): void {
    let energy = 0
    for (const channel of this.#channels) energy += channel.takeEnergy()
    this.#slots[this.#nextSlot] = energy / this.#slotLength
    this.#nextSlot = (this.#nextSlot + 1) % SHORT_SLOTS
    this.#filledSlots = Math.min(this.#filledSlots + 1, SHORT_SLOTS)
    this.#count = 0

    const block = this.#latest(MOMENTARY_SLOTS)
    const loudness = lufs(block)
    if (!(loudness > ABSOLUTE_GATE)) return
    const bin = Math.min(BIN_COUNT - 1, Math.floor((loudness - ABSOLUTE_GATE) * BINS_PER_LU))
    this.#binEnergies[bin]! += block
    this.#binCounts[bin]! += 1
    this.#gatedEnergy += block
    this.#gatedCount += 1
  }

  /** The mean energy of the last slots; none until that many have filled. */
  #latest(slots: number): number {
    if (this.#filledSlots < slots) return Number.NaN
    let energy = 0
    for (let back = 1; back <= slots; back++)
      energy += this.#slots[(this.#nextSlot - back + SHORT_SLOTS) % SHORT_SLOTS]!
    return energy / slots
  }

  /** The mean energy of the blocks that both gates let pass; none where there are none. */
  #gated(): number {
    if (this.#gatedCount === 0) return Number.NaN
    const gate = lufs(this.#gatedEnergy / this.#gatedCount) + RELATIVE_GATE
    let [energy, count] = [0, 0]
    for (let bin = Math.max(0, Math.ceil((gate - ABSOLUTE_GATE) * BINS_PER_LU)); bin < BIN_COUNT; bin++) {
      energy += this.#binEnergies[bin]!
      count += this.#binCounts[bin]!
    }
    return energy / count
  }
}

/** Adds up the energy of one channel as ears weigh it, and follows its true peak. */
class WeighedChannel {
  readonly truePeak = new TruePeak()
  readonly #stages: readonly [Biquad, Biquad]
  /** Two values of each stage. */
  readonly #state = new Float64Array(4)
  #energy = 0

  constructor(stages: readonly [Biquad, Biquad]) {
    this.#stages = stages
  }

  add(samples: ArrayLike<number> | undefined, from: number, to: number): void {
    const [shelf, highPass] = this.#stages
    const length = samples?.length ?? 0
    let [s1, s2, s3, s4] = [this.#state[0]!, this.#state[1]!, this.#state[2]!, this.#state[3]!]
    let energy = this.#energy
    for (let i = from; i < to; i++) {
      const x = i < length ? samples![i]! : 0
      this.truePeak.push(x)
      const y = shelf.b0 * x + s1
      s1 = shelf.b1 * x - shelf.a1 * y + s2
      s2 = shelf.b2 * x - shelf.a2 * y
      const z = highPass.b0 * y + s3
      s3 = highPass.b1 * y - highPass.a1 * z + s4
      s4 = highPass.b2 * y - highPass.a2 * z
      energy += z * z
    }
    this.#state[0] = s1
    this.#state[1] = s2
    this.#state[2] = s3
    this.#state[3] = s4
    this.#energy = energy
  }

  /** The energy since it was last taken. */
  takeEnergy(): number {
    const energy = this.#energy
    this.#energy = 0
    return energy
  }

  reset(): void {
    this.truePeak.reset()
    this.#state.fill(0)
    this.#energy = 0
  }
}

/** A linear value in decibels. */
export const toDb = (value: number): number => (value > 0 ? 20 * Math.log10(value) : Number.NEGATIVE_INFINITY)

const lufs = (energy: number) => LUFS_OFFSET + 10 * Math.log10(energy)

function shown(energy: number): number | null {
  const loudness = lufs(energy)
  return Number.isFinite(loudness) && loudness >= ABSOLUTE_GATE ? loudness : null
}
