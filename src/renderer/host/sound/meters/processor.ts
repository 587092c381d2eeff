// The meter on the audio thread. It is built as a script of its own, which the page's audio graph loads.

import { LoudnessMeter, toDb } from "./loudness"
import { METER_PROCESSOR, type MeterOptions, type MeterOrder, type MeterReading } from "./reading"

// The audio thread's own globals.
declare const sampleRate: number
declare function registerProcessor(name: string, processor: new (options: AudioWorkletNodeOptions) => object): void
declare class AudioWorkletProcessor {
  readonly port: MessagePort
}

const CHANNELS = 2
const POSTS_PER_SECOND = 30
/** How much time passes in a call that has no sound to measure. */
const QUIET_FRAMES = 128

class MeterProcessor extends AudioWorkletProcessor {
  readonly #loudness: LoudnessMeter | undefined
  readonly #peaks = new Float64Array(CHANNELS)
  readonly #framesPerPost = Math.round(sampleRate / POSTS_PER_SECOND)
  #frames = 0
  #isStopped = false

  constructor({ processorOptions }: AudioWorkletNodeOptions) {
    super()
    if ((processorOptions as MeterOptions).measuresLoudness) this.#loudness = new LoudnessMeter(sampleRate, CHANNELS)
    this.port.onmessage = ({ data }: MessageEvent<MeterOrder>) => {
      if (data === "stop") this.#isStopped = true
      else this.#loudness?.reset()
    }
  }

  /** Tells whether the meter goes on. */
  process([channels = []]: Float32Array[][]): boolean {
    if (this.#isStopped) return false
    const frames = channels[0]?.length ?? QUIET_FRAMES
    for (let i = 0; i < CHANNELS; i++) {
      const samples = channels[i]
      if (!samples) continue
      let peak = this.#peaks[i]!
      for (let at = 0; at < samples.length; at++) peak = Math.max(peak, Math.abs(samples[at]!))
      this.#peaks[i] = peak
    }
    this.#loudness?.process(channels, frames)
    this.#frames += frames
    if (this.#frames >= this.#framesPerPost) this.#post()
    return true
  }

  #post(): void {
    const reading: MeterReading = { peaks: Array.from(this.#peaks, toDb) }
    if (this.#loudness) reading.loudness = this.#loudness.read()
    this.port.postMessage(reading)
    this.#peaks.fill(0)
    this.#frames = 0
  }
}

registerProcessor(METER_PROCESSOR, MeterProcessor)
