// The ruler above the lane of keyframes, which spans exactly one clip.

import { SECONDS } from "../../../ui/times/ruler-ticks"

/** Pixels that labels, and the ticks between them, keep apart. */
const LABEL_GAP = 80
const TICK_GAP = 8
/** Half of a label: one that is nearer to an end would be cut off. */
const LABEL_HALF = 30

const MOST_TICKS = 4096

export interface LaneTick {
  /** Seconds of the scene. */
  time: number
  x: number
  isMajor: boolean
}

export function laneTicks(start: number, end: number, width: number, fps: number): LaneTick[] {
  const length = end - start
  if (length <= 0 || width <= 0 || fps <= 0) return []
  const [step, label] = laneSteps(width / fps / length, Math.max(1, Math.round(fps)))
  if (step === undefined) return []
  const ticks: LaneTick[] = []
  let frame = Math.ceil((start * fps - 1e-6) / step) * step
  for (; frame / fps <= end + 1e-9 && ticks.length < MOST_TICKS; frame += step) {
    const time = frame / fps
    ticks.push({ time, x: ((time - start) / length) * width, isMajor: label !== undefined && frame % label === 0 })
  }
  return ticks
}

/** Frames from tick to tick and from label to label. `base` is how many a timecode's second counts. */
function laneSteps(framePx: number, base: number): [tick: number | undefined, label: number | undefined] {
  const half = Math.max(1, Math.round(base / 2))
  const steps = [1, 2, 5, 10, half, ...SECONDS.map((seconds) => seconds * base)]
  const label = steps.find((step) => step * framePx >= LABEL_GAP)
  const tick = steps.find((step) => step * framePx >= TICK_GAP && (label === undefined || label % step === 0))
  return [tick ?? label, label]
}

export const fitsLabel = (x: number, width: number) => x >= LABEL_HALF && x <= width - LABEL_HALF
