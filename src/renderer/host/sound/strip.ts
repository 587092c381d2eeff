import { panGains } from "../../../shared/export/pan"
import { SmoothGain } from "./smooth-gain"

/** How something sounds in the mix. */
export interface Level {
  /** A linear factor; 0 is silence. */
  gain: number
  /** From -100, all left, to 100, all right. */
  pan: number
  /** The lane of the timeline that it lies on; empty when it lies on none. */
  lane: string
}

/** One sound's way into the mix: its level, its pan, and the lane that it goes to. */
export class Strip {
  /** Where the sound comes in, and its level. */
  readonly input: SmoothGain
  readonly #left: SmoothGain
  readonly #right: SmoothGain
  readonly #output: ChannelMergerNode
  #lane: string | undefined

  constructor(
    readonly context: AudioContext,
    gain: number,
    pan: number,
  ) {
    // Two channels whatever the file has, so that mono reaches both sides.
    this.input = new SmoothGain(context, gain, { channelCount: 2, channelCountMode: "explicit" })
    const sides = panGains(pan)
    this.#left = new SmoothGain(context, sides.left)
    this.#right = new SmoothGain(context, sides.right)
    this.#output = new ChannelMergerNode(context, { numberOfInputs: 2 })
    const splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 })
    this.input.node.connect(splitter)
    splitter.connect(this.#left.node, 0).connect(this.#output, 0, 0)
    splitter.connect(this.#right.node, 1).connect(this.#output, 0, 1)
  }

  panTo(pan: number): void {
    const { left, right } = panGains(pan)
    this.#left.glideTo(left)
    this.#right.glideTo(right)
  }

  /** Moves the sound onto a lane. */
  connect(lane: string, bus: (lane: string) => AudioNode): void {
    if (this.#lane === lane) return
    if (this.#lane !== undefined) this.#output.disconnect()
    this.#output.connect(bus(lane))
    this.#lane = lane
  }

  disconnect(): void {
    this.#output.disconnect()
  }
}
