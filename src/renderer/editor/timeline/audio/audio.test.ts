/*
 * Checks the volume line, the fade handles and the waveform heights as plain numbers, without
 * rendering anything. The helper `clip` builds an audio node, with a volume track if keys are
 * given, and `drawn` lays it out 100 pixels wide at 10 pixels a second. So x divided by 10 is both
 * the second in the scene and the second in the source. A body of 53 pixels puts the line between
 * 17 and 50, which is where the expected heights come from.
 */
import { expect, test } from "vitest"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import { node } from "../../../../runtime/scene/test-tree"
import { peakAmplitude } from "../../project/media/clip-files"
import { handleAt, rampPoints } from "./fade-handles"
import { type DrawnClip, heldVolumes, isLevel, linePoints, lineY, volumeEdits, yOfDb } from "./volume-line"
import { barHeight, displayGain, waveformZone } from "./waveform"

const address = (id: string) => ({ id, __source: `index.tsx:${id}` })

function clip(props: Props, keys: Record<number, number> = {}): SceneNode {
  // Object.entries gives integer keys in ascending order whatever order they were written in, so {
  // 8, 2, 4 } becomes keyframes at 2, 4 and 8.
  const frames = Object.entries(keys).map(([time, value]) => {
    return node("keyframe", { ...address(`k${time}`), time: Number(time), value })
  })
  const track = node("keyframeTrack", { ...address("track"), property: "volume" }, ...frames)
  return node("audio", { ...address("clip"), ...props }, ...(frames.length > 0 ? [track] : []))
}

/** It lasts ten seconds. */
const drawn = (clip: SceneNode, ...fades: DrawnClip["fades"]): DrawnClip => ({
  node: clip,
  bodyH: 53,
  width: 100,
  zoom: 10,
  fades,
  localAt: (x) => x / 10,
})

test("the line is straight for a plain level, and follows keys and fades", () => {
  const even = drawn(clip({ volume: -6 }))
  expect([isLevel(even), lineY(even, 0), lineY(even, 100)]).toEqual([true, yOfDb(53, -6), yOfDb(53, -6)])
  const changing = drawn(clip({ volume: -50 }, { 0: 0, 10: -96 }))
  expect(isLevel(changing)).toBe(false)
  // The keys win over the clip's own -50 dB. A point for every second pixel makes 50 steps over
  // 100 pixels, and so 51 points.
  const keyed = linePoints(changing, 0, 100)
  expect(keyed).toHaveLength(51)
  expect([keyed[0], keyed[50]]).toEqual([
    [0, yOfDb(53, 0)],
    [100, 50],
  ]) // prettier-ignore
  const fading = drawn(clip({}), { start: 2, seconds: 3, isOut: false })
  expect(isLevel(fading)).toBe(false)
  // The fade runs from second 2 to second 5, which is x 20 to 50. Up to its start the gain is 0,
  // whose logarithm is -Infinity, and lineY clamps that to the bottom at 50.
  expect([0, 20, 50, 100].map((x) => lineY(fading, x))).toEqual([50, 50, yOfDb(53, 0), yOfDb(53, 0)])
  expect(lineY(fading, 35)).toBeGreaterThan(yOfDb(53, 0))
})

test.each([
  ["the clip's level", {}, 5, -3, { clip: -3 }],
  ["no level that it has anyway", { volume: -6 }, 5, 6, { clip: undefined }],
  ["the keys on both sides", { keys: { 8: 0, 2: -12, 4: -6 } }, 5, 3, { k4: -3, k8: 3 }],
  ["the last key behind it", { keys: { 2: -12, 4: -6 } }, 5, 3, { k4: -3 }],
  ["nothing", { volume: -6 }, 5, 0, {}],
] satisfies [string, { volume?: number; keys?: Record<number, number> }, number, number, object][])(
  "dragging the line writes %s",
  (_name, { keys, ...props }: { volume?: number; keys?: Record<number, number> }, at, by, expected) => {
    const sound = clip(props, keys)
    const levels = heldVolumes(sound, at)
    // "index.tsx:" is ten characters long, so the slice leaves the id alone.
    const written = volumeEdits(levels, by).map((edit) => [edit.source.slice(10), Object.values(edit.props!)[0]])
    expect(Object.fromEntries(written)).toEqual(expected)
  },
)

test("a fade's handle sits where it ends, and its ramp covers all of it", () => {
  expect(handleAt(drawn(clip({})), "in").left).toBe(0)
  expect(handleAt(drawn(clip({}), { start: 0, seconds: 3, isOut: false }), "in")).toEqual({
    left: 26,
    top: yOfDb(53, 0) - 4,
  })
  const long = drawn(clip({}), { start: 2, seconds: 8, isOut: true })
  // The fade out starts at x 20, but a handle stops at the middle of the clip: 50 less half of its
  // 8 pixels is 46.
  expect(handleAt(long, "out").left).toBe(46)
  const ramp = rampPoints(long, "out")
  expect([ramp[0], ramp.at(-2), ramp.at(-1)]).toEqual([
    [20, 17],
    [100, 50],
    [100, 17],
  ]) // prettier-ignore
  expect(rampPoints(long, "in")).toEqual([])
})

test("waveforms show by level, and quiet ones are raised", () => {
  expect([100, 49, 4].map(waveformZone)).toEqual([42, 47, 8])
  expect([255, 128].map(peakAmplitude)).toEqual([1, expect.closeTo(0.25, 2)])
  expect([0.5, 1, 0].map(displayGain)).toEqual([2, 1, 3.981072])
  // The scale runs from -48 dB to 0 dB, so -24 dB fills half of the 40 pixels, and silence is
  // clamped to 0.
  expect([1, 10 ** (-24 / 20), 0].map((amplitude) => barHeight(amplitude, 1, 40))).toEqual([
    40,
    expect.closeTo(20, 9),
    0,
  ])
})
