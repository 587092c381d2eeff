/*
 * Puts a 200 ms limit beside a signal that never aborts, collects garbage about 20 ms in, and
 * fails if the combined signal is still silent two seconds later.
 */
import { once } from "node:events"
import { setTimeout as sleep } from "node:timers/promises"
import { setFlagsFromString } from "node:v8"
import { runInNewContext } from "node:vm"
import { expect, test } from "vitest"
import { timeLimit } from "./time-limit"

test("a limit beside another signal holds though garbage is collected meanwhile", async () => {
  setFlagsFromString("--expose-gc")
  // Only a context made after the flag is set has `gc`.
  const collectGarbage = runInNewContext("gc")
  const either = AbortSignal.any([new AbortController().signal, timeLimit(200)])
  const aborted = once(either, "abort")
  await sleep(20)
  collectGarbage()
  expect(await Promise.race([aborted, sleep(2000, "late")])).not.toBe("late")
})
