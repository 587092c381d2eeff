import { setTimeout as sleep } from "node:timers/promises"
import type { Page } from "puppeteer-core"

/** How long the work takes, in milliseconds. */
export async function timed(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!
}

/**
 * Frames a second of two ways to write the same film. They take turns, and the middle one of each counts: the best ones
 * are strokes of luck on a shared machine, and not equally often for both.
 */
export async function usualRates(
  frames: number,
  rounds: number,
  ways: readonly [() => Promise<unknown>, () => Promise<unknown>],
): Promise<[number, number]> {
  const times: [number[], number[]] = [[], []]
  for (let round = 0; round < rounds; round++) {
    for (const [way, write] of ways.entries()) {
      // Whatever still goes on after the last one would slow this one.
      await sleep(1000)
      times[way as 0 | 1].push(await timed(write))
    }
  }
  const [ours, theirs] = times
  return [frames / (median(ours) / 1000), frames / (median(theirs) / 1000)]
}

/** Gives a stopwatch for the page's main thread, which a busy machine doesn't slow. */
export async function threadTime(page: Page): Promise<(work: () => Promise<unknown>) => Promise<number>> {
  const session = await page.createCDPSession()
  await session.send("Performance.enable", { timeDomain: "threadTicks" })
  const worked = async () => {
    const { metrics } = await session.send("Performance.getMetrics")
    return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000
  }
  return async (work) => {
    const before = await worked()
    await work()
    await page.evaluate(() => new Promise(requestAnimationFrame))
    return (await worked()) - before
  }
}
