import { expect, test } from "vitest"
import { captionsH, panes } from "../../lanes/panes"
import { heightThatFits, LANE_HEIGHTS } from "../../lanes/state/lane-heights"
import { duplicateFrames, type MediaClip } from "./duplicate-frames"
import { AROUND_LANES_H, defaultTimelineHeight } from "./sizes"
import { fittedZoom, scrollTo, scrollWith, zoomWithin } from "./zoom"

const media = (key: string, start: number, end: number, sourceIn: number, more: Partial<MediaClip<string>> = {}) => ({
  key,
  src: "x.mp4",
  start,
  end,
  sourceIn,
  rate: 1,
  ...more,
})

test.each([
  ["the part that both show", [media("a", 0, 4, 0), media("b", 10, 14, 2)], { a: [[2, 4]], b: [[10, 12]] }],
  ["at any speed", [media("a", 0, 8, 0, { rate: 0.5 }), media("b", 10, 12, 1)], { a: [[2, 6]], b: [[10, 12]] }],
  [
    "what touches as one",
    [media("a", 0, 4, 0), media("b", 5, 7, 0), media("c", 8, 10, 2)],
    { a: [[0, 4]], b: [[5, 7]], c: [[8, 10]] },
  ],
  ["no rounding", [media("a", 0, 4, 0), media("b", 10, 14, 3.99)], {}],
  ["no other file", [media("a", 0, 4, 0), media("b", 10, 14, 2, { src: "y.mp4" })], {}],
])("frames shown twice: %s", (_name, clips, expected) => {
  const found = [...duplicateFrames(clips, 30, 10)].map(([key, { ranges }]) => {
    return [key, ranges.map(({ start, end }) => [start, end])]
  })
  expect(Object.fromEntries(found)).toEqual(expected)
})

test("each file that repeats has a colour, and the last one is for all the rest", () => {
  const clips = ["a", "once", "b", "c", "d"].flatMap((src, i) => {
    const first = media(`${src}1`, i * 10, i * 10 + 1, 0, { src })
    return src === "once" ? [first] : [first, media(`${src}2`, i * 10 + 5, i * 10 + 6, 0, { src })]
  })
  const marked = duplicateFrames(clips, 30, 3)
  expect(["a1", "b1", "c1", "d2"].map((key) => marked.get(key)?.color)).toEqual([0, 1, 2, 2])
  expect(marked.has("once1")).toBe(false)
})

test("a scene fills the width, and zooming out ends with the whole of a long one", () => {
  expect([10, 1, 9800, 0].map((duration) => fittedZoom(duration, 1200))).toEqual([117.6, 600, 0.12, undefined])
  expect([117.6, 0.12, undefined].map((fitted) => zoomWithin(0, fitted))).toEqual([4, 0.12, 4])
})

test("a time is scrolled to when it is out of view, and playing turns the view over like a page", () => {
  expect([5, 30, 2].map((time) => scrollTo(time, 4, 10))).toEqual([4, 25, 0])
  // On, back, within the view, and while somebody looks elsewhere.
  const steps = [[14.1, 13.9], [3.9, 4.1], [9, 8], [30.1, 30]] as const // biome-ignore format: pairs
  expect(steps.map(([time, before]) => scrollWith(time, before, 4, 10))).toEqual([14.1, 0, 4, 4])
})

test("a timeline leaves the monitors most of the window", () => {
  expect([300, 1000, 2000].map(defaultTimelineHeight)).toEqual([180, 377, 420])
})

test.each([
  [600, 0, 1],
  [720, 0, 2],
  [900, 0, 2],
  [900, 1, 2],
  [1080, 1, 2],
])("a window %i pixels high with %i caption lanes shows %i whole lanes of each side", (windowH, captions, lanes) => {
  const usual = defaultTimelineHeight(windowH) - AROUND_LANES_H
  const { video, audio } = panes(usual + captionsH(captions), captions)
  const height = LANE_HEIGHTS[heightThatFits(panes(usual, 0).audio)]
  expect(Math.min(video / height.video, audio / height.audio)).toBeGreaterThanOrEqual(lanes)
})
