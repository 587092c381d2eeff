import { CUT, colorChange } from "../../media/frames/color-change"
import { colorPrints } from "../../media/frames/prints"

interface Found {
  abs: string
  /** Seconds of the file. */
  time: number
  start: number
  end: number
  fps: number
}

/**
 * Frames are looked at every few seconds, so a moment may reach over a cut by half of that, `unsure`. Whoever puts it into
 * a film wants nothing of the next shot.
 */
export async function withinShot<Hit extends Found>(hit: Hit, unsure: number, signal?: AbortSignal): Promise<Hit> {
  const { abs, time, start, end, fps } = hit
  const frame = 1 / fps
  const [before, after] = await Promise.all([
    cutsIn(abs, start, Math.min(start + unsure, time) + frame, fps, signal),
    cutsIn(abs, Math.max(end - unsure, time), end, fps, signal),
  ])
  return { ...hit, start: before.at(-1) ?? start, end: after[0] ?? end }
}

/** The times at which another shot begins. */
async function cutsIn(path: string, start: number, end: number, fps: number, signal?: AbortSignal): Promise<number[]> {
  const prints = await colorPrints(path, start, end, fps, undefined, signal)
  const cuts = prints.filter(({ cells }, i) => i > 0 && colorChange(prints[i - 1]!.cells, cells) >= CUT)
  return cuts.map(({ time }) => time)
}
