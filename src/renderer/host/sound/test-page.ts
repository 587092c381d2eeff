// The page in which the mix is tested. It hears what the speakers would play.

import type { MeterReading } from "./meters/reading"
import { MASTER, PreviewMix } from "./preview-mix"
import { type HeardClip, prepareSound } from "./scene/scene-sound"
import type { Level } from "./strip"

export interface Heard {
  left: number[]
  right: number[]
}

const contexts: HeardContext[] = []

class HeardContext extends AudioContext {
  readonly #speakers = new GainNode(this, { channelCount: 2, channelCountMode: "explicit" })
  readonly heard: Heard = { left: [], right: [] }
  readonly ready: Promise<void>

  constructor(options?: AudioContextOptions) {
    super(options)
    contexts.push(this)
    this.ready = this.audioWorklet.addModule("test-recorder.js").then(() => {
      const recorder = new AudioWorkletNode(this, "recorder", { channelCount: 2, channelCountMode: "explicit" })
      recorder.port.onmessage = ({ data: [left, right] }) => {
        this.heard.left.push(...left)
        this.heard.right.push(...right)
      }
      this.#speakers.connect(recorder).connect(super.destination)
    })
  }

  override get destination(): AudioDestinationNode {
    return this.#speakers as AudioNode as AudioDestinationNode
  }
}

globalThis.AudioContext = HeardContext

const MIDDLE: Level = { gain: 1, pan: 0, lane: "" }
const NO_MORE = new Set<string>()

/** A mix of its own for each test, with files that are ready to play. */
async function start(...files: string[]) {
  const mix = new PreviewMix()
  mix.resume()
  return { mix, elements: (await Promise.all(files.map(load))) as [HTMLAudioElement, HTMLAudioElement] }
}

async function load(file: string): Promise<HTMLAudioElement> {
  const element = new Audio(file)
  await event(element, "canplaythrough")
  return element
}

const event = (element: HTMLAudioElement, name: string) =>
  new Promise((resolve) => element.addEventListener(name, resolve, { once: true }))

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Waits until that much more was heard; answers everything since the mix began. */
async function hear(seconds: number): Promise<Heard> {
  const { heard, sampleRate, ready } = contexts.at(-1)!
  await ready
  const enough = heard.left.length + seconds * sampleRate
  while (heard.left.length < enough) await wait(5)
  return heard
}

const latest = ({ left, right }: Heard): [number, number] => [left.at(-1)!, right.at(-1)!]

export const soundPage = {
  /** Whether playback waits for a device that never starts, so many milliseconds after each of two plays began. */
  async waits(file: string, times: number[]): Promise<boolean[][]> {
    const { mix, elements } = await start(file)
    mix.route(elements[0], MIDDLE)
    contexts.at(-1)!.getOutputTimestamp = () => ({ contextTime: 0, performanceTime: 0 })
    return [1, 2].map(() => {
      mix.resume()
      const now = performance.now()
      return times.map((ms) => mix.isWaking(now + ms))
    })
  },

  /** What is heard of a file on both sides, once each level has settled. */
  async levels(file: string, levels: (Level & { master: number })[]): Promise<[number, number][]> {
    const { mix, elements } = await start(file)
    const found = []
    for (const { master, ...level } of levels) {
      mix.route(elements[0], level)
      mix.setMaster(master)
      if (elements[0].paused) await elements[0].play()
      found.push(latest(await hear(0.15)))
    }
    mix.suspend()
    return found
  },

  /** A file that starts, plays for a moment, and is stopped. */
  async startAndStop(file: string, gain: number): Promise<Heard> {
    const { mix, elements } = await start(file)
    mix.route(elements[0], { ...MIDDLE, gain })
    await hear(0.02)
    await elements[0].play()
    await hear(0.1)
    mix.stop(elements[0])
    mix.route(elements[0], { ...MIDDLE, gain: 0 })
    await event(elements[0], "pause")
    const heard = await hear(0.05)
    mix.suspend()
    return heard
  },

  /** Stops a file, then changes its mind; then lets it run out of data while it is being stopped. */
  async stopTwice(file: string) {
    const { mix, elements } = await start(file)
    const [element] = elements
    mix.route(element, MIDDLE)
    await element.play()
    await hear(0.1)
    mix.stop(element)
    await wait(2)
    mix.route(element, { ...MIDDLE, gain: 0.5 })
    const playedOn = latest(await hear(0.1))[0]
    mix.stop(element)
    element.dispatchEvent(new Event("waiting"))
    const wasPaused = element.paused
    mix.suspend()
    return { playedOn, wasPaused }
  },

  /** Plays a file whose volume holds each value from its time on, as the editor does: the level is set on each frame. */
  async playVolume(file: string, volume: [time: number, gain: number][], until: number): Promise<Heard> {
    const { mix, elements } = await start(file)
    const [element] = elements
    const set = () => {
      const gain = volume.findLast(([time]) => time <= element.currentTime)![1]
      mix.route(element, { ...MIDDLE, gain })
    }
    set()
    await hear(0)
    await element.play()
    while (element.currentTime < until) {
      set()
      await new Promise(requestAnimationFrame)
    }
    mix.suspend()
    return contexts.at(-1)!.heard
  },

  /** Two files on lanes of their own: both, one alone, and both after a solo came and went while nothing played. */
  async solo(...files: [string, string]): Promise<number[]> {
    const { mix, elements } = await start(...files)
    for (const [i, element] of elements.entries()) {
      mix.route(element, { ...MIDDLE, lane: `A${i + 1}` })
      await element.play()
    }
    const both = await hear(0.1).then(latest)
    mix.setSolo(new Set(["A1"]))
    const one = await hear(0.2).then(latest)
    mix.setSolo(NO_MORE)
    await hear(0.2)
    mix.suspend()
    await wait(50)
    mix.setSolo(new Set(["A1"]))
    mix.setSolo(NO_MORE)
    mix.resume()
    const again = await hear(0.2).then(latest)
    mix.suspend()
    return [both[0], one[0], again[0]]
  },

  /** What the meters say of a file; after a jump of the playhead; and how often once nobody watches. */
  async meter(file: string) {
    const { mix, elements } = await start(file)
    const readings: Record<string, MeterReading[]> = { [MASTER]: [], A1: [], A2: [] }
    const endings = Object.entries(readings).map(([key, list]) => mix.watch(key, (reading) => list.push(reading)))
    mix.route(elements[0], { ...MIDDLE, lane: "A1" })
    mix.follow("index.tsx:scene1", 0)
    await elements[0].play()
    await hear(1)
    mix.follow("index.tsx:scene1", 0.9)
    await hear(0.1)
    const [played, counts] = [readings[MASTER]!.at(-1)!, Object.values(readings).map(({ length }) => length)]
    mix.follow("index.tsx:scene1", 4)
    await hear(0.1)
    const jumped = readings[MASTER]!.at(-1)!
    for (const end of endings) end()
    await hear(0.05)
    const before = readings[MASTER]!.length
    await hear(0.2)
    mix.suspend()
    return { played, lane: readings.A1!.at(-1)!, counts, jumped, after: readings[MASTER]!.length - before }
  },

  /** What is heard of a file that plays on after it was let go. */
  async release(file: string): Promise<{ heard: number; isPlaying: boolean }> {
    const { mix, elements } = await start(file)
    mix.route(elements[0], MIDDLE)
    await elements[0].play()
    await hear(0.1)
    mix.release(elements[0])
    const heard = latest(await hear(0.1))[0]
    const isPlaying = !elements[0].paused
    elements[0].pause()
    mix.suspend()
    return { heard, isPlaying }
  },

  /** Plays clips of a scene for so long, as the editor does; answers all that was heard. */
  async playScene(clips: HeardClip[], seconds: number, loop?: [start: number, end: number]): Promise<Heard> {
    await prepareSound(clips, 0)
    const mix = new PreviewMix()
    mix.route(new Audio(), MIDDLE)
    mix.resume()
    await contexts.at(-1)!.ready
    let [time, last] = [0, Number.NaN]
    for (let played = 0; played < seconds; ) {
      mix.playScene(time, clips, loop)
      const now = await new Promise(requestAnimationFrame)
      const heard = mix.heardAt(now)
      const passed = heard === undefined || Number.isNaN(last) ? 0 : heard - last
      last = heard ?? Number.NaN
      played += passed
      time += passed
      if (loop && time >= loop[1]) time -= loop[1] - loop[0]
    }
    const { heard } = contexts.at(-1)!
    mix.stopScene()
    mix.suspend()
    await wait(200)
    return heard
  },

  /** How many audio graphs a mix makes that plays nothing. */
  idle(): number {
    const { length } = contexts
    const mix = new PreviewMix()
    mix.setMaster(0.5)
    mix.setSolo(new Set(["A1"]))
    mix.follow("index.tsx:scene1", 0)
    for (const key of [MASTER, "A1"]) mix.watch(key, () => {})
    mix.stop(new Audio())
    mix.resume()
    mix.suspend()
    return contexts.length - length
  },

  /** A page without meters, then one without any audio graph. */
  async broken(file: string) {
    const { mix, elements } = await start(file)
    mix.meterScript = "missing.js"
    mix.watch(MASTER, () => {})
    mix.route(elements[0], MIDDLE)
    await elements[0].play()
    const heard = latest(await hear(0.1))[0]
    const metersWork = [mix.metersWork()]
    mix.suspend()
    globalThis.AudioContext = class {
      constructor() {
        throw new Error("There is no audio here.")
      }
    } as unknown as typeof AudioContext
    const silent = new PreviewMix()
    const routed = silent.route(new Audio(), MIDDLE)
    metersWork.push(silent.metersWork())
    globalThis.AudioContext = HeardContext
    return { heard, metersWork, routed }
  },
}

Object.assign(globalThis, { page: soundPage })
