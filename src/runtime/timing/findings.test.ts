/*
 * Checks the sentences about timing mistakes, both that they carry the right numbers and that they
 * stay away where nothing is to be said. The cases build small trees, resolve them where a span is
 * needed, and match the sentence or expect null.
 */
import { expect, test } from "vitest"
import type { Props, SceneNode } from "../scene/node"
import { mount, node } from "../scene/test-tree"
import { clipTimeKeyframes, defaultLength, strayDuration } from "./findings"
import { resolveWorld } from "./resolve"

/** The node with its resolved span, beside a file of 60 s. */
function resolved(of: SceneNode) {
  const { stage } = mount(node("stage", {}, node("scene", {}, of)))
  return resolveWorld(stage, { info: () => ({ duration: 60 }) })
}

/**
 * Only the times matter, so each key has the same value. They are unknown so that a case can pass
 * text that isn't a time.
 */
const track = (property: string, ...times: unknown[]) =>
  node("keyframeTrack", { property }, ...times.map((time) => node("keyframe", { time, value: 1 })))

// A number or string is repeated in the sentence; for the array it says just "duration".
test.each([
  ["scene", 2, 16, /^<scene> has no duration prop, so duration=\{2\} does nothing: .* \(16 s here\).* workarea=/],
  [
    "rect",
    "3s",
    3,
    /^<rect> has no duration prop, so duration=\{3s\} does nothing. Set end \(start \+ length\) instead.$/,
  ],
  ["rect", [3], 3, /so duration does nothing/],
])("a <%s> with duration %j is told how long it lasts", (tag, duration, length, sentence) => {
  expect(strayDuration(node(tag, { duration }), length)).toMatch(sentence)
})

test("markers and animations have a duration", () => {
  expect(["marker", "animation"].map((tag) => strayDuration(node(tag, { duration: 3 }), 3))).toEqual([null, null])
})

test("an element that nothing ends is told that it runs the default length", () => {
  const text = node("text", {}, "Hello")
  const span = resolved(text).get(text)!
  expect(defaultLength(text, span, true)).toBe(
    "<text> has no end, so it runs the default 16 s (to 16 s) and lengthens what holds it. Give it end={…}.",
  )
  expect(defaultLength(text, span, false)).toContain("and stops there, before what holds it ends")
  // The rect ends the group at 3 s, so the default length doesn't apply.
  const group = node("group", {}, node("rect", { end: 3 }))
  expect(defaultLength(group, resolved(group).get(group)!, true)).toBeNull()
})

/**
 * Plays source 5 to 9 s within 4 s of film. Keys at 0 and 3 fit only if counted from the clip, as
 * 5 and 8.
 */
const trimmed = { start: 2, sourceIn: 5, sourceOut: 9 }
const blur = node("effect", { type: "blur" }, track("value", 0, 1))

// A clip's own keys are reported if they miss its stretch of source as written but fit once
// converted; 20 and 30 s fit neither way. At speed 2, a key at 1.5 becomes 10 + 1.5 * 2 = 13.
// Masks count from the clip's start instead: 5 and 5.5 lie behind the end of a 4 s clip, while 4
// and 4.5 in the long one are caught because the first key equals sourceIn.
test.each<[string, Props, SceneNode, string[] | undefined]>([
  [
    "counted from the clip",
    trimmed,
    track("opacity", 0, 3),
    ["on opacity of this <video> sit at 0, 3 s", "would be 5, 8: add sourceIn."],
  ],
  ["of an effect", trimmed, blur, ["on value", "source 5 to 9 s"]],
  [
    "of a fast clip",
    { sourceIn: 10, end: 2, playbackRate: 2 },
    track("x", 0, 1.5),
    ["would be 10, 13: add sourceIn and scale by playbackRate."],
  ],
  ["in source time", trimmed, track("opacity", 5, 8), undefined],
  [
    "of a mask in source time",
    trimmed,
    node("rect", { clipPath: true }, track("width", 5, 5.5)),
    ["on width of the clipPath in this <video> sit at 5, 5.5 s", "from 5 s, write 0, 0.5."],
  ],
  [
    "of a mask in a long clip",
    { sourceIn: 4 },
    node("rect", { mask: true }, track("width", 4, 4.5)),
    ["from 4 s, write 0, 0.5."],
  ],
  ["of a mask from the clip's start", trimmed, node("rect", { clipPath: true }, track("width", 0, 0.5)), undefined],
  ["off the clip either way", trimmed, track("opacity", 20, 30), undefined],
  ["with an unreadable time", trimmed, track("opacity", 0, "soon"), undefined],
  ["of an untrimmed clip", {}, track("opacity", 0, 9), undefined],
])("keyframes %s", (_name, props, child, sentences) => {
  const video = node("video", { src: "a.mp4", ...props }, child)
  const said = clipTimeKeyframes(video, resolved(video).get(video)!)
  if (!sentences) expect(said).toBeNull()
  for (const sentence of sentences ?? []) expect(said).toContain(sentence)
})

test("keyframes that a cut never plays are named once", () => {
  const keep = [
    [0, 4],
    [6, 12],
    [20, 31],
  ]
  const findings = (...times: number[]) => {
    const video = node("video", { src: "a.mp4", keep }, track("x", ...times))
    const spans = resolved(video)
    // Each part is asked, since only the first one may speak for the whole cut.
    return video.parent!.nodeChildren().map((part) => clipTimeKeyframes(part, spans.get(part)!))
  }
  // 7 and 9 lie in the second range, which keeps the other two parts silent as well.
  expect(findings(7, 9)).toEqual([null, null, null])
  const sentence = /cut clip sit at 14, 16 s of its file, which the cut never plays/
  // 14 and 16 fall between the ranges that end at 12 and start at 20.
  expect(findings(14, 16)).toEqual([expect.stringMatching(sentence), null, null])
})
