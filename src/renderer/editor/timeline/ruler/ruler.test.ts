import { expect, test } from "vitest"
import { renderBar } from "./render-bar"
import { rulerSteps, rulerTicks } from "./ticks"
import { jumpTo, zoomThumb } from "./zoom-thumb"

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

test("the thumb of the zoom bar reaches both ends, however narrow", () => {
  expect(zoomThumb(1000, 100, 100, 0)).toEqual({ left: 0, width: 1000, perPx: 0 })
  expect(zoomThumb(1000, 100, 50, 25)).toMatchObject({ left: 250, width: 500 })
  const narrow = zoomThumb(1000, 1000, 1, 999)
  expect(narrow.left + narrow.width).toBe(1000)
  expect(narrow.perPx * (1000 - narrow.width)).toBeCloseTo(999)
  expect([0, 500, 750].map((x) => jumpTo(zoomThumb(1000, 100, 50, 0), x, 50))).toEqual([0, 25, 50])
})

test("the bar below the ruler is red where frames were lost, and has gaps where nothing plays", () => {
  const clips = [[0, 4], [2, 6], [8, 10]] as const // biome-ignore format: short
  const spans = renderBar(clips, [[1, 2]], 0, 9).map(({ start, end, state }) => [start, end, state])
  expect(spans).toEqual([[0, 1, "yellow"], [1, 2, "red"], [2, 6, "yellow"], [8, 9, "yellow"]]) // biome-ignore format: short
})
