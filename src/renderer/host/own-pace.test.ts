/*
 * Plays just under a minute of messages on a made-up clock, so no real time passes, and stops
 * early at the first that is one too many.
 */
import { expect, test } from "vitest"
import { OwnPace } from "./own-pace"

// In the last row each message adds 100.03 ms and the 100 ms between two pay back 50, so the
// credit of 2000 ms is gone after about 40.
test.each([
  ["moves by a timer of its own", { everyMs: 4, costMs: 0.3 }, false],
  ["follows the clock with much at each frame", { everyMs: 16, costMs: 14, isAsked: true }, false],
  ["loads a whole catalog now and then", { everyMs: 10_000, costMs: 4000 }, false],
  ["sends small changes as fast as it can", { everyMs: 0.05, costMs: 0.02 }, true],
  ["moves thousands of things as fast as it can", { everyMs: 100, costMs: 100 }, true],
])("a composition that %s", (_what, { everyMs, costMs, isAsked = false }: Pace, isStopped) => {
  const pace = new OwnPace()
  let isTooMuch = false
  for (let now = 1000; now < 60_000 && !isTooMuch; now += everyMs) {
    if (isAsked) pace.ask()
    isTooMuch = pace.isTooMuch(now, now + costMs)
  }
  expect(isTooMuch).toBe(isStopped)
})

interface Pace {
  everyMs: number
  costMs: number
  isAsked?: boolean
}
