/*
 * Tests the small decisions behind the gestures: snapping, which clip and end a press takes hold
 * of, adding a keyframe, and the columns of the tools. Most call one function with plain values;
 * the keyframe test loads a project and looks at the edits it asks for.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import type { Lane } from "../../lanes/tracks"
import { scene, settled, testProject } from "../../project/test-project"
import type { Timeline } from "../timeline"
import { toolColumns } from "../tools/tools"
import { hitAt } from "./hit"
import { addKey } from "./pen"
import { snapTimes } from "./snapping"

test.each([
  ["a time that is near snaps", [10.1], { by: -0.1, line: 10 }],
  ["one that is not doesn't", [10.2], { by: 0, line: null }],
  ["the nearest pair wins", [10.1, 19.99], { by: 0.01, line: 20 }],
])("%s", (_name, times, snapped) => {
  // At 60 pixels a second, 0.1 s is 6 pixels and snaps, while 0.2 s is 12 and doesn't.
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
  // The zone of 6 pixels is 0.1 s here. At 4.05 the upper clip's start is near and wins; at 4.95
  // neither of its ends is, so the covered clip's end at 5 is taken.
  expect([2, 0.05, 4.05, 4.95, 8.95].map(hit)).toEqual([[0, undefined], [0, "in"], [1, "in"], [0, "out"], [1, "out"]]) // biome-ignore format: short
  // A short clip can still be moved.
  expect(hit(20.05)).toEqual([2, undefined])
  // No clip lies at 12, so hitAt gives undefined and indexOf gives -1.
  expect(hit(12)).toEqual([-1, undefined])
})

test("a new keyframe says what shows at its own time, and there is one for a frame", async () => {
  const keys = [node("keyframe", { time: 0, value: 0 }), node("keyframe", { time: 3, value: 1 })]
  const track = node("keyframeTrack", { __source: "index.tsx:fade", property: "opacity" }, ...keys)
  const { project, asked } = testProject(() => scene({}, node("rect", { __source: "index.tsx:bar", end: 9 }, track)))
  await project.load()
  await settled()
  const add = (local: number) =>
    addKey({ project } as Timeline, project.picture.node("index.tsx:bar")!, "opacity", local)
  // So close to the key at 3 s that it falls on the same frame, and nothing is written.
  await add(3.01)
  expect(asked["project:apply-edits"]).not.toHaveBeenCalled()
  await add(1)
  // A third of the way from 0 at 0 s to 1 at 3 s, with the value rounded to three decimals.
  const key = { kind: "insert", parent: "index.tsx:fade", tag: "keyframe", props: { time: 1, value: 0.333 } }
  expect(asked["project:apply-edits"]).toHaveBeenCalledWith("film", [key], { label: "Add keyframe" })
})

test("a low timeline has its tools in several columns", () => {
  // A height of 0 gives one column too, not the several of a low timeline.
  expect([0, 150, 300].map(toolColumns)).toEqual([1, 2, 1])
})
