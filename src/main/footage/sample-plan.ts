// Which frames of a file stand for all of it.

export const DEFAULT_EVERY_S = 2
export const MIN_EVERY_S = 0.5
export const MAX_EVERY_S = 30

/** A longer file is sampled more thinly. */
const MAX_FRAMES_PER_FILE = 3600

/** In seconds of the file. */
export interface SamplePlan {
  first: number
  /** 0 for a still. */
  step: number
  count: number
}

/** Samples stand in the middle of equal slices, away from the fades at both ends. */
export function samplePlan(duration: number, every = DEFAULT_EVERY_S): SamplePlan {
  if (!(duration > 0)) return { first: 0, step: 0, count: 1 }
  const step = Math.min(duration, Math.max(every, duration / MAX_FRAMES_PER_FILE))
  return { first: step / 2, step, count: Math.max(1, Math.ceil(duration / step - 0.5)) }
}

export const sampleTime = ({ first, step }: Pick<SamplePlan, "first" | "step">, i: number) => first + i * step
