import { expect, test, vi } from "vitest"
import { AudioClock } from "./audio-clock"

const FRAME_MS = 1000 / 60
/** So much later a frame is on screen than it is drawn. */
const SHOWN_MS = 24

/**
 * Plays on a device that was asked to start at 0 and sounds its first second at 30 ms. In turns it tells a place that is up to
 * 10 ms too far on, and on each frame of `silent` it tells nothing. Gives how far the picture is behind the sound on each frame,
 * and how long before the last one the film was on a frame's edge.
 */
function play({ begins = 0, silent = [] as number[], stalls = { at: Number.POSITIVE_INFINITY, ms: 0 } }) {
  let now = 0
  vi.spyOn(performance, "now").mockImplementation(() => now)
  const heardAt = (ms: number) => (ms - 30 - (ms > stalls.at ? stalls.ms : 0)) / 1000
  const clock = new AudioClock({
    get currentTime() {
      return heardAt(now) + 0.05
    },
    getOutputTimestamp() {
      const frame = Math.round(now / FRAME_MS)
      if (frame < 2 || silent.includes(frame)) return { contextTime: 0, performanceTime: 0 }
      return { contextTime: heardAt(now) + ((begins + frame) % 9) * 0.00125, performanceTime: now }
    },
  })
  const late: number[] = []
  let [first, last] = [Number.NaN, Number.NaN]
  for (let frame = 1; frame < 60; frame++) {
    now = frame * FRAME_MS
    const heard = clock.at(now)
    if (heard === undefined) {
      // Playback would lose time.
      if (!Number.isNaN(first)) throw new Error(`Unknown on frame ${frame}`)
      continue
    }
    if (Number.isNaN(first)) first = heard
    if (heard < last) throw new Error(`Back on frame ${frame}`)
    last = heard
    if (!clock.isStanding(now)) late.push(1000 * (heardAt(now + SHOWN_MS) - heard))
  }
  return { late, sinceEdge: (1000 * (last - first)) % FRAME_MS }
}

const worst = (late: number[]) => Math.max(...late.map(Math.abs))

test.each([0, 2, 4, 6, 8])(
  "the picture is with the sound, wherever the device begins to tell its place (%d)",
  (begins) => {
    const { late, sinceEdge } = play({ begins })
    expect(worst(late)).toBeLessThan(11)
    expect(worst(late.slice(10))).toBeLessThan(2)
    // Else frames would be on show now for one of the display's, now for three.
    expect(sinceEdge).toBeGreaterThan(2)
    expect(sinceEdge).toBeLessThan(FRAME_MS - 2)
  },
)

test("a device that starts anew, or stands still, takes the picture along", () => {
  expect(worst(play({ silent: [3, 7, 8, 9] }).late.slice(10))).toBeLessThan(2)
  expect(worst(play({ stalls: { at: 500, ms: 60 } }).late.slice(-10))).toBeLessThan(2)
})
