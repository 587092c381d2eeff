/*
 * Steps a test project's display by hand and checks where the playhead stands, what the mount is
 * told and which frames count as lost. Before each test a ten-second scene with a work area from 2
 * to 6 is built and loaded. A test that needs another build sets `length` first and then tells of
 * "project:changed". The scene has 25 frames a second, so the playhead is expected on multiples of
 * 0.04.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { scene, settled, type TestProject, testDisplay, testProject } from "../test-project"
import { setLoop } from "./preferences"

/** The scene's length in its next build. */
let length: number
let opened: TestProject
let project: TestProject["project"]
let frame: (ms?: number) => void

beforeEach(async () => {
  frame = testDisplay()
  length = 10
  // The function reads `length` when it is called, not here, so a later build can have another
  // length.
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

/** Plays for half a second, in steps that aren't those of the film: each frame shows at its own time, every 40 ms. */
function played(from: number, speed: number, loop: boolean): [time: number, isPlaying: boolean] {
  setLoop(loop)
  project.playback.setTime(from)
  project.playback.play(speed)
  for (let count = 0; count < 5; count++) frame(100)
  // Rounding takes off what floating point adds, so that the times compare exactly.
  return [Number(project.playhead.time().toFixed(6)), project.playhead.playing()]
}

// Five steps of 0.1 s lead from 3 to 3.5, which shows as frame 87, at 3.48. Going round forwards
// keeps what went past the end: 5.84 becomes 6.34, then 2.34, shown as 2.32. Backwards, 5.6 fits a
// third step that lands on 6 itself, with two of 0.2 after it.
test.each([
  ["goes on", 3, 1, false, [3.48, true]],
  ["plays into the work area", 1, 1, false, [1.48, true]],
  ["stops at its end", 5.8, 1, false, [6, false]],
  ["goes round without a gap", 5.84, 1, true, [2.32, true]],
  ["starts over at its end", 6, 1, false, [2.48, true]],
  ["starts over on its last frame", 5.96, 1, false, [2.48, true]],
  ["goes backwards", 4, -2, false, [3, true]],
  ["stops at the start", 2.5, -2, false, [2, false]],
  ["goes round backwards", 2.5, -2, true, [5.6, true]],
  ["starts over at the start", 2, -1, true, [5.48, true]],
])("playback %s", (_name, from, speed, loop, expected) => {
  expect(played(from, speed, loop)).toEqual(expected)
})

test("paused between two frames it stands on the one that is on show", () => {
  project.playback.setTime(3)
  project.playback.play()
  // 3.09 lies within frame 77, which began at 3.08.
  frame(90)
  project.playback.pause()
  expect([project.picture.fps(), project.playhead.time()]).toEqual([25, 3.08])
})

test("a time that was written in milliseconds is its frame, and none is behind the scene on show", async () => {
  project.playback.setTime(1.033)
  expect(project.playhead.time()).toBe(1.04)
  project.playback.setTime(9)
  length = 4
  await opened.tell("project:changed", "film")
  expect(project.playhead.time()).toBe(4)
})

test("the playhead goes back to where it was with the end of the scene, unless it has gone elsewhere since", async () => {
  const timesWith = async (...lengths: number[]) => {
    const times: number[] = []
    // The loop assigns the outer `length`, which the build reads; a `const` here would leave every
    // scene as it was.
    for (length of lengths) {
      await opened.tell("project:changed", "film")
      times.push(project.playhead.time())
    }
    return times
  }
  project.playback.setTime(9)
  // The 9 outlasts several shorter builds and returns with the length of 10. After a cut to 4, a
  // length of 12 doesn't bring it back.
  expect(await timesWith(4, 0, 4, 10)).toEqual([4, 0, 0, 9])
  expect(await timesWith(4, 12)).toEqual([4, 4])
  project.playback.setTime(3)
  expect(await timesWith(10, 0)).toEqual([3, 0])
  project.playback.setTime(0)
  expect(await timesWith(10)).toEqual([0])
})

test("an empty scene doesn't play", () => {
  const empty = testProject(() => scene({}))
  empty.project.playback.play()
  expect(empty.project.playhead.playing()).toBe(false)
})

test("the mount hears of each speed, and sound is in step with each frame", () => {
  const { setPlayback, media } = opened.mounts[0]!
  played(3, 1, true)
  project.playback.play(2)
  project.playback.pause()
  // A second `play` without a pause between only passes on the new speed.
  expect(vi.mocked(setPlayback).mock.calls).toEqual([[true, 1], [true, 2], [false]])
  const [, time, , isHeard, , loop] = vi.mocked(media.syncAudio).mock.lastCall!
  // Sound gets the exact 3.5, though the picture stands at 3.48.
  expect([time.toFixed(3), isHeard, loop, project.playback.rate()]).toEqual(["3.500", true, [2, 6], 1])
})

test("an edit in mid-play plays on in the new mount", async () => {
  played(3, 1, true)
  await opened.tell("project:changed", "film")
  const { host, setPlayback } = opened.mounts[1]!
  expect([host.time().toFixed(3), vi.mocked(setPlayback).mock.calls]).toEqual(["3.480", [[true, 1]]])
})

test("a time that an edit makes is reached once the longer scene is there", async () => {
  project.playback.seekAfterEdit(12)
  expect(project.playhead.time()).toBe(10)
  length = 15
  await opened.tell("project:changed", "film")
  expect(project.playhead.time()).toBe(12)
})

test("playback shows each frame once; quiet views look again twice a second, and on pause", () => {
  project.playback.setTime(3)
  const [calm, tick] = [project.playhead.calm(), project.playhead.tick()]
  project.playback.play()
  for (let count = 0; count < 60; count++) frame(20)
  // 60 steps of 20 ms are 1.2 s: 30 frames of the film, and two half seconds.
  expect([project.playhead.calm() - calm, project.playhead.tick() - tick]).toEqual([2, 30])
  project.playback.pause()
  expect(project.playhead.calm() - calm).toBe(3)
})

test("frames that the display skipped are known afterwards, until they play well", () => {
  project.playback.setTime(3)
  project.playback.play()
  frame(40)
  frame(200)
  frame(40)
  project.playback.pause()
  const [range] = project.playback.droppedRanges()
  // The step from 3.04 to 3.24 loses frames 77 to 81, and a range ends where its last frame does,
  // at 82 / 25.
  expect(range!.map((time) => time.toFixed(2))).toEqual(["3.08", "3.28"])
  project.playback.setTime(3)
  project.playback.play()
  for (let count = 0; count < 10; count++) frame(40)
  expect(project.playback.droppedRanges()).toEqual([])
})
