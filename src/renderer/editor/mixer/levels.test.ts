/*
 * Runs the mixer's controls against a test project with two audio clips on one lane. Each test
 * moves a control, then compares what the scene shows at once with what reaches history when the
 * gesture ends. Edits are written asynchronously, so settled() has to be awaited before looking at
 * the written steps.
 */
import { createRoot } from "solid-js"
import { expect, test } from "vitest"
import type { Props } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import type { Lane } from "../lanes/tracks"
import { scene, settled, testProject } from "../project/test-project"
import { type LevelControl, laneLevel, mixLevel, setLevel } from "./levels"

const sound = (id: string, start: number, props: Props) =>
  node("audio", { __source: `index.tsx:${id}`, start, end: start + 2, ...props })

/** A film with its first lane: a clip from 2 to 4 s, and one from 6 to 8 s. */
async function open(first: Props = {}, second: Props = {}, whole: Props = {}) {
  const { project, asked } = testProject(() => scene(whole, sound("a", 2, first), sound("b", 6, second)))
  await project.load()
  // The times are worked out from the order of the clips and have to match the starts given to
  // sound() above: 2 to 4, then 6 to 8.
  const clips = project.picture.scene()!.children.map((node, i) => {
    return { node, owner: node, start: 2 + i * 4, end: 4 + i * 4, side: "audio" as const, linked: false }
  })
  const lane: Lane = { id: "A1", side: "audio", n: 1, clips }
  // The controls make memos, which need an owner in Solid.
  const made = <Control>(make: () => Control) => createRoot(make)
  return {
    project,
    volume: made(() => laneLevel(project, () => lane, "volume")),
    pan: made(() => laneLevel(project, () => lane, "pan")),
    mix: made(() => mixLevel(project)),
    // Read straight from the nodes, so changes of a gesture still under way are seen, too.
    volumes: () => clips.map(({ node }) => node.props.volume),
    /** What each step of history is called and writes. */
    written: () =>
      asked["project:apply-edits"]!.mock.calls.map(([, edits, { label }]) => [
        label,
        ...edits.map((edit: { props: Props }) => edit.props),
      ]),
  }
}

/**
 * Leaves the gesture open; the caller decides between done() and cancel().
 */
const drag = ({ begin }: LevelControl, ...values: number[]) => {
  const gesture = begin()
  for (const value of values) gesture.set(value)
  return gesture
}

test("a lane's fader speaks for the clip at the playhead, and moves all of them in one step", async () => {
  const { project, volume, volumes, written } = await open({ volume: -6 }, { volume: -12 })
  expect(volume.value()).toBe(-6)
  // 7 s lies in the second clip, whose -12 is now where a gesture starts from.
  project.playback.setTime(7)
  expect(volume.value()).toBe(-12)

  // Shifts count from the levels at the start, so -20 leaves no trace: -9 is 3 above -12, and both
  // clips rise by 3, to -3 and -9.
  const gesture = drag(volume, -20, -9)
  expect(volumes()).toEqual([-3, -9])
  await settled()
  expect(volume.value()).toBe(-9)
  expect(written()).toEqual([])
  gesture.done()
  await settled()
  expect(written()).toEqual([["Change A1 volume", { volume: -3 }, { volume: -9 }]])
})

test("a lane's fader that is taken back or not moved writes nothing", async () => {
  const { volume, volumes, written } = await open({ volume: -6 })
  drag(volume, 3).cancel()
  // The second clip had no volume and has to be without one again, not at 0.
  expect(volumes()).toEqual([-6, undefined])
  // Coming back to -6 is a shift of 0, which leaves nothing to write.
  drag(volume, 3, -6).done()
  await settled()
  expect([volumes(), written()]).toEqual([[-6, undefined], []])
})

test("a fader that comes up from silence leaves louder clips alone", async () => {
  const { volume, written } = await open({ volume: Number.NEGATIVE_INFINITY }, { volume: -6 })
  // The silent clip is the one the fader speaks for, so it goes to -20 itself, while the clip at
  // -6 gets no edit.
  setLevel(volume, -20)
  await settled()
  expect(written()).toEqual([["Change A1 volume", { volume: -20 }]])
})

test("the mix is the scene's own volume, and 0 dB is none", async () => {
  const { project, mix, written } = await open({}, {}, { volume: -6 })
  const gesture = drag(mix, 99)
  // 99 is held at the fader's upper end, 15.
  expect([mix.value(), project.picture.scene()!.props.volume]).toEqual([15, 15])
  gesture.set(0)
  // At 0 the prop is taken away rather than written as a number.
  expect("volume" in project.picture.scene()!.props).toBe(false)
  gesture.done()
  await settled()
  expect(written()).toEqual([["Change volume", { volume: undefined }]])
})

test("a control says why it can't be moved", async () => {
  const { project, pan, written } = await open()
  expect(pan.refusal()).toBeUndefined()
  project.timeline.setView({ isLocked: () => true, tracks: () => ({ audio: [] }) } as never)
  expect(pan.refusal()).toBe("This track is locked")
  // setLevel asks for the refusal first, so no gesture begins.
  setLevel(pan, 10)
  await settled()
  expect(written()).toEqual([])
})
