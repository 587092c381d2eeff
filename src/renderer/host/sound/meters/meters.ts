// Meters on points of the mix: its whole, and each lane. A meter runs only while somebody watches it.

import { METER_PROCESSOR, type MeterOptions, type MeterOrder, type MeterReading } from "./reading"

export type MeterListener = (reading: MeterReading) => void

/** Where in the audio graph a meter listens. */
export interface MeterPoint {
  node: AudioNode
  measuresLoudness: boolean
}

export interface MeterSources {
  /** The address of the built meter. */
  script(): string
  /** None while nothing can sound there. */
  point(key: string): MeterPoint | undefined
  /** Meters can't run in this page; the sound goes on without them. */
  onBroken(): void
}

export class Meters {
  readonly #sources: MeterSources
  readonly #listeners = new Map<string, Set<MeterListener>>()
  readonly #taps = new Map<string, Tap | "loading">()
  /** The audio thread loads the script once; a load that failed fails for every meter. */
  #script: Promise<void> | undefined

  constructor(sources: MeterSources) {
    this.#sources = sources
  }

  /** Answers what ends the watching. */
  watch(key: string, listener: MeterListener): () => void {
    const listeners = this.#listeners.get(key) ?? new Set()
    this.#listeners.set(key, listeners.add(listener))
    void this.start(key)
    return () => {
      if (listeners.delete(listener) && listeners.size === 0) this.#stop(key)
    }
  }

  /** Starts the meter if it is watched and can run; call it again when its point has come to exist. */
  async start(key: string): Promise<void> {
    if (!this.#isWatched(key) || this.#taps.has(key)) return
    const point = this.#sources.point(key)
    if (!point) return
    this.#taps.set(key, "loading")
    try {
      this.#script ??= point.node.context.audioWorklet.addModule(this.#sources.script())
      await this.#script
      if (this.#isWatched(key)) this.#taps.set(key, new Tap(point, (reading) => this.#tell(key, reading)))
      else this.#taps.delete(key)
    } catch {
      this.#taps.delete(key)
      this.#sources.onBroken()
    }
  }

  /** Starts the loudness of that point anew. */
  reset(key: string): void {
    const tap = this.#taps.get(key)
    if (tap instanceof Tap) tap.order("reset")
  }

  #isWatched(key: string): boolean {
    return Boolean(this.#listeners.get(key)?.size)
  }

  #tell(key: string, reading: MeterReading): void {
    for (const listener of this.#listeners.get(key) ?? []) listener(reading)
  }

  /** One that still loads sees by itself that nobody watches. */
  #stop(key: string): void {
    const tap = this.#taps.get(key)
    if (!(tap instanceof Tap)) return
    tap.close()
    this.#taps.delete(key)
  }
}

class Tap {
  readonly #from: AudioNode
  readonly #meter: AudioWorkletNode
  /** Nothing runs that doesn't lead to the speakers, so the meter leads there in silence. */
  readonly #silence: GainNode

  constructor({ node, measuresLoudness }: MeterPoint, listener: MeterListener) {
    const processorOptions: MeterOptions = { measuresLoudness }
    this.#from = node
    this.#meter = new AudioWorkletNode(node.context, METER_PROCESSOR, {
      numberOfInputs: 1,
      numberOfOutputs: 1,
      channelCount: 2,
      channelCountMode: "explicit",
      processorOptions,
    })
    this.#meter.port.onmessage = ({ data }) => listener(data)
    this.#silence = new GainNode(node.context, { gain: 0 })
    node.connect(this.#meter).connect(this.#silence).connect(node.context.destination)
  }

  order(order: MeterOrder): void {
    this.#meter.port.postMessage(order)
  }

  close(): void {
    this.order("stop")
    this.#meter.port.onmessage = null
    this.#from.disconnect(this.#meter)
    this.#meter.disconnect()
    this.#silence.disconnect()
  }
}
