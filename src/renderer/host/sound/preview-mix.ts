import { createSignal } from "solid-js"
import { SOUND_RATE } from "../../../shared/media/sound-block"
import { AudioClock, frameTime } from "./audio-clock"
import { Channel } from "./channel"
import { type MeterListener, type MeterPoint, Meters } from "./meters/meters"
import { type HeardClip, SceneSound } from "./scene/scene-sound"
import { SmoothGain } from "./smooth-gain"
import type { Level } from "./strip"

// Everything that is heard in the editor goes through one audio graph: the clips of a scene and media elements that play by
// themselves into the buses of their lanes, each lane into the master, the master to the speakers. Meters listen to this same graph, so they show what is heard.
// Exports and captures never pass through it, so a solo changes no file.

/** The key of the whole mix, among the lanes that can be watched. */
export const MASTER = "master"

/** By then what fades out is over. */
const FADED_MS = 100
/**
 * One that slept takes a second to start. A device that hasn't by then may never do so: playback goes on without sound, and
 * doesn't wait for it again.
 */
const STARTS_WITHIN_MS = 1500
/** Until a device tells its place, it is taken to start within this time. */
const WAKES_S = 0.2
const NO_LANES: ReadonlySet<string> = new Set()

interface Graph {
  context: AudioContext
  clock: AudioClock
  master: SmoothGain
  scene: SceneSound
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
  #waitsMs = STARTS_WITHIN_MS
  #sleeping: ReturnType<typeof setTimeout> | undefined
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
    channel.strip.connect(level.lane, this.#busNode)
    return true
  }

  /**
   * Has a scene's clips sound, each at its time, while the frame at that second of the scene is drawn. `loop` is the part
   * that playback repeats.
   */
  playScene(time: number, clips: readonly HeardClip[], loop?: readonly [start: number, end: number]): void {
    const graph = clips.length > 0 ? this.#open() : this.#graph
    const now = graph?.clock.at(frameTime())
    if (now !== undefined) graph!.scene.play(time, clips, now, loop)
  }

  /** Fades the scene out. */
  stopScene(): void {
    this.#graph?.scene.stop()
  }

  /** When that second of the scene was heard, on the page's clock; nothing while no scene sounds. */
  sceneHeardMs(time: number): number | undefined {
    const ms = this.#graph?.scene.heardMs(time)
    return Number.isFinite(ms) ? ms : undefined
  }

  /**
   * Where the sound is that is heard while the frame is on screen, in seconds of a clock of its own; nothing while no sound
   * runs. Whoever plays a scene goes on by it.
   */
  heardAt(frameMs: number): number | undefined {
    return this.#isRunning ? this.#graph?.clock.at(frameMs) : undefined
  }

  /** The device takes a moment until it is heard, for which playback waits. */
  isWaking(frameMs: number): boolean {
    if (!this.#graph) return false
    if (this.heardAt(frameMs) !== undefined) {
      this.#waitsMs = STARTS_WITHIN_MS
      return this.#graph.clock.isStanding(frameMs)
    }
    const isLate = frameMs - this.#graph.clock.wokenAt > this.#waitsMs
    if (isLate) this.#waitsMs = 0
    return !isLate
  }

  /** For how many seconds playback still waits for the device. */
  wakesFor(frameMs: number): number {
    return this.isWaking(frameMs) ? (this.#graph?.clock.standsFor(frameMs) ?? WAKES_S) : 0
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

  /** Nothing plays: the audio thread sleeps once all has faded. */
  suspend(): void {
    this.#isRunning = false
    this.#sleeping ??= setTimeout(() => {
      this.#sleeping = undefined
      this.#graph?.context.suspend().catch(() => {})
    }, FADED_MS)
  }

  resume(): void {
    this.#isRunning = true
    clearTimeout(this.#sleeping)
    this.#sleeping = undefined
    this.#graph?.clock.wake()
    this.#graph?.context.resume().catch(() => {})
  }

  /** Hears the readings of the whole mix (`MASTER`) or of a lane. Answers what ends that. */
  watch(key: string, listener: MeterListener): () => void {
    return this.#meters.watch(key, listener)
  }

  #open(): Graph | null {
    if (this.#graph !== undefined) return this.#graph
    try {
      const context = new AudioContext({ sampleRate: SOUND_RATE })
      const master = new SmoothGain(context, 1, { channelCount: 2, channelCountMode: "explicit" })
      master.node.connect(context.destination)
      const clock = new AudioClock(context)
      this.#graph = { context, clock, master, scene: new SceneSound({ context, clock, bus: this.#busNode }) }
      if (!this.#isRunning) this.suspend()
      void this.#meters.start(MASTER)
    } catch {
      this.#graph = null
      this.#giveUpMeters()
    }
    return this.#graph
  }

  readonly #busNode = (lane: string): AudioNode => this.#bus(lane).node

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
