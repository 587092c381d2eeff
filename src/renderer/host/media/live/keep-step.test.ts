/*
 * Runs `KeepStep` against a simulated media element on fake timers. Each loop asks it what to do
 * for one frame, lets the clock run on, and then moves the element by hand, so both the seeks and
 * the delay before it moves are under the test's control.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { clamp } from "../../../../shared/numbers"
import { KeepStep } from "./keep-step"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** An element that plays whenever it isn't sought, which takes it `seekMs`. */
function slowElement(seekMs: number) {
  const element = Object.assign(new EventTarget(), { currentTime: 0, seeking: false, duration: 60 })
  return {
    element: element as HTMLMediaElement & typeof element,
    seek(to: number): void {
      Object.assign(element, { currentTime: to, seeking: true })
      element.dispatchEvent(new Event("seeking"))
      setTimeout(() => {
        element.seeking = false
        element.dispatchEvent(new Event("seeked"))
      }, seekMs)
    },
    // While it seeks it stands still and the playhead gains on it, as the lead of a seek has to
    // make up for.
    pass(seconds: number): void {
      if (!element.seeking) element.currentTime = Math.min(element.duration, element.currentTime + seconds)
    },
  }
}

const FRAME_MS = 20

test.each([
  ["at once", 10, 1],
  ["slowly", 450, 1],
  ["slowly at twice the speed", 450, 2],
])("an element that seeks %s is in step soon, and then plays undisturbed", (_name, seekMs, pace) => {
  const { element, seek, pass } = slowElement(seekMs)
  const step = new KeepStep(element)
  let time = 10
  let soughtLast = 0
  for (let passed = 0; passed < 8000; passed += FRAME_MS) {
    const target = step.target(time, pace)
    if (target !== undefined) {
      seek(target)
      soughtLast = passed
    }
    vi.advanceTimersByTime(FRAME_MS)
    time += (FRAME_MS / 1000) * pace
    pass((FRAME_MS / 1000) * pace)
  }
  expect(soughtLast).toBeLessThan(1000)
  expect(Math.abs(element.currentTime - time)).toBeLessThan(0.2)
})

test("an element whose file is over rests at its end", () => {
  const { element } = slowElement(10)
  element.currentTime = element.duration
  // The playhead at 75 is measured against the end at 60, so the element is not off at all.
  expect(new KeepStep(element).target(75, 1)).toBeUndefined()
})

/** By how much an element is off soon after a playhead has begun to move that stood for a fifth of a second. */
function playFirst(step: KeepStep, element: ReturnType<typeof slowElement>["element"], startsMs: number): number {
  let movesAt = Number.POSITIVE_INFINITY
  const play = async () => {
    Object.assign(element, { paused: false })
    movesAt = performance.now() + startsMs
  }
  Object.assign(element, { paused: true, playbackRate: 1, currentTime: 0, play })
  let time = -0.2
  for (; time < 0.1; time += FRAME_MS / 1000) {
    if (!step.waits(Math.max(0, time), -time)) step.play(time, 1)
    vi.advanceTimersByTime(FRAME_MS)
    // Before `movesAt` this adds nothing, and in the frame where movement begins only the part
    // after it.
    element.currentTime += clamp(performance.now() - movesAt, 0, FRAME_MS) * 0.001 * element.playbackRate
  }
  return Math.abs(time - element.currentTime)
}

test("an element is started before its time by as long as it takes to move, which is learnt where it takes longer", () => {
  const { element } = slowElement(10)
  const step = new KeepStep(element)
  // The order matters, as all three runs share one `KeepStep`. The first fits the assumed 40 ms;
  // the second still starts 40 ms early, moves 60 ms late and measures 100 ms; the third starts
  // that much earlier.
  expect(playFirst(step, element, 40)).toBeLessThan(0.015)
  expect(playFirst(step, element, 100)).toBeGreaterThan(0.04)
  expect(playFirst(step, element, 100)).toBeLessThan(0.015)
})
