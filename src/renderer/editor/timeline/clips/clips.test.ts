import { createRoot, createSignal } from "solid-js"
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { clip, derive } from "../../lanes/test-scene"
import type { Clip } from "../../lanes/tracks"
import { clipFill, fxOf, mediaEnds } from "./clip-look"
import { coveredTail, laneOverlaps, laneTransitions } from "./overlaps"
import { clipsBetween } from "./shown-clips"
import { createSlots } from "./slots"
import { stripes } from "./stripes"

const lane = (...times: [from: number, to: number][]) =>
  times.map(([start, end], i) => ({ start, end, node: node("rect", { id: `${i}` }) }) as unknown as Clip)

const track = (property: string) => node("keyframeTrack", { property })

test.each([
  ["a bare video", node("video"), undefined, undefined],
  ["an effect", node("video", {}, node("effect", { type: "blur" })), "effect", undefined],
  ["an effect that is off", node("video", {}, node("effect", { hidden: true })), undefined, undefined],
  ["less opacity and volume", node("video", { opacity: 0.5, volume: -6 }), "intrinsic", "intrinsic"],
  ["keyframes of the volume", node("video", {}, track("volume")), undefined, "intrinsic"],
  ["keyframes of the place", node("video", {}, track("x")), "intrinsic", undefined],
  ["a fade of the sound", node("video", {}, node("animation", { type: "gain" })), undefined, undefined],
])("%s marks the picture and the sound by itself", (_name, element, picture, sound) => {
  expect([fxOf(element, "video"), fxOf(element, "audio")]).toEqual([picture, sound])
})

test("a clip shows where its media ends", () => {
  const ends = (sourceIn: number, rate = 1) => mediaEnds({ start: 0, end: 5, rate, sourceIn }, 10, 30)
  expect([ends(0), ends(2), ends(5), ends(5, 0.5)]).toEqual([
    { head: true, tail: false },
    { head: false, tail: false },
    { head: false, tail: true },
    { head: false, tail: false },
  ])
  expect(clipFill("video", true, true)).toBe("#0e2939")
})

test("only clips in view are found, long ones too", () => {
  const clips = lane([0, 100], [1, 2], [3, 4], [5, 6], [98, 99])
  expect(clipsBetween(clips, 3.5, 5.5).map(({ start }) => start)).toEqual([0, 3, 5])
  expect(clipsBetween(clips, 2, 3).map(({ start }) => start)).toEqual([0])
})

test("clips that play together are hatched, and so are transitions in a sequence", () => {
  const clips = lane([0, 5], [4, 9], [8, 12])
  expect(laneOverlaps(clips).map(({ start, end }) => [start, end])).toEqual([[4, 5], [8, 9]]) // biome-ignore format: short
  expect(coveredTail(clips, clips[0]!)).toBe(1)

  const dissolve = { transition: { type: "dissolve", duration: 1 } }
  const inSequence = (next: number) => {
    const children = [clip("rect", "a", 0, 4, dissolve), clip("rect", "b", next, next + 3)]
    return derive([clip("sequence", "s", 0, 9, {}, children)]).video[0]!.clips
  }
  expect(laneTransitions(inSequence(4), () => 2)).toMatchObject([{ start: 3, end: 5, label: "dissolve" }])
  expect(laneTransitions(inSequence(6), () => 1)).toEqual([])
})

test("stripes that nearly touch are one, and none is too thin to see", () => {
  const ranges = [[0, 1], [1.05, 2], [5, 5.01], [50, 60]].map(([start, end]) => ({ start: start!, end: end! })) // biome-ignore format: short
  expect(stripes(ranges, (time) => time * 10, [0, 100])).toEqual([
    { left: 0, width: 20 },
    { left: 50, width: 1 },
  ])
})

test("what is drawn for a clip stays when the clip comes anew", () => {
  createRoot((end) => {
    const [clips, setClips] = createSignal([{ id: "a", at: 1 }, { id: "b", at: 2 }]) // biome-ignore format: short
    const slots = createSlots(clips, ({ id }) => id)
    const [a, b] = slots()
    setClips([{ id: "b", at: 3 }, { id: "b", at: 4 }]) // biome-ignore format: short
    expect(slots()[0]).toBe(b)
    expect(slots().map(({ item }) => item().at)).toEqual([3, 4])
    expect(slots()).not.toContain(a)
    end()
  })
})
