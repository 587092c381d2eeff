/*
 * Checks that `hideMaskViews` takes the mask view off a grade and off the keyframe track that
 * drives it, and that the function it returns puts both back.
 */
import { expect, test } from "vitest"
import { mount, node } from "../scene/test-tree"
import { hideMaskViews } from "./draw-film"

test("a film shows no mask of a grade, and people who go on with it do", () => {
  const track = node("keyframeTrack", { property: "hslShowMask" }, node("keyframe", { time: 0, value: "colorGray" }))
  const grade = node("colorGrade", { hsl: true, hslShowMask: "whiteBlack" }, track)
  const other = node("colorGrade", { hsl: true })
  const scene = node("scene", {}, node("group", {}, node("video", {}, grade)), other)
  mount(node("stage", {}, scene))
  // Copies, because the props are changed in place: the same objects would always equal
  // themselves.
  const before = [grade, track, other].map(({ props }) => ({ ...props }))
  const show = hideMaskViews(scene)
  expect([grade, track, other].map(({ props }) => ({ ...props }))).toEqual([{ hsl: true }, {}, { hsl: true }])
  show()
  expect([grade, track, other].map(({ props }) => ({ ...props }))).toEqual(before)
})
