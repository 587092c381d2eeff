import { type Accessor, createSignal } from "solid-js"
import type { RealmState } from "../../runtime/patch/messages"

/** A value that this page shows and the composition reads. */
export type Live<Value> = readonly [read: Accessor<Value>, write: (value: Value) => void]

/** The clock and the inspector's values that a composition reads, kept on this side of its realm. */
export class RemoteHost {
  /** Whether the composition's `hold` work is recorded, so that a capture can wait for it. Set before the mount runs. */
  holding = false
  /** The live value of each `@inspect` constant by "<file>:<name>". */
  readonly inspect = new Map<string, Live<unknown>>()
  /** What the composition was written with, for each key that it has read. */
  readonly inspectDefaults = new Map<string, unknown>()
  #pending: RealmState | undefined

  readonly #time = this.#live(0, (time) => ({ time }))
  readonly #playing = this.#live(false, (playing) => ({ playing }))
  readonly #delta = this.#live(0, (delta) => ({ delta }))
  readonly #resolution = this.#live(1, (resolution) => ({ resolution }))

  /** Seconds on the composition's time line. */
  readonly time = this.#time[0]
  readonly setTime = this.#time[1]
  readonly playing = this.#playing[0]
  readonly setPlaying = this.#playing[1]
  /** Seconds since the previous frame. */
  readonly delta = this.#delta[0]
  readonly setDelta = this.#delta[1]
  /** Output pixels per scene pixel. */
  readonly resolution = this.#resolution[0]
  readonly setResolution = this.#resolution[1]

  constructor(
    inspect: Record<string, unknown>,
    private readonly onChange: () => void,
  ) {
    for (const [key, value] of Object.entries(inspect)) this.#inspect(key, value)
  }

  /** The composition has read a constant: the inspector can show it from now on. */
  defaulted(key: string, value: unknown): void {
    if (!this.inspectDefaults.has(key)) this.inspectDefaults.set(key, value)
    if (!this.inspect.has(key)) this.#inspect(key, value)
  }

  /** All values, for a realm that starts; none of them is pending any more. */
  snapshot(): RealmState {
    this.#pending = undefined
    const inspect = Object.fromEntries(Array.from(this.inspect, ([key, [value]]) => [key, value()]))
    return {
      time: this.time(),
      playing: this.playing(),
      delta: this.delta(),
      resolution: this.resolution(),
      inspect,
    }
  }

  /** What changed since the last call, if anything did. */
  take(): RealmState | undefined {
    const pending = this.#pending
    this.#pending = undefined
    return pending
  }

  #inspect(key: string, value: unknown): void {
    const change = (next: unknown) => ({ inspect: { ...this.#pending?.inspect, [key]: next } })
    this.inspect.set(key, this.#live(value, change))
  }

  #live<Value>(value: Value, change: (value: Value) => RealmState): Live<Value> {
    const [read, write] = createSignal(value)
    return [
      read,
      (next) => {
        write(() => next)
        this.#pending = { ...this.#pending, ...change(next) }
        this.onChange()
      },
    ]
  }
}
