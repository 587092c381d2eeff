/*
 * Checks which source edits come out of grading, and the plain arithmetic behind the wheels and
 * curves. The grading tests open a small project, change its grade, wait until it has settled, and
 * compare the edits that reached the mocked "project:apply-edits" call. The wheel and curve tests
 * call their functions directly and need no project.
 */
import { expect, test } from "vitest"
import { node } from "../../../../runtime/scene/test-tree"
import { scene, settled, testProject } from "../../project/test-project"
import { nearestPoint, shownPoints, withoutPoint, writtenCurve } from "./curves/curve-rules"
import { beginGrade, type Graded, gradeTarget, setGrade, toggleSection } from "./grade"
import { levelAt, puckAt, wheelAt } from "./wheels/wheel-places"

const at = (id: string) => ({ __source: `index.tsx:${id}` })

/**
 * The still's grade has both sorts of value: exposure is a plain prop, while temperature,
 * lumaCurve and look each have a track with one keyframe at 0.
 */
async function open() {
  const animated = ["temperature", "lumaCurve", "look"].map((property) =>
    node("keyframeTrack", { ...at(property), property }, node("keyframe", { ...at(`${property}-key`), time: 0 })),
  )
  const grade = node("colorGrade", { ...at("grade"), exposure: 1 }, ...animated)
  const { project, asked } = testProject(() => scene({}, node("image", { ...at("still"), end: 9 }, grade)))
  await project.load()
  project.selection.select(at("grade").__source)
  // The outer list has one entry for each call, and the inner one holds the edits that went out
  // together in it.
  const written = () => asked["project:apply-edits"]!.mock.calls.map(([, edits]) => edits)
  // Looked up anew with each call, since the tests read the grade again after changing it.
  return { project, written, target: () => gradeTarget(project) as Graded }
}

/**
 * The edit expected where props are set on an element; rest adds fields such as literal.
 */
const SET = (id: string, props: object, rest = {}) => ({
  kind: "set",
  source: at(id).__source,
  props,
  keyed: false,
  ...rest,
})

test("each value goes to its keyframe at the playhead, or onto the grade", async () => {
  const { project, written, target } = await open()
  // No keyframe stands at 2, so temperature gets a new one in its track. Tint has no track and
  // lands on the grade itself.
  project.playback.setTime(2)
  setGrade(project, target(), { temperature: -20, tint: 5 }, "Set Temperature")
  await settled()
  const key = { kind: "insert", parent: at("temperature").__source, tag: "keyframe", props: { time: 2, value: -20 } }
  expect(written()).toEqual([[key, SET("grade", { tint: 5 })]])
})

test("what goes back to what counts anyway is taken off, and a keyframe says it", async () => {
  const { project, written, target } = await open()
  // Undefined asks for the usual value. Exposure can simply lose its prop, but a keyframe has to
  // spell the value out: 0, "none", or the straight line from [0, 0] to [1, 1].
  const nothing = { exposure: undefined, lumaCurve: undefined, look: undefined, temperature: undefined }
  setGrade(project, target(), nothing, "Reset")
  await settled()
  expect(written()).toEqual([
    [
      SET("lumaCurve-key", { value: [[0, 0], [1, 1]] }), // biome-ignore format: short
      SET("look-key", { value: "none" }),
      SET("temperature-key", { value: 0 }),
      SET("grade", { exposure: undefined }),
    ],
  ])
})

test("a drag that comes back to where it began writes nothing", async () => {
  const { project, written, target } = await open()
  const drag = beginGrade(project, target(), "Set Exposure")
  drag.set({ exposure: 3 })
  // The new value can be read from the grade during the drag, before anything is written.
  expect(target().grade.props.exposure).toBe(3)
  drag.set({ exposure: 1 })
  drag.done()
  await settled()
  expect([written(), target().grade.props.exposure]).toEqual([[], 1])
})

test("a section is written only while it isn't as usual", async () => {
  const { project, written, target } = await open()
  // Creative is on as usual, so the first toggle writes false and the second takes the prop off
  // again; hsl is usually off and is written as true. Each toggle is awaited so that the next one
  // sees its outcome.
  for (const id of ["creative", "creative", "hsl"] as const) await toggleSection(project.edits, target(), id)
  expect(written()).toEqual([
    [SET("grade", { creative: false }, { literal: ["creative"] })],
    [SET("grade", { creative: undefined }, { literal: ["creative"] })],
    [SET("grade", { hsl: true }, { literal: ["hsl"] })],
  ])
})

test("a wheel's puck is where the press was, red to the right and on clockwise", () => {
  // The arguments are x and y from the centre, then the radius. Y grows downwards, so (0, 25) is
  // hue 90 at half the radius. A press beyond the rim counts as 100, and the centre gives hue 0.
  expect([wheelAt(50, 0, 50), wheelAt(0, 25, 50), wheelAt(-200, 0, 50), wheelAt(0, 0, 50)]).toEqual([
    { hue: 0, amount: 100 },
    { hue: 90, amount: 50 },
    { hue: 180, amount: 100 },
    { hue: 0, amount: 0 },
  ])
  // Going out to a place and back must return the same whole numbers, even close to the full turn.
  for (const hue of [0, 45, 200, 359]) {
    expect(wheelAt(...puckAt(hue, 80, 40), 40)).toEqual({ hue, amount: 80 })
  }
  // 10 of 20 is 50 percent; what lies beyond the end stops at -100.
  expect([levelAt(10, 20), levelAt(-100, 20)]).toEqual([50, -100])
})

test("a tone curve keeps its ends and is written while it changes something; a side curve can lose all its points", () => {
  const ends = shownPoints("lumaCurve", [])
  const bent = [[0.5, 0.6], ...ends] as const
  expect([withoutPoint("lumaCurve", ends, 0), withoutPoint("lumaCurve", bent, 0)]).toEqual([undefined, ends])
  // The bent curve has its middle point first, yet is written from left to right. The bare ends
  // change nothing, so nothing is written for them.
  expect([writtenCurve("lumaCurve", ends), writtenCurve("lumaCurve", bent)]).toEqual([undefined, [ends[0], bent[0], ends[1]]]) // biome-ignore format: short
  const level = [[0.5, 0.5]] as const
  // A side curve keeps no ends, so its single point is written and can be taken off as well.
  expect([writtenCurve("hueVsSat", level), withoutPoint("hueVsSat", level, 0)]).toEqual([level, []])
  // (9, 9) is close to the second point, index 1, while (50, 50) is too far from the only one to
  // pick it.
  expect([nearestPoint([[0, 0], [10, 10]], 9, 9), nearestPoint([[0, 0]], 50, 50)]).toEqual([1, undefined]) // biome-ignore format: short
})
