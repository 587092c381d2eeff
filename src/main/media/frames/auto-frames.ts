// Picks the moments of a clip that are worth a look: where it stands still and shows something new.

/** A frame shrunk to a few cells: enough to tell one shot from another, whatever its size. */
export interface Print {
  /** Seconds in the file. */
  time: number
  /** From 0 to 1: one value a cell, or red, green and blue of each. */
  cells: Float32Array
}

export const AUTO = {
  /** Prints a second. */
  rate: 2,
  grid: 32,
  /** A cell's change up to which it counts as noise, and from which it counts in full. */
  cellDiff: 0.02,
  fullDiff: 0.1,
  /** The share of the picture that may change while it still stands still. */
  still: 2 / 1024,
  /** The share that must have changed since the last pick. */
  novel: 2 / 1024,
  /** A movement that goes on for so many seconds gives its calmest moment. */
  forceAfter: 4,
  /** How many moments are picked when nobody says. */
  defaultMax: 30,
}

/** How much of the picture changed between two prints: 0 for nothing, 1 for all. */
function fingerprintDiff(a: Float32Array, b: Float32Array): number {
  let sum = 0
  for (let i = 0; i < a.length; i++) {
    const change = Math.abs(a[i]! - b[i]!)
    if (change > AUTO.cellDiff) sum += Math.min((change - AUTO.cellDiff) / (AUTO.fullDiff - AUTO.cellDiff), 1)
  }
  return sum / a.length
}

/** The times of at most `max` moments, in their order: those that show the most that is new. */
export function pickAutoFrames(samples: readonly Print[], max: number): number[] {
  const picks: { print: Print; novelty: number }[] = []
  const pickIfNovel = (print: Print) => {
    const last = picks.at(-1)?.print
    const novelty = last ? fingerprintDiff(print.cells, last.cells) : Number.POSITIVE_INFINITY
    if (novelty >= AUTO.novel) picks.push({ print, novelty })
  }

  let movement: { since: number; calm: Print; least: number } | undefined
  for (const [i, print] of samples.entries()) {
    const previous = samples[i - 1]
    const motion = previous ? fingerprintDiff(print.cells, previous.cells) : 0
    if (motion <= AUTO.still) {
      movement = undefined
      pickIfNovel(print)
      continue
    }
    movement ??= { since: print.time, calm: print, least: motion }
    if (motion < movement.least) Object.assign(movement, { calm: print, least: motion })
    if (print.time - movement.since >= AUTO.forceAfter) {
      pickIfNovel(movement.calm)
      movement = undefined
    }
  }
  return picks
    .toSorted((a, b) => b.novelty - a.novelty)
    .slice(0, max)
    .map(({ print }) => print.time)
    .toSorted((a, b) => a - b)
}
