/*
 * Checks when FrameTap takes a frame and which traces it passes on, with no real thread or canvas.
 * A fake Worker notes the ids it is asked for, a fake createImageBitmap notes the rectangles it is
 * given, and each test plays the thread by calling answer. The clock is faked too, so gaps and
 * time limits pass only when a test advances them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { settled } from "../../project/test-project"
import { FrameTap } from "./frame-tap"
import type { CountRequest, ScopeTraces } from "./traces"

/** The threads so far, the last one at work. */
let workers: TestWorker[] = []
let taken: number[][] = []

class TestWorker {
  onmessage?: (event: { data: unknown }) => void
  readonly asked: number[] = []
  isStopped = false
  constructor() {
    workers.push(this)
  }
  postMessage({ id }: CountRequest): void {
    this.asked.push(id)
  }
  terminate(): void {
    this.isStopped = true
  }
  /** Answers what it was asked last, with traces that are named so. */
  answer(traces: string): void {
    this.onmessage!({ data: { id: this.asked.at(-1), traces } })
  }
}

beforeEach(() => {
  workers = []
  taken = []
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] })
  vi.stubGlobal("Worker", TestWorker)
  vi.stubGlobal("createImageBitmap", async (_: unknown, ...rect: number[]) => {
    // The source rectangle alone is kept; the resize options that follow it are cut off.
    taken.push(rect.slice(0, 4))
    return { close() {} }
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function open() {
  const shown: unknown[] = []
  const tap = new FrameTap((traces: ScopeTraces | undefined) => shown.push(traces))
  const canvas = { width: 100, height: 50 } as HTMLCanvasElement
  const offer = async (x: number, isPlaying = false) => {
    tap.offer({ canvas, frame: { x, y: -10, width: 60, height: 100 }, isPlaying })
    await settled()
  }
  return { tap, shown, offer }
}

test("one frame is counted at a time, and then the newest, as far as it lies on the canvas", async () => {
  const { offer, shown } = open()
  // The second picture is replaced while the first is being counted. The third reaches from 70.5
  // to 130.5, which rounds outwards and is cut to 70 to 100 on the canvas, so 30 wide.
  for (const x of [0, 10.5, 70.5]) await offer(x)
  expect(workers[0]!.asked).toHaveLength(1)
  workers[0]!.answer("first")
  await settled()
  expect(taken).toEqual([
    [0, 0, 60, 50],
    [70, 0, 30, 50],
  ]) // prettier-ignore
  workers[0]!.answer("last")
  expect(shown).toEqual(["first", "last"])
})

test("a film that plays is counted no more often than the eye needs", async () => {
  const { offer } = open()
  // The first frame is taken at 0 ms. The second comes at 20 and waits until 80, and the third
  // replaces it at 40. The loop ends at 60, so one frame has been taken; the next 20 ms let the
  // third through.
  for (const x of [0, 1, 2]) {
    await offer(x, true)
    workers[0]!.answer("traces")
    vi.advanceTimersByTime(20)
  }
  expect(taken).toHaveLength(1)
  vi.advanceTimersByTime(20)
  await settled()
  expect(taken.map(([x]) => x)).toEqual([0, 2])
})

test("what is counted when the picture has gone is not shown", async () => {
  const { tap, offer, shown } = open()
  await offer(0)
  // This shows undefined at once and forgets the wanted id, so the late answer adds nothing to the
  // list.
  tap.offer(undefined)
  workers[0]!.answer("late")
  expect(shown).toEqual([undefined])
})

test("a thread that is silent gives way to another one, and none stays once the scopes close", async () => {
  const { tap, offer, shown } = open()
  await offer(0)
  await offer(1)
  // Exactly the time limit: the silent thread is stopped, and the waiting picture starts a new
  // one.
  vi.advanceTimersByTime(4000)
  await settled()
  expect(workers.map(({ isStopped }) => isStopped)).toEqual([true, false])
  workers[1]!.answer("traces")
  await offer(2)
  tap.close()
  expect(workers[1]!.isStopped).toBe(true)
  expect(shown).toEqual(["traces", undefined])
})
