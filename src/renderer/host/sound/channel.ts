import { DECLICK } from "./smooth-gain"
import { type Level, Strip } from "./strip"

/** A fade out has ended by then, and the element can be paused unheard. */
const STOP_MS = DECLICK * 1000 + 5

/**
 * One media element's way into the mix. Its input is open only while the element really sounds, so each start fades in,
 * also after a seek or a wait for data.
 */
export class Channel {
  readonly strip: Strip
  readonly #element: HTMLMediaElement
  readonly #source: MediaElementAudioSourceNode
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
    this.strip = new Strip(context, this.#isShut ? 0 : gain, pan)
    this.#source.connect(this.strip.input.node)

    const { signal } = this.#listening
    element.addEventListener("playing", () => this.#open(), { signal })
    element.addEventListener("pause", () => this.#shut(), { signal })
    element.addEventListener("waiting", () => this.#shut(), { signal })
  }

  set({ gain, pan }: Level): void {
    this.#gain = gain
    if (this.#pausing) {
      // Heard again before it was paused.
      if (gain > 0) {
        this.#keepPlaying()
        this.strip.input.fadeTo(gain)
      }
    } else if (!this.#isShut && !this.strip.input.isFading) {
      this.strip.input.glideTo(gain)
    }
    this.strip.panTo(pan)
  }

  /** Fades the element out, then pauses it. */
  stop(): void {
    if (this.#pausing) return
    if (this.#isShut || this.#source.context.state !== "running") {
      this.#element.pause()
      return
    }
    this.strip.input.fadeTo(0)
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
    this.strip.disconnect()
  }

  #keepPlaying(): void {
    clearTimeout(this.#pausing)
    this.#pausing = undefined
  }

  #open(): void {
    this.#isShut = false
    this.strip.input.fadeTo(this.#gain, 0)
  }

  #shut(): void {
    this.#isShut = true
    this.strip.input.mute()
    if (!this.#pausing) return
    // One that ran out of data while it faded would play on once the data came.
    this.#keepPlaying()
    this.#element.pause()
  }
}
