/*
 * Checks when a thread is used again and when it is ended, with a fake worker and fake timers, so
 * that answers come and time passes only when a test says so.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { takeFilmThread } from "./film-thread"

const workers: FakeWorker[] = []

/** Answers when it is told to. */
class FakeWorker {
  onmessage = (_: { data: unknown }) => {}
  onerror = (_: { message: string }) => {}
  postMessage = () => {}
  terminate = vi.fn()

  constructor() {
    workers.push(this)
  }
}

const frame = { time: 0, halvings: 0, spares: [] }

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal("Worker", FakeWorker)
})
afterEach(() => {
  // The resting threads outlive a test in their module, so their time runs out here.
  vi.runAllTimers()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  workers.length = 0
})

test("a thread serves the next clip once nothing of the last one is on its way", async () => {
  const first = takeFilmThread()
  const frames = [first.read(frame), first.read(frame)]
  first.rest()
  for (const lost of frames) await expect(lost).rejects.toThrow("The clip was closed.")

  const second = takeFilmThread()
  const shown = second.read(frame)
  // Answers are matched by order alone: the first worker's two belong to the closed clip, and only
  // after both is its thread idle again.
  for (const worker of [workers[0]!, workers[0]!, workers[1]!]) worker.onmessage({ data: { name: "0 0" } })
  expect(await shown).toEqual({ name: "0 0" })
  expect(takeFilmThread()).toBe(first)
  expect(workers).toHaveLength(2)
})

test("few threads rest, none of them for long, and a broken one never", () => {
  const threads = Array.from({ length: 4 }, takeFilmThread)
  const ended = () => workers.map(({ terminate }) => terminate.mock.calls.length)
  workers[3]!.onerror({ message: "Out of memory" })
  for (const thread of threads) thread.rest()
  expect(ended()).toEqual([1, 0, 0, 1])
  vi.advanceTimersByTime(29_000)
  const taken = takeFilmThread()
  vi.advanceTimersByTime(2000)
  // Of the two still resting, the third was taken at 29 seconds; the second is over its time at
  // 31.
  expect(ended()).toEqual([1, 1, 0, 1])
  expect(taken).toBe(threads[2])
})
