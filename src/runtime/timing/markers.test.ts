/*
 * Checks how marker elements become entries of a timeline and which sentences describe those that
 * can't be shown as written. Reading and complaining are separate paths: sceneMarkers drops or
 * repairs a bad marker silently, while markerProblems and strayMarkers name it.
 */
import { expect, test } from "vitest"
import type { Props } from "../scene/node"
import { mount, node } from "../scene/test-tree"
import { markerProblems, sceneMarkers, strayMarkers } from "./markers"

const scene = (...markers: Props[]) => node("scene", {}, ...markers.map((props) => node("marker", props)))

test("markers are read earliest first, with their colours", () => {
  // Five markers go in and three come out, since the hidden and the negative one are dropped. 45
  // frames are 1.5 s at 30 a second, which sorts first. A hex that no named colour has is its own
  // label.
  const markers = sceneMarkers(
    scene(
      { time: 8, name: "Late", color: "red" },
      { time: "45f", duration: 2, comment: "Note" },
      { time: "00:03", color: "#123456" },
      { time: 1, hidden: true },
      { time: -1 },
    ),
  )
  expect(markers).toMatchObject([
    { time: 1.5, duration: 2, name: "", comment: "Note", label: "Green", color: "#36c24a" },
    { time: 3, duration: 0, label: "#123456", color: "#123456" },
    { time: 8, name: "Late", label: "Red", color: "#e3342f" },
  ])
})

test("what is wrong with a marker is said", () => {
  // The first marker is in order, so the five sentences belong to the other five.
  const wrong = scene(
    { time: 3 },
    { time: "soon" },
    {},
    { time: 4, color: "chartreuse" },
    { time: 5, duration: "long" },
    { time: 6, duration: -1 },
  )
  expect(markerProblems(wrong).map(({ message }) => message)).toEqual([
    `<marker> needs a time in seconds of scene time, at 0 or later (got "soon")`,
    "<marker> needs a time in seconds of scene time, at 0 or later (got undefined)",
    expect.stringMatching(
      /^<marker> color must be hex or one of Red, .*, Gray \(got "chartreuse"\). It shows as Green.$/,
    ),
    `<marker> duration must be a time of 0 or longer (got "long"). It shows as a point marker.`,
    "<marker> duration must be a time of 0 or longer (got -1). It shows as a point marker.",
  ])
  const late = scene({ time: 2 }, { time: 12 }, { time: 8, duration: 4 }, { time: 10 })
  expect(markerProblems(late)).toEqual([])
  // With a length of 10, the marker at 12 lies outside and the one at 8 runs 2 s over. The one at
  // exactly 10 is accepted, because the check allows the end itself.
  expect(markerProblems(late, 10).map(({ message }) => message)).toEqual([
    "<marker> at 12 s is past the end of the scene (10 s), so the timeline cannot show it. Move it or remove it.",
    "<marker> runs to 12 s, past the end of the scene (10 s). Shorten its duration.",
  ])
})

test("a marker beside the scenes is on no timeline", () => {
  // The problem carries this address, by which the marker can be found in the source.
  const lost = node("marker", { __source: "a.tsx:lost", time: 1 })
  const world = mount(node("stage", {}, scene({ time: 1 }), lost, scene({ time: 2 })))
  expect(strayMarkers(world.stage).map((problem) => problem.node)).toEqual(["a.tsx:lost"])
  expect(world.scenes().map((each) => sceneMarkers(each).map(({ time }) => time))).toEqual([[1], [2]])
})
