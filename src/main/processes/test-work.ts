import { setTimeout as sleep } from "node:timers/promises"
import { Failure } from "../../shared/failure"
import { serve } from "./serve"
import type { Tell } from "./work"

// What the tests' processes can do, and how they can fail.
const work = {
  sum: ({ samples }: { samples: Float32Array }, tell: Tell) => {
    tell({ stage: "adding", done: samples.length, total: samples.length })
    return { sum: samples.reduce((sum, sample) => sum + sample, 0), pid: process.pid }
  },
  refuse: () => {
    throw new Failure("invalid-input", "Nothing to add.")
  },
  crash: () => process.exit(9),
  fill: () => {
    const kept: unknown[] = []
    while (true) kept.push(new Array(1e6).fill(kept.length))
  },
  pause: async ({ ms, times }: { ms: number; times: number }, tell: Tell) => {
    for (let done = 0; done < times; done++) {
      await sleep(ms)
      tell({ stage: "waiting", done, total: times })
    }
    return process.pid
  },
  /** Holds the thread as a model does. */
  spin: (_job: undefined, tell: Tell) => {
    tell({ stage: String(process.pid) })
    while (true);
  },
}

export type TestWork = typeof work

serve(work)
