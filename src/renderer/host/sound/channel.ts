import { panGains } from "../../../shared/export/pan"
import { DECLICK, SmoothGain } from "./smooth-gain"

/** How a media element sounds in the mix. */
export interface Level {
  /** A linear factor; 0 is silence. */
  gain: number
  /** From -100, all left, to 100, all right. */
  pan: number
  /** The lane of the timeline that it lies on; empty when it lies on none. */
  lane: string
}

/** A fade out has ended by then, and the element can be paused unheard. */
const STOP_MS = DECLICK * 1000 + 5

/**
 * One media element's way into the mix. Its input is open only while the element really sounds, so each start fades in,
 * also after a seek or a wait for data.
 */
export class Channel {
  lane: string | undefined
  readonly #element: HTMLMediaElement
  readonly #source: MediaElementAudioSourceNode
  readonly #input: SmoothGain
  readonly #left: SmoothGain
  readonly #right: SmoothGain
  readonly #output: ChannelMergerNode
  readonly #listening = new AbortController()
  /** What a fade in rises to. */
  #gain: number
  #isShut: boolean
  /** The pause that follows a fade out. */
  #pausing: ReturnType<typeof setTimeout> | undefined

  /** Fails when the element's sound already goes elsewhere. */
  constructor(context: AudioContext, element: HTMLMediaElement, { gain, pan }: Level) {
    this.#element = element
    this.#source = context.createMediaElementSource(element)
    this.#gain = gain
    this.#isShut = element.paused
    // Two channels whatever the file has, so that mono reaches both sides.
    this.#input = new SmoothGain(context, this.#isShut ? 0 : gain, { channelCount: 2, channelCountMode: "explicit" })
    const sides = panGains(pan)
    this.#left = new SmoothGain(context, sides.left)
    this.#right = new SmoothGain(context, sides.right)
    this.#output = new ChannelMergerNode(context, { numberOfInputs: 2 })

    const splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 })
    this.#source.connect(this.#input.node).connect(splitter)
    splitter.connect(this.#left.node, 0).connect(this.#output, 0, 0)
    splitter.connect(this.#right.node, 1).connect(this.#output, 0, 1)

    const { signal } = this.#listening
    element.addEventListener("playing", () => this.#open(), { signal })
    element.addEventListener("pause", () => this.#shut(), { signal })
    element.addEventListener("waiting", () => this.#shut(), { signal })
  }

  /** Moves the element's sound onto a lane. */
  connect(lane: string, bus: AudioNode): void {
    if (this.lane !== undefined) this.#output.disconnect()
    this.#output.connect(bus)
    this.lane = lane
  }

  set({ gain, pan }: Level): void {
    this.#gain = gain
    if (this.#pausing) {
      // Heard again before it was paused.
      if (gain > 0) {
        this.#keepPlaying()
        this.#input.fadeTo(gain)
      }
    } else if (!this.#isShut && !this.#input.isFading) {
      this.#input.glideTo(gain)
    }
    const { left, right } = panGains(pan)
    this.#left.glideTo(left)
    this.#right.glideTo(right)
  }

  /** Fades the element out, then pauses it. */
  stop(): void {
    if (this.#pausing) return
    if (this.#isShut || this.#source.context.state !== "running") {
      this.#element.pause()
      return
    }
    this.#input.fadeTo(0)
    this.#pausing = setTimeout(() => {
      this.#pausing = undefined
      this.#element.pause()
    }, STOP_MS)
  }

  /** Takes the element out of the mix, for good: a browser lets its sound go nowhere else again. */
  release(): void {
    this.#keepPlaying()
    this.#listening.abort()
    this.#source.disconnect()
    this.#output.disconnect()
  }

  #keepPlaying(): void {
    clearTimeout(this.#pausing)
    this.#pausing = undefined
  }

  #open(): void {
    this.#isShut = false
    this.#input.fadeTo(this.#gain, 0)
  }

  #shut(): void {
    this.#isShut = true
    this.#input.mute()
    if (!this.#pausing) return
    // One that ran out of data while it faded would play on once the data came.
    this.#keepPlaying()
    this.#element.pause()
  }
}
