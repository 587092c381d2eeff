/*
 * Runs the Source monitor on a test project, with host calls answered by mocks and animation
 * frames that the tests advance by hand. Before each test a project is loaded in which any path
 * resolves to a ten second video, so a clip needs only a name. The tests of clips act through the
 * monitor's own methods and compare its state; the one of scenes opens a scene player directly and
 * reads the times it hands to its mount.
 */
import { createRoot } from "solid-js"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { exportShown, setCover, sourceDocked } from "../../layout/shell"
import { scene, settled, type TestProject, testDisplay, testProject } from "../../project/test-project"
import { followProject } from "./follow-project"
import type { Player } from "./players/player"
import { openScene } from "./players/scene-player"
import { assetItem, type SourceItem } from "./source-item"
import { sourceActive, sourceOf } from "./source-monitor"

let opened: TestProject
let frame: (ms?: number) => void
const take = (name: string): SourceItem => assetItem({ kind: "video", path: `${name}.mp4` })!
/**
 * Playback waits until it has a player, so tests that play hand it this one, which does nothing.
 */
const player: Player = { stand: vi.fn(), play: vi.fn(), paint: vi.fn(), close: vi.fn() }

beforeEach(async () => {
  frame = testDisplay()
  opened = testProject(() => scene({}, node("rect", { end: 9 })))
  const info = { type: "video", duration: 10, width: 640, height: 360 }
  opened.asked["media:resolve"] = vi.fn(async (_id, path) => ({ abs: `https://films/${path}`, info }))
  await opened.project.load()
  await settled()
})
afterEach(() => {
  opened.project.dispose()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test("closing a clip brings the one before it, and what was marked stays with each", async () => {
  const { project } = opened
  const source = sourceOf(project)
  source.open(take("a"))
  // setTime clamps to the duration, which is 0 until the file is found; without this wait the mark
  // would fall at 0.
  await source.found()
  source.setTime(2)
  source.markIn()
  source.addMarker()
  source.open(take("b"))
  await source.found()
  expect([source.recent().map(({ name }) => name), source.marks(), source.time()]).toEqual([["b.mp4", "a.mp4"], {}, 0])
  project.workplace.workAt("beside")
  // Brings up "a" without claiming the workplace, so work stays "beside".
  source.close()
  expect([source.item()?.name, source.marks(), source.markers()]).toEqual(["a.mp4", { in: 2 }, [2]])
  expect(project.workplace.place()).toBe("beside")
  source.close()
  expect([source.item(), source.isOpen(), source.recent()]).toEqual([null, false, []])
  // Closing emptied the open item and the recent list only; the marks still lie under the file's
  // key.
  source.open(take("a"))
  expect([source.isOpen(), sourceDocked(), source.marks()]).toEqual([true, true, { in: 2 }])
})

test("a clip that is renamed stays open where it was, with what was marked on it", async () => {
  const { project, asked } = opened
  const list = async (...paths: string[]) => {
    const assets = paths.map((path) => {
      // "take 1.mp4" and "Sunrise.mp4" share an id, which makes the second list a rename and not
      // another file.
      const id = path === "a.mp4" ? "a" : "film"
      // The probed duration counts while the renamed file is being looked for. Without it the
      // duration would be 0 then, and putting the time back to 2 would clamp it to 0.
      return { id, path, kind: "video", source: path, probed: { duration: 10 } }
    })
    asked["project:assets"] = vi.fn(async () => ({ folders: [], assets, bins: [] }))
    await project.libraries.own.load()
  }
  await list("a.mp4", "take 1.mp4")
  const end = createRoot((end) => {
    followProject(project)
    return end
  })
  const source = sourceOf(project)
  source.open(take("take 1"))
  await source.found()
  source.setTime(2)
  source.markIn()
  await list("a.mp4", "Sunrise.mp4")
  expect([source.item()?.name, source.time(), source.marks()]).toEqual(["Sunrise.mp4", 2, { in: 2 }])
  expect(source.recent().map(({ name }) => name)).toEqual(["Sunrise.mp4"])
  await list("a.mp4")
  expect(source.item()).toBeNull()
  end()
})

test("keys are about it while it was at work last, but never on the Export page", () => {
  const { project } = opened
  expect(sourceActive(project)).toBe(false)
  sourceOf(project).open(take("a"))
  const active = () => sourceActive(project)
  const before = active()
  setCover("export")
  expect([before, exportShown(), active()]).toEqual([true, true, false])
  // With the cover gone, the last answer depends on the workplace alone.
  setCover(null)
  project.workplace.workAt("beside")
  expect(active()).toBe(false)
})

test.each([
  ["stops at the end", 9.9, false, [1], [10, false]],
  ["repeats what is marked", 3.9, true, [1], [2.2, true]],
  ["starts over behind the end", 10, false, [1], [0.28, true]],
  ["plays backwards", 5, false, [-1], [4.68, true]],
  ["goes faster with each press, up to four times", 1, false, [1, 1, 1, 1], [2.2, true]],
  ["turns round at its own speed", 5, false, [1, 1, -1], [4.68, true]],
] as const)("%s", async (_name, from, loop, presses, expected) => {
  const source = sourceOf(opened.project)
  source.open(take("a"))
  await source.found()
  source.setPlayer(player)
  source.setMarks({ in: 2, out: 4 })
  source.setLoop(loop)
  source.setTime(from)
  for (const direction of presses) source.shuttle(direction)
  for (let count = 0; count < 3; count++) frame(100)
  expect([Number(source.time().toFixed(6)), source.playing()]).toEqual(expected)
})

test.each([
  ["its own frames, which an empty film will follow", {}, 25],
  ["those of a film that states its own", { fps: 50 }, 50],
])("it counts in %s", async (_name, props, fps) => {
  const { project, asked } = testProject(() => scene(props))
  const info = { type: "video", duration: 10, width: 640, height: 360, fps: 25 }
  asked["media:resolve"] = vi.fn(async () => ({ abs: "https://films/a", info }))
  await project.load()
  await settled()
  const source = sourceOf(project)
  source.open(take("a"))
  await source.found()
  source.setTime(2)
  source.markOut()
  // The out mark shows which rate counts: 2.04 at 25 frames a second, 2.02 at 50.
  expect([source.fps(), source.marks()]).toEqual([fps, { out: 2 + 1 / fps }])
  // afterEach disposes only of the project in `opened`, not of this one.
  project.dispose()
})

test("a scene shows each frame at its own time, and sounds on between them", async () => {
  const { project, mounts } = testProject(() =>
    node(
      "stage",
      {},
      ...[25, 10].map((fps) => node("scene", { __source: `at ${fps}`, fps }, node("rect", { end: 9 }))),
    ),
  )
  await project.load()
  await settled()
  const scenePlayer = openScene(project, "at 10", { onFrame() {}, onFail: expect.fail })
  await settled()
  // The player opens a mount of its own while it loads, so the newest one is there only after
  // settling.
  const { host, media } = mounts.at(-1)!
  // At 10 frames a second, 0.31 and 0.35 both lie in frame 3, shown at 0.3; counted at 25, the
  // first would be 0.28. The second call leaves the picture as it is, yet sound still gets the
  // exact time.
  const shown = [0.31, 0.35, 0.42].map((at) => {
    scenePlayer.play(at, 1)
    return [host.time(), vi.mocked(media.syncAudio).mock.lastCall![1]]
  })
  expect(shown).toEqual([
    [0.3, 0.31],
    [0.3, 0.35],
    [0.4, 0.42],
  ])
  scenePlayer.close()
})

test("only one monitor plays", async () => {
  const { project } = opened
  const source = sourceOf(project)
  source.open(take("a"))
  await source.found()
  source.setPlayer(player)
  project.playback.play()
  // Pauses Program before its own clock starts.
  source.play()
  expect([project.playhead.playing(), source.playing()]).toEqual([false, true])
})
