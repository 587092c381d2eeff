import { expect, test } from "vitest"
import { rulerSteps, rulerTicks } from "./ruler-ticks"

test.each([
  [100 / 24, 24, [6, 48]],
  [2, 30, [10, 60]],
  [20, 30, [2, 10]],
  [40, 6, [1, 3]],
  [10, 25, [5, 25]],
])("at %d px a frame and %d frames a second, ticks and labels are %j frames apart", (framePx, base, steps) => {
  expect(rulerSteps(framePx, base)).toEqual(steps)
})

test("at every rate and zoom labels have room, and ticks divide what is between them", () => {
  for (const fps of [10, 23.976, 25, 29.97, 50, 120]) {
    for (let zoom = 4; zoom <= 600; zoom += 7) {
      const [tick, label] = rulerSteps(zoom / fps, Math.round(fps))
      expect((label * zoom) / fps).toBeGreaterThanOrEqual(110)
      expect(label % tick).toBe(0)
      expect(tick === label || (tick * zoom) / fps >= 12).toBe(true)
    }
  }
})

test("ticks reach beyond what is in view, and never before the start", () => {
  const frames = rulerTicks(10, 30, 60, 30).map(({ frame }) => frame)
  expect(frames[0]).toBeLessThanOrEqual(300)
  expect(frames.at(-1)).toBeGreaterThanOrEqual(900)
  expect(rulerTicks(-2, 3, 60, 30)[0]).toEqual({ frame: 0, isLabelled: true })
})
