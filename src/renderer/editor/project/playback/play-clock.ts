import type { PreviewMix } from "../../../host/sound/preview-mix"

/** Tells how long playback has gone on: by the sound that is heard, so that the picture stays with it. */
export function createPlayClock(mix: Pick<PreviewMix, "heardAt" | "isWaking">) {
  let frameMs = 0
  let heard: number | undefined

  return {
    start(): void {
      frameMs = performance.now()
      heard = undefined
    },
    /** Seconds since the last frame. With sound, playback waits until that starts. */
    passed(nowMs: number, hasSound: boolean): number {
      const [lastMs, last] = [frameMs, heard]
      // The first frame can have begun before playback did.
      frameMs = Math.max(lastMs, nowMs)
      heard = mix.heardAt(nowMs)
      if (heard !== undefined) return heard - (last ?? heard)
      return hasSound && mix.isWaking(nowMs) ? 0 : (frameMs - lastMs) / 1000
    },
  }
}
