/** A longer step is a stall or a window that stopped drawing, and says nothing of the scene. */
const MAX_STEP = 5

/** Displays show no more frames than this, so a faster scene loses none by them. */
const MAX_JUDGED_FPS = 60

/** The frames of each scene, by its address, that were lost the last time they played. */
export class DropLog {
  readonly #scenes = new Map<string, Set<number>>()

  /**
   * Notes a step of playback; tells whether that changed the log. `lost` says that a decoder dropped frames. A clean
   * replay clears what an earlier one marked.
   */
  record(scene: string, from: number, to: number, fps: number, lost = false): boolean {
    const step = to - from
    if (step <= 0 || step > MAX_STEP) return false
    const hasDropped = lost || step * Math.min(fps, MAX_JUDGED_FPS) >= 1.5
    const frames = this.#scenes.get(scene) ?? new Set()
    if (hasDropped) this.#scenes.set(scene, frames)
    const { size } = frames
    const first = Math.floor(from * fps) + (lost ? 0 : 1)
    for (let frame = first; frame <= Math.floor(to * fps); frame++) {
      if (hasDropped) frames.add(frame)
      else frames.delete(frame)
    }
    return frames.size !== size
  }

  /** The lost frames as stretches of seconds, earliest first. */
  ranges(scene: string, fps: number): [start: number, end: number][] {
    const ranges: [number, number][] = []
    let last = -Infinity
    for (const frame of [...(this.#scenes.get(scene) ?? [])].sort((a, b) => a - b)) {
      if (frame !== last + 1) ranges.push([frame / fps, 0])
      ranges.at(-1)![1] = (frame + 1) / fps
      last = frame
    }
    return ranges
  }
}
