// What a composition may call in its components.

import { type Accessor, createSignal, useContext } from "solid-js"
import { FPS } from "../../shared/time"
import { within } from "../../shared/within"
import { type Host, HostContext } from "./host"

const HOLD_MS = 30_000

export interface Ticker {
  /** Seconds on the composition's time line. */
  time: Accessor<number>
  /** Seconds since the previous clock step. */
  delta: Accessor<number>
  playing: Accessor<boolean>
  /** The whole frame at the current time. */
  frame: Accessor<number>
  /** Has captures and exports wait for this work before they take the frame. */
  hold(work: Promise<unknown> | (() => unknown)): void
}

export function useTicker(): Ticker {
  const host = reachHost("useTicker")
  const { time, delta, playing } = host
  return {
    time,
    delta,
    playing,
    // A time that is a whole frame can fall a hair below it.
    frame: () => Math.floor(time() * FPS + 1e-6),
    hold: (work) => hold(host, work),
  }
}

/** Output pixels per scene pixel: more than 1 where an export is larger than the scene. */
export function useResolution(): Accessor<number> {
  return reachHost("useResolution").resolution
}

/** The live value of an `@inspect` constant; the compiler puts this in place of each read. */
export function __inspect<Value>(key: string, value: Value): Value {
  const host = useContext(HostContext)
  if (!host) return value
  if (!host.inspectDefaults.has(key)) host.inspectDefaults.set(key, value)
  if (!host.inspect.has(key)) host.inspect.set(key, createSignal<unknown>(value))
  return host.inspect.get(key)![0]() as Value
}

function reachHost(hook: string): Host {
  const host = useContext(HostContext)
  if (!host) throw new Error(`${hook} only works inside a mounted project (call it in a component body)`)
  return host
}

function hold({ holding, holds, lost }: Host, work: Promise<unknown> | (() => unknown)): void {
  if (!holding) return
  const done = new Promise((end) => end(typeof work === "function" ? work() : work)).catch((error) => {
    console.warn("[hold] rejected:", error)
    // Whoever asks anew gives up what it asked for before.
    if (error?.name !== "AbortError") lost.add(String(error?.message || error))
  })
  const late = () => lost.add(`it took longer than ${HOLD_MS / 1000} s`)
  const held = within(HOLD_MS, done, late).then(() => void holds.delete(held))
  holds.add(held)
}
