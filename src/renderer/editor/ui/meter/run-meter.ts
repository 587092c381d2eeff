import { type Accessor, createEffect, createMemo, on, onCleanup, untrack } from "solid-js"
import type { MeterReading } from "../../../host/sound/meters/reading"
import { previewMix } from "../../../host/sound/preview-mix"
import { Ballistics } from "./ballistics"

interface MeterView {
  /** What it listens to: `MASTER`, or the id of a lane. */
  point: Accessor<string>
  /** Whether what is heard there counts now. */
  isLive: Accessor<boolean>
  /** Moves with each picture of what plays. A live meter is drawn with it: a paint of its own would cost as much again. */
  tick: Accessor<unknown>
  draw(bars: Ballistics): void
  onReading?(reading: MeterReading): void
}

/**
 * Runs a meter on the preview mix for as long as its view stands. It draws while it is live and until its bars have come
 * to rest; then it costs nothing. Gives what draws it once more, for when its size has changed.
 */
export function runMeter({ point, isLive, tick, draw, onReading }: MeterView): () => void {
  const bars = new Ballistics()
  let frame = 0
  let drawnAt: number | undefined

  const wake = () => {
    frame ||= requestAnimationFrame(step)
  }

  function step(now: number): void {
    frame = 0
    const isOn = untrack(isLive)
    const isMoving = bars.step((now - (drawnAt ?? now)) / 1000, isOn)
    draw(bars)
    drawnAt = isMoving || isOn ? now : undefined
    if (isMoving && !isOn) wake()
  }

  // Lanes are made anew with each change; the one in this place may still be the same.
  const watched = createMemo(point)
  createEffect(() => {
    const listen = (reading: MeterReading) => {
      bars.take(reading.peaks)
      onReading?.(reading)
      if (!untrack(isLive)) wake()
    }
    onCleanup(previewMix.watch(watched(), listen))
  })
  createEffect(on(isLive, wake))
  createEffect(on(tick, () => isLive() && step(performance.now()), { defer: true }))
  onCleanup(() => cancelAnimationFrame(frame))
  return wake
}
