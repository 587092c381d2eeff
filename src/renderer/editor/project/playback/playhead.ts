import { createSignal, untrack } from "solid-js"

/** Views that need not follow every frame look again no more often than this while the project plays. */
export const CALM_MS = 500

export type Playhead = ReturnType<typeof createPlayhead>

/** Where the open project is in time, and what tells its views to look again. */
export function createPlayhead() {
  /** Seconds of the scene. */
  const [time, moveTo] = createSignal(0)
  const [playing, setPlaying] = createSignal(false)
  /** Moves with every change worth a redraw. */
  const [tick, setTick] = createSignal(0)
  /** As `tick`, but seldom while playing. */
  const [calm, setCalm] = createSignal(0)
  let calmedAt = -CALM_MS

  function bump(): void {
    setTick((count) => count + 1)
    const now = performance.now()
    if (untrack(playing) && now - calmedAt < CALM_MS) return
    calmedAt = now
    setCalm((count) => count + 1)
  }

  return { time, moveTo, playing, setPlaying, tick, calm, bump }
}
