import { createSignal } from "solid-js"
import { Channel, type Level } from "./channel"
import { type MeterListener, type MeterPoint, Meters } from "./meters/meters"
import { SmoothGain } from "./smooth-gain"

// Everything that is heard in the editor goes through one audio graph: each media element into the bus of its lane,
// each lane into the master, the master to the speakers. Meters listen to this same graph, so they show what is heard.
// Exports and captures never pass through it, so a solo changes no file.

/** The key of the whole mix, among the lanes that can be watched. */
export const MASTER = "master"

const SAMPLE_RATE = 48_000
const NO_LANES: ReadonlySet<string> = new Set()

interface Graph {
  context: AudioContext
  master: SmoothGain
}

export class PreviewMix {
  /** Where the page finds the built meter. */
  meterScript = "meter-processor.js"
  /** False once meters can't run; the sound itself goes on. */
  readonly metersWork: () => boolean
  /**
   * Made when the first thing plays, and not for a meter: it takes hold of the audio device for a moment even when it is
   * put to sleep at once. Null where the page can't have one.
   */
  #graph: Graph | null | undefined
  #isRunning = false
  readonly #channels = new Map<HTMLMediaElement, Channel>()
  readonly #buses = new Map<string, SmoothGain>()
  #solo = NO_LANES
  readonly #meters: Meters
  readonly #giveUpMeters: () => void
  #followed: { scene?: string; time: number | null } = { time: null }

  constructor() {
    const [metersWork, setMetersWork] = createSignal(true)
    this.metersWork = metersWork
    this.#giveUpMeters = () => setMetersWork(false)
    this.#meters = new Meters({
      script: () => this.meterScript,
      point: (key) => this.#point(key),
      onBroken: this.#giveUpMeters,
    })
  }

  /** Brings a media element to that level. False when it can't join the mix, and plays by itself. */
  route(element: HTMLMediaElement, level: Level): boolean {
    let channel = this.#channels.get(element)
    if (channel) {
      channel.set(level)
    } else {
      const graph = this.#open()
      if (!graph) return false
      try {
        channel = new Channel(graph.context, element, level)
      } catch {
        return false
      }
      this.#channels.set(element, channel)
    }
    if (channel.lane !== level.lane) channel.connect(level.lane, this.#bus(level.lane).node)
    return true
  }

  /** Fades the element out before it pauses it. */
  stop(element: HTMLMediaElement): void {
    const channel = this.#channels.get(element)
    if (channel) channel.stop()
    else element.pause()
  }

  /** Lets go of an element that will not be heard again. */
  release(element: HTMLMediaElement): void {
    this.#channels.get(element)?.release()
    this.#channels.delete(element)
  }

  /** The linear gain of the whole mix. */
  setMaster(gain: number): void {
    this.#graph?.master.glideTo(gain)
  }

  /** The lanes that may be heard; none means all. */
  setSolo(lanes: ReadonlySet<string>): void {
    if (lanes.size === this.#solo.size && [...lanes].every((lane) => this.#solo.has(lane))) return
    this.#solo = new Set(lanes)
    for (const [lane, bus] of this.#buses) bus.glideTo(this.#soloGain(lane))
  }

  /** Where playback is. Loudness is measured anew from each jump, and from each change of the scene. */
  follow(scene: string | undefined, time: number): void {
    if (scene !== this.#followed.scene || !continues(this.#followed.time, time)) this.resetLoudness()
    this.#followed = { scene, time }
  }

  resetLoudness(): void {
    this.#meters.reset(MASTER)
  }

  /** Nothing plays: the audio thread sleeps. */
  suspend(): void {
    this.#isRunning = false
    this.#graph?.context.suspend().catch(() => {})
  }

  resume(): void {
    this.#isRunning = true
    this.#graph?.context.resume().catch(() => {})
  }

  /** Hears the readings of the whole mix (`MASTER`) or of a lane. Answers what ends that. */
  watch(key: string, listener: MeterListener): () => void {
    return this.#meters.watch(key, listener)
  }

  #open(): Graph | null {
    if (this.#graph !== undefined) return this.#graph
    try {
      const context = new AudioContext({ sampleRate: SAMPLE_RATE })
      const master = new SmoothGain(context, 1, { channelCount: 2, channelCountMode: "explicit" })
      master.node.connect(context.destination)
      this.#graph = { context, master }
      if (!this.#isRunning) this.suspend()
      void this.#meters.start(MASTER)
    } catch {
      this.#graph = null
      this.#giveUpMeters()
    }
    return this.#graph
  }

  #bus(lane: string): SmoothGain {
    const present = this.#buses.get(lane)
    if (present) return present
    const { context, master } = this.#graph!
    const bus = new SmoothGain(context, this.#soloGain(lane))
    bus.node.connect(master.node)
    this.#buses.set(lane, bus)
    void this.#meters.start(lane)
    return bus
  }

  #soloGain(lane: string): number {
    return this.#solo.size === 0 || this.#solo.has(lane) ? 1 : 0
  }

  #point(key: string): MeterPoint | undefined {
    const gain = key === MASTER ? this.#graph?.master : this.#buses.get(key)
    return gain && { node: gain.node, measuresLoudness: key === MASTER }
  }
}

/** Whether a playhead at `time` has just played on from where it was. */
export function continues(last: number | null, time: number): boolean {
  return last !== null && time >= last && time - last <= 1
}

/** The page's one mix; the monitors share it, as only one of them plays at a time. */
export const previewMix = new PreviewMix()
