/*
 * Checks that `within` passes on the work's result or failure, or else what `late` gives, first on
 * a faked clock and then on the real one with the event loop blocked.
 */
import { afterEach, expect, test, vi } from "vitest"
import { within } from "./within"

afterEach(() => void vi.useRealTimers())

test("work that ends in time is waited for, and what takes longer isn't", async () => {
  vi.useFakeTimers()
  const after = (ms: number) => new Promise<string>((resolve) => setTimeout(resolve, ms, "done"))
  const told = Promise.all([
    within(2500, after(2400), () => "late"),
    within(2500, after(2600), () => "late"),
    within(Number.POSITIVE_INFINITY, after(100_000)),
    within(100, after(200)),
    expect(within(100, Promise.reject(new Error("broken")))).rejects.toThrow("broken"),
  ])
  await vi.advanceTimersByTimeAsync(100_000)
  expect((await told).slice(0, 4)).toEqual(["done", "late", "done", undefined])
  // Timers are cleared even where the work won or failed; the endless wait would otherwise start a
  // new one each second.
  expect(vi.getTimerCount()).toBe(0)
})

test("while the machine stands still nothing is late", async () => {
  let isLate = false
  void within(1500, new Promise(() => {}), () => (isLate = true))
  const end = Date.now() + 1600
  // This holds up the first one-second timer, and the remaining 500 ms are counted only once it
  // has fired.
  while (Date.now() < end);
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(isLate).toBe(false)
})
