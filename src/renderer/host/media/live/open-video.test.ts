import { afterEach, expect, test, vi } from "vitest"
import { openVideo } from "./open-video"

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/** A player whose seeks end only when the test says so. */
class Sleeper extends EventTarget {
  readonly sought: number[] = []
  paused = true
  seeking = false

  get currentTime(): number {
    return this.sought.at(-1) ?? 0
  }

  set currentTime(time: number) {
    this.sought.push(time)
    this.seeking = true
    this.dispatchEvent(new Event("seeking"))
  }

  arrive(): void {
    this.seeking = false
    this.dispatchEvent(new Event("seeked"))
  }
}

test("a player that falls asleep on its way is woken, each time after twice as long, until it is there", () => {
  vi.useFakeTimers()
  const player = new Sleeper()
  vi.stubGlobal("document", { createElement: () => player })
  openVideo("film.mp4", 0)
  player.currentTime = 3
  const triesAfter = (ms: number) => {
    vi.advanceTimersByTime(ms)
    return player.sought
  }
  expect(triesAfter(1000)).toEqual([3, 3])
  expect(triesAfter(1900)).toEqual([3, 3])
  // One that plays is awake, and a new try would only hold it up.
  player.paused = false
  expect(triesAfter(5000)).toEqual([3, 3])
  player.paused = true
  expect(triesAfter(2000)).toEqual([3, 3, 3])
  player.arrive()
  expect(triesAfter(60_000)).toEqual([3, 3, 3])
})
