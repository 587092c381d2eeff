/*
 * Runs `askRunningCopy` against a host that notes each call and ends each wait at once, so that
 * whole sequences are compared without real time passing.
 */
import { expect, test } from "vitest"
import { askRunningCopy } from "./second-launch"

test.each([
  ["keeps running", [false, false], ["wait 10", "ask", "wait 20", "ask", "quit"]],
  ["quits after the first ask", [false, true], ["wait 10", "ask", "wait 20", "ask", "relaunch", "quit"]],
  ["is gone at the first ask", [true], ["wait 10", "ask", "relaunch", "quit"]],
])("the running copy %s", async (_name, locks, steps) => {
  const seen: string[] = []
  await askRunningCopy(
    {
      lock: async () => {
        seen.push("ask")
        // Answers are used up in order; `true` ends the asking.
        return locks.shift() ?? false
      },
      quit: () => seen.push("quit"),
      relaunch: () => seen.push("relaunch"),
      later: (run, ms) => {
        seen.push(`wait ${ms}`)
        run()
      },
    },
    [10, 20],
  )
  expect(seen).toEqual(steps)
})
