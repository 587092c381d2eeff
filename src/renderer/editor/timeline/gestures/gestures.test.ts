import { expect, test } from "vitest"
import type { Lane } from "../../lanes/tracks"
import { toolColumns } from "../tools/tools"
import { hitAt } from "./hit"
import { snapTimes } from "./snapping"

test.each([
  ["a time that is near snaps", [10.1], { by: -0.1, line: 10 }],
  ["one that is not doesn't", [10.2], { by: 0, line: null }],
  ["the nearest pair wins", [10.1, 19.99], { by: 0.01, line: 20 }],
])("%s", (_name, times, snapped) => {
  const { by, line } = snapTimes(times, Float64Array.of(0, 10, 20), 60)
  expect(by).toBeCloseTo(snapped.by)
  expect(line).toBe(snapped.line)
})

test("a press takes hold of a clip's end, also where the next clip lies over it", () => {
  const clips = [{ start: 0, end: 5 }, { start: 4, end: 9 }, { start: 20, end: 20.1 }] // biome-ignore format: short
  const hit = (time: number) => {
    const { clip, edge } = hitAt({ clips } as unknown as Lane, time, 60) ?? {}
    return [clips.indexOf(clip as never), edge]
  }
  expect([2, 0.05, 4.05, 4.95, 8.95].map(hit)).toEqual([[0, undefined], [0, "in"], [1, "in"], [0, "out"], [1, "out"]]) // biome-ignore format: short
  // A short clip can still be moved.
  expect(hit(20.05)).toEqual([2, undefined])
  expect(hit(12)).toEqual([-1, undefined])
})

test("a low timeline has its tools in several columns", () => {
  expect([0, 150, 300].map(toolColumns)).toEqual([1, 2, 1])
})
