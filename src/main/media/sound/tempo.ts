// Plays sound faster or slower at its own pitch.

export interface Tempo {
  /** For stereo. */
  filters: string[]
  /** How many seconds too early the sound comes out. */
  early: number
}

/** In silence the filter has nothing to go by and runs ahead, so it gets a steady value that nobody hears. */
const HOLD = "aeval=val(ch)+0.001:c=same"
const LET_GO = ["aeval=val(ch)-0.001:c=same", "aformat=channel_layouts=stereo"]

/** A step that slows down plays a sound as soon as a piece of it is at hand: clicks somewhat sooner than this, words less. */
const EARLY_S = 0.012

export function tempo(rate: number): Tempo {
  const steps = stepsOf(rate)
  if (steps.length === 0) return { filters: [], early: 0 }
  return {
    filters: [HOLD, ...steps.map((step) => `atempo=${step.toFixed(5)}`), ...LET_GO],
    early: steps.reduce((early, step) => early / step + (step < 1 ? EARLY_S : 0), 0),
  }
}

/** A single step of more than a factor of two would leave sound out. */
function stepsOf(rate: number): number[] {
  if (rate > 2.0001) return [2, ...stepsOf(rate / 2)]
  if (rate < 0.4999) return [0.5, ...stepsOf(rate * 2)]
  return Math.abs(rate - 1) > 0.0001 ? [rate] : []
}
