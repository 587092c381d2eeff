/*
 * Plays gestures and plain writes against a test project and checks both what the picture shows
 * and what is sent to be applied. Each test loads the project first, since edits are planned on
 * the picture that a build has brought. The cases follow a change through its life: steps that
 * replace each other, two changes on show at once, a cancelled change, and a write whose build has
 * yet to arrive.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { scene, settled, testProject } from "../test-project"

const TALK = "index.tsx:talk"
/**
 * The clip is cut into two parts, 0 to 4 and 6 to 8. An address that ends in ~0 names the first of
 * them.
 */
const talk = () => node("video", { __source: TALK, src: "talk.mp4", keep: [[0, 4], [6, 8]] }) // biome-ignore format: short

test("a part of a cut clip is written as it was dragged, however many steps that took", async () => {
  const { project, asked } = testProject(() => scene({}, talk()))
  await project.load()
  const ends = (end: number) => [{ kind: "set" as const, source: `${TALK}~0`, props: { end } }]
  const drag = project.edits.begin()
  drag.change(ends(3.8))
  drag.change(ends(3))
  // The second step replaces the first: the end at 3 turns the first kept range into 0 to 3, and
  // the range 6 to 8 stays as it was.
  expect(project.picture.node(TALK)?.props.keep).toEqual([[0, 3], [6, 8]]) // biome-ignore format: short
  const another = project.edits.write(ends(3))
  // The drag leaves the writing to the other edit, so the end reaches the source once.
  await drag.endWith(another)
  await settled()
  expect(asked["project:apply-edits"]!.mock.calls[0]![1]).toEqual([
    { kind: "keep", source: TALK, keep: [[0, 3], [6, 8]] }, // biome-ignore format: short
  ])
})

test("a change that is shown again stays below the next one", async () => {
  const track = node("keyframeTrack", { __source: "index.tsx:track", property: "x" })
  const { project } = testProject(() => scene({}, node("text", { __source: "index.tsx:title", y: 0 }, track)))
  await project.load()
  const at = (value: number) => [
    { kind: "set" as const, source: "index.tsx:title", props: { y: value } },
    { kind: "insert" as const, parent: "index.tsx:track", tag: "keyframe", props: { time: 0, value } },
  ]
  const [first, second] = [project.edits.begin(), project.edits.begin()]
  first.change(at(1))
  second.change(at(2))
  // The first change is shown again after the second. With both setting y, 2 must still win over
  // 1, and the key of x keeps its 2 as well.
  first.change(at(1))
  expect(project.edits.liveProps(project.picture.node("index.tsx:title")!)).toMatchObject({ x: 2, y: 2 })
  second.cancel()
  expect(project.edits.liveProps(project.picture.node("index.tsx:title")!)).toMatchObject({ y: 1 })
})

test("a change that was cancelled stays so, whatever its pointer still does", async () => {
  const { project, asked } = testProject(() => scene({}, talk()))
  await project.load()
  const muted = [{ kind: "set" as const, source: TALK, props: { muted: true } }]
  const drag = project.edits.begin()
  drag.change(muted)
  drag.cancel()
  drag.change(muted)
  // Cancelling emptied the gesture, so the commit has nothing to write and gives undefined.
  expect([await drag.commit(), project.picture.node(TALK)?.props.muted]).toEqual([undefined, undefined])
  expect(asked["project:apply-edits"]).not.toHaveBeenCalled()
})

test("a clip that is cut shows whole until the build brings its other half", async () => {
  const { project } = testProject(() => scene({}, node("video", { __source: "index.tsx:a", src: "a.mp4", end: 4 })))
  await project.load()
  const end = { kind: "set" as const, source: "index.tsx:a", props: { end: 2 }, timing: true }
  const half = { kind: "insert" as const, parent: "index.tsx:main", tag: "video", props: { start: 2 } }
  const shown = () => project.picture.node("index.tsx:a")?.props.end
  void project.edits.write([end, half])
  // The new end waits along with the insert. Shown alone, it would leave a hole from 2 to 4 where
  // the other half belongs.
  expect(shown()).toBe(4)
  void project.edits.write([end])
  expect(shown()).toBe(2)
})

test("what is written stays on show while an earlier build arrives, and its own build decides", async () => {
  const source = "index.tsx:a"
  let x = 0
  let number = 1
  const { project, asked, tell } = testProject(
    () => scene({}, node("rect", { __source: source, x })),
    () => ({ number }),
  )
  await project.load()
  // The write belongs to build 3. Build 2 still says x is 0, so the written 5 stays on show; build
  // 3 then brings its own 7.
  asked["project:current-build"]!.mockResolvedValue(3)
  await project.edits.write([{ kind: "set", source, props: { x: 5 } }])
  const shown: unknown[] = []
  // The loop assigns the outer variables, which the scene and the build number are read from at
  // each build.
  for ([number, x] of [
    [2, 0],
    [3, 7],
    [4, 8],
  ] as const) {
    await tell("project:changed", "film")
    shown.push(project.picture.node(source)?.props.x)
  }
  expect(shown).toEqual([5, 7, 8])
})
