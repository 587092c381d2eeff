import { type Accessor, createSignal, untrack } from "solid-js"

/** Views that need not follow every frame look again no more often than this while the project plays. */
export const CALM_MS = 500

/** Where the open project is in time. */
export interface Playhead {
  /** Seconds of the scene. */
  time: Accessor<number>
  playing: Accessor<boolean>
  /** Moves with every change worth a redraw: only what draws each frame reads it. */
  tick: Accessor<number>
  /** As `tick`, but seldom while playing. */
  calm: Accessor<number>
  /** Asks for a redraw. */
  bump(): void
  /** Has what runs find the playhead at a time where it was. It is played on meanwhile. */
  asOf(time: number, run: () => void): void
  /** Playback goes on in this animation frame: what is drawn at once is on screen with it. */
  isStepping(): boolean
}

/** `onCalm` runs whenever `calm` moves. */
export function createPlayhead(onCalm: () => void, start = 0) {
  const [now, moveTo] = createSignal(start)
  let past: number | undefined
  const [playing, setPlaying] = createSignal(false)
  const [tick, setTick] = createSignal(0)
  const [calm, setCalm] = createSignal(0)
  let calmedAt = -CALM_MS
  let isStepping = false

  function bump(): void {
    setTick((count) => count + 1)
    const now = performance.now()
    if (untrack(playing) && now - calmedAt < CALM_MS) return
    calmedAt = now
    onCalm()
    setCalm((count) => count + 1)
  }

  return {
    time(): number {
      const time = now()
      return past ?? time
    },
    asOf(time: number, run: () => void): void {
      past = time
      try {
        run()
      } finally {
        past = undefined
      }
    },
    moveTo,
    playing,
    setPlaying,
    tick,
    calm,
    bump,
    isStepping: () => isStepping,
    /** Playback comes to another frame. */
    bumpAtOnce(): void {
      isStepping = true
      bump()
      isStepping = false
    },
  }
}
