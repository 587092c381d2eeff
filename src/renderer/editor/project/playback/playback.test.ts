import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { scene, settled, type TestProject, testDisplay, testProject } from "../test-project"
import { setLoop } from "./preferences"

vi.mock("../picture/complete-picture", () => ({ completePicture: async () => {} }))

/** The scene's length in its next build. */
let length: number
let opened: TestProject
let project: TestProject["project"]
let frame: (ms?: number) => void

beforeEach(async () => {
  frame = testDisplay()
  length = 10
  opened = testProject(() => scene({ workarea: [2, 6] }, node("rect", { end: length })))
  project = opened.project
  await project.load()
  await settled()
})
afterEach(() => {
  project.dispose()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** Plays for five frames of 100 ms. */
function played(from: number, speed: number, loop: boolean): [time: number, isPlaying: boolean] {
  setLoop(loop)
  project.setTime(from)
  project.play(speed)
  for (let count = 0; count < 5; count++) frame(100)
  return [Number(project.time().toFixed(6)), project.playing()]
}

test.each([
  ["goes on", 3, 1, false, [3.5, true]],
  ["plays into the work area", 1, 1, false, [1.5, true]],
  ["stops at its end", 5.8, 1, false, [6, false]],
  ["goes round without a gap", 5.84, 1, true, [2.34, true]],
  ["starts over at its end", 6, 1, false, [2.5, true]],
  ["goes backwards", 4, -2, false, [3, true]],
  ["stops at the start", 2.5, -2, false, [2, false]],
  ["goes round backwards", 2.5, -2, true, [5.6, true]],
  ["starts over at the start", 2, -1, true, [5.5, true]],
])("playback %s", (_name, from, speed, loop, expected) => {
  expect(played(from, speed, loop)).toEqual(expected)
})

test("paused between two frames it stands on the one that is on show", () => {
  project.setTime(3)
  project.play()
  frame(90)
  project.pause()
  expect([project.fps(), project.time()]).toEqual([25, 3.08])
})

test("a time that was written in milliseconds is its frame, and none is behind the scene on show", async () => {
  project.setTime(1.033)
  expect(project.time()).toBe(1.04)
  project.setTime(9)
  length = 4
  await opened.tell("project:changed", "film")
  expect(project.time()).toBe(4)
})

test("an empty scene doesn't play", () => {
  const empty = testProject(() => scene({}))
  empty.project.play()
  expect(empty.project.playing()).toBe(false)
})

test("the mount hears of each speed, and sound is in step with each frame", () => {
  const { setPlayback, media } = opened.mounts[0]!
  played(3, 1, true)
  project.play(2)
  project.pause()
  expect(vi.mocked(setPlayback).mock.calls).toEqual([[true, 1], [true, 2], [false]])
  const [, time, , isHeard, , loop] = vi.mocked(media.syncAudio).mock.lastCall!
  expect([time.toFixed(3), isHeard, loop, project.rate()]).toEqual(["3.500", true, [2, 6], 1])
})

test("an edit in mid-play plays on in the new mount", async () => {
  played(3, 1, true)
  await opened.tell("project:changed", "film")
  const { host, setPlayback } = opened.mounts[1]!
  expect([host.time().toFixed(3), vi.mocked(setPlayback).mock.calls]).toEqual(["3.500", [[true, 1]]])
})

test("a time that an edit makes is reached once the longer scene is there", async () => {
  project.seekAfterEdit(12)
  expect(project.time()).toBe(10)
  length = 15
  await opened.tell("project:changed", "film")
  expect(project.time()).toBe(12)
})

test("playback shows each frame once; quiet views look again twice a second, and on pause", () => {
  project.setTime(3)
  const [calm, tick] = [project.calm(), project.tick()]
  project.play()
  for (let count = 0; count < 60; count++) frame(20)
  expect([project.calm() - calm, project.tick() - tick]).toEqual([2, 30])
  project.pause()
  expect(project.calm() - calm).toBe(3)
})

test("frames that the display skipped are known afterwards, until they play well", () => {
  project.setTime(3)
  project.play()
  frame(40)
  frame(200)
  frame(40)
  project.pause()
  const [range] = project.droppedRanges()
  expect(range!.map((time) => time.toFixed(2))).toEqual(["3.08", "3.28"])
  project.setTime(3)
  project.play()
  for (let count = 0; count < 10; count++) frame(40)
  expect(project.droppedRanges()).toEqual([])
})
