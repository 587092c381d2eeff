/** How long the work takes, in milliseconds. */
export async function timed(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!
}

/** Frames a second of two ways to write the same film. They take turns, and the best round of each counts. */
export async function bestRates(
  frames: number,
  rounds: number,
  ways: readonly [() => Promise<unknown>, () => Promise<unknown>],
): Promise<[number, number]> {
  const best: [number, number] = [0, 0]
  for (let round = 0; round < rounds; round++) {
    for (const [way, write] of ways.entries()) {
      best[way as 0 | 1] = Math.max(best[way as 0 | 1], frames / ((await timed(write)) / 1000))
    }
  }
  return best
}
