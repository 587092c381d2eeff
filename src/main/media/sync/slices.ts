import { setImmediate as othersTurn } from "node:timers/promises"

const SLICE = 2 ** 14

/** Goes through a long range without holding up what else the process has to do. */
export async function inSlices(from: number, to: number, work: (from: number, to: number) => void): Promise<void> {
  for (let start = from; start < to; start += SLICE) {
    if (start > from) await othersTurn()
    work(start, Math.min(start + SLICE, to))
  }
}
