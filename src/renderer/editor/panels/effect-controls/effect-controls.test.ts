/*
 * Checks Effect Controls without drawing it: which clip is shown, what the actions write, and how
 * the lane's ticks and the list's width are worked out. A small scene with a cut video and a text
 * is loaded into a test project, the selection, playhead and active row are set, and the edits
 * that the project asks for are compared with their labels. The written edits are not built back
 * into the scene, so later steps of a test still see the scene as it was loaded.
 */
import { afterEach, expect, test, vi } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { scene, testProject } from "../../project/test-project"
import { setToast, toast } from "../../ui/toast"
import { clearKeys, isAdded, resetSection, sharedInterpolation, stepKey, toggleKey, toggleStopwatch } from "./actions"
import { fitsLabel, laneTicks } from "./lane/lane-ticks"
import { listWidth } from "./lane/lane-widths"
import { setActiveRow } from "./panel-state"
import { shownClip } from "./shown-clip"

const at = (id: string) => ({ __source: `index.tsx:${id}` })
const key = (id: string, time: number, easing?: string) => node("keyframe", { ...at(id), time, value: 10, easing })

/**
 * Cut into two parts, talk~0 and talk~1, which share the effect and the track. The keyframe at 1 s
 * lies in the first part and the one at 5 s in the second, both on the clock of the source.
 */
const talk = () =>
  node(
    "video",
    { ...at("talk"), src: "talk.mp4", keep: [[0, 2], [4, 6]] }, // biome-ignore format: short
    node("effect", { ...at("blur"), type: "blur", value: 3 }),
    node("keyframeTrack", { ...at("track"), property: "rotation" }, key("early", 1), key("late", 5, "steps(1)")),
  )
const title = () => node("text", { ...at("title"), start: 1, end: 3 })

async function open() {
  const { project, asked } = testProject(() => scene({ duration: 10 }, talk(), title()))
  await project.load()
  // No build follows here that would show what was written.
  vi.spyOn(project.edits, "caughtUp").mockResolvedValue()
  // Read anew with each call, so it holds all that was written so far, in order, as pairs of label
  // and edits.
  const written = () => asked["project:apply-edits"]!.mock.calls.map(([, edits, { label }]) => [label, edits])
  return { project, written }
}

// The active row and the toast belong to no project, so they would carry over into the next test.
afterEach(() => {
  setActiveRow(undefined)
  setToast(null)
})

test.each([
  ["the first one that is picked", ["title"], "title"],
  ["a video before others", ["title", "talk~1"], "talk~1"],
  ["the clip of an effect", ["blur"], "talk~0"],
  ["the part that plays a keyframe", ["late"], "talk~1"],
  ["no scene", ["main"], undefined],
])("the clip shown is %s", async (_, selected, expected) => {
  // The names become sources only here, and an expected undefined has to stay undefined, since it
  // means that no clip is shown.
  const { project } = await open()
  project.selection.set(selected.map((id) => at(id).__source))
  expect(shownClip(project)?.clip.source).toBe(expected && at(expected).__source)
})

test("off the clip's ends the playhead counts as its nearest frame", async () => {
  const { project } = await open()
  const clip = project.picture.node(at("title").__source)!
  // The text runs from 1 to 3. Time 0 lies before it and counts as its start, 2 is one second in,
  // and 9 lies after it and counts as a frame just short of its length of 2.
  const locals = [0, 2, 9].map((time) => {
    project.playback.setTime(time)
    return project.picture.playheadOn(clip)
  })
  expect(locals.map(({ local }) => local)).toEqual([0, 1, expect.closeTo(1.96)])
  expect(locals[0]!.tolerance).toBe(0.02)
})

const SET = (id: string, props: object) => ({ kind: "set", source: at(id).__source, props, keyed: false })

// With no row pressed, the first write goes to the animated rotation, whose keyframe at 1 s is
// under the playhead and so is removed. Then the blur row and a row of the fixed motion section
// are made active in turn.
test("buttons work on the row that was pressed, menus else on the first animated one", async () => {
  const { project, written } = await open()
  project.selection.select(at("talk~0").__source)
  project.playback.setTime(1)
  await toggleKey(project)
  setActiveRow(`${at("blur").__source}|value`)
  expect(isAdded(project)).toBe(true)
  await resetSection(project)
  setActiveRow("motion|x")
  expect(isAdded(project)).toBe(false)
  await toggleStopwatch(project)
  expect(written()).toEqual([
    ["Remove keyframe", [{ kind: "remove", source: at("early").__source }]],
    ["Reset effect", [SET("blur", { value: 8 })]],
    [
      "Turn on animation",
      [expect.objectContaining({ tag: "keyframeTrack" }), expect.objectContaining({ tag: "keyframe" })],
    ],
  ])
})

test("keyframes are gone through, and cleared with their clip left at work", async () => {
  const { project, written } = await open()
  project.selection.select(at("talk~0").__source)
  // The next keyframe ahead is the one at 1 s, which is also 1 s in the scene, as the first part
  // begins with the source.
  stepKey(project, 1)
  expect(project.playhead.time()).toBe(1)
  project.selection.set([at("early").__source, at("late").__source])
  // One keyframe has no easing and the other has steps, so they share no kind. As they are all
  // that the track has, clearing them removes the track in a single edit.
  expect(sharedInterpolation(project)).toBe(undefined)
  await clearKeys(project)
  expect(project.selection.sources()).toEqual([at("talk~0").__source])
  expect(written()).toEqual([["Clear keyframes", [{ kind: "remove", source: at("track").__source }]]])
})

test("a locked track keeps its keyframes, and says so", async () => {
  const { project, written } = await open()
  project.selection.select(at("talk~0").__source)
  vi.spyOn(project.timeline, "isLocked").mockReturnValue(true)
  // The row is animated, so only the lock keeps this from writing.
  await toggleKey(project)
  expect(written()).toEqual([])
  expect(toast()?.text).toMatch(/Unlock the track/)
})

test.each([
  [0, 10, 200, [[100, 5]]],
  [4.5, 7, 300, [[60, 5], [180, 6]]], // biome-ignore format: short
  [1, 1, 200, []],
])("a clip from %d s to %d s on %d pixels has its labels at %j", (start, end, width, labels) => {
  // In the second case a second takes 300 / 2.5 = 120 pixels, which puts 5 s at 60 and 6 s at 180.
  // The mark for 7 s would be at the very edge, where a label does not fit.
  const ticks = laneTicks(start, end, width, 30)
  const shown = ticks.filter(({ x, isMajor }) => isMajor && fitsLabel(x, width))
  expect(shown.map(({ x, time }) => [Math.round(x), time])).toEqual(labels)
  // Goes for minor ticks too: neighbours are at least 8 pixels apart, with a little left for
  // rounding.
  for (const [i, { x }] of ticks.entries()) if (i > 0) expect(x - ticks[i - 1]!.x).toBeGreaterThan(7.99)
})

test.each([
  [0, 1000, 580],
  [0, 300, 260],
  [990, 1000, 924],
  [10, 1000, 260],
  [400, 1000, 400],
])("dragged to %d in a panel of %d, the list is %d wide", (split, panel, expected) => {
  // A split of 0, which the divider's reset sets, means that no width was chosen: 580 of 1000. Too
  // small a width is raised to 260, and 990 is cut to 924 so that the lane keeps some room.
  expect(listWidth(split, panel)).toBe(expected)
})
