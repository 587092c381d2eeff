// What one mount runs in: the clock, the inspector's values and the work that a capture waits for.

import { type Accessor, createContext, createSignal, type Setter, type Signal } from "solid-js"
import type { World } from "../scene/world"

export interface Host {
  readonly world: World
  /** Seconds on the composition's time line. */
  readonly time: Accessor<number>
  readonly setTime: Setter<number>
  readonly playing: Accessor<boolean>
  readonly setPlaying: Setter<boolean>
  /** Seconds since the previous clock step. */
  readonly delta: Accessor<number>
  readonly setDelta: Setter<number>
  /** Output pixels per scene pixel. */
  readonly resolution: Accessor<number>
  readonly setResolution: Setter<number>
  /** Work that must end before a frame is sampled. Each entry settles in time and never fails. */
  readonly holds: Set<Promise<void>>
  /** Why some of it came to nothing. */
  readonly lost: Set<string>
  /** Whether `hold` records work: only for captures and exports. */
  holding: boolean
  /** The live value of each `@inspect` constant by "<file>:<name>". */
  readonly inspect: Map<string, Signal<unknown>>
  /** What each of them was written with, in the order first read. */
  readonly inspectDefaults: Map<string, unknown>
}

export const HostContext = createContext<Host>()

/** The starting values are what the inspector showed before the project was mounted anew. */
export function createHost(world: World, inspect: Iterable<[key: string, value: unknown]> = []): Host {
  // Set to the same time, it still has everything that follows it drawn again.
  const [time, setTime] = createSignal(0, { equals: false })
  const [playing, setPlaying] = createSignal(false)
  const [delta, setDelta] = createSignal(0)
  const [resolution, setResolution] = createSignal(1)
  const signals = Array.from(inspect, ([key, value]): [string, Signal<unknown>] => [key, createSignal(value)])
  return {
    world,
    time,
    setTime,
    playing,
    setPlaying,
    delta,
    setDelta,
    resolution,
    setResolution,
    holds: new Set(),
    lost: new Set(),
    holding: false,
    inspect: new Map(signals),
    inspectDefaults: new Map(),
  }
}
