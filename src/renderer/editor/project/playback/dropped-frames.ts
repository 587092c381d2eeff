import { createSignal } from "solid-js"
import type { Picture } from "../picture/picture"
import { DropLog } from "./drop-log"
import { CALM_MS } from "./playhead"

/** Measures which frames are lost while the project plays at its own speed. */
export function createDroppedFrames({ mount, scene, fps }: Pick<Picture, "mount" | "scene" | "fps">) {
  /** Moves when the log changed, though not with every frame: who shows it reads it whole. */
  const [dropRev, setDropRev] = createSignal(0)
  const log = new DropLog()
  const lostByDecoders = () => mount()?.media.droppedFrames() ?? 0
  let lostBefore = 0
  let isChanged = false
  let publishedAt = -CALM_MS

  function publish(): void {
    if (!isChanged) return
    isChanged = false
    publishedAt = performance.now()
    setDropRev((count) => count + 1)
  }

  return {
    droppedRanges(): [start: number, end: number][] {
      dropRev()
      const source = scene()?.source
      return source ? log.ranges(source, fps()) : []
    },
    /** Playback starts: what was lost before is not its loss. */
    startMeasuring(): void {
      lostBefore = lostByDecoders()
    },
    measureStep(from: number, to: number): void {
      const lost = lostByDecoders()
      const source = scene()?.source
      if (source && log.record(source, from, to, fps(), lost > lostBefore)) isChanged = true
      lostBefore = lost
      if (performance.now() - publishedAt >= CALM_MS) publish()
    },
    publishDropped: publish,
  }
}
