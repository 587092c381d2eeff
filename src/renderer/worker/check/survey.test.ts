/*
 * Surveys small hand-built scenes and compares what comes out with what a person would be told.
 * Each test passes its elements to `look`, which mounts them in a scene on a stage, resolves their
 * times, surveys the scene and turns the covered ranges into gaps. The table checks raw findings
 * as text. The tests of merging and of scene time pass them through `issuesFrom` first, and the
 * last one reads the gaps and the counts.
 */
import { expect, test } from "vitest"
import type { Props, SceneNode } from "../../../runtime/scene/node"
import { mount, node } from "../../../runtime/scene/test-tree"
import { resolveWorld } from "../../../runtime/timing/resolve"
import { SCENE_CLOCK } from "../../../runtime/timing/scene-clock"
import type { Lack } from "../../../shared/export/offline"
import { gapsIn } from "./coverage"
import { issuesFrom } from "./finding"
import { survey } from "./survey"

/**
 * Files are looked up by name, so `gone.mp4` alone fails and `ring.json` alone warns; other names
 * raise no finding. The generation belongs to captions whose source is `index.tsx:said`.
 */
const media = {
  errors: new Map([["gone.mp4", "There is no such file."]]),
  warnings: new Map([["ring.json", ["It has an expression, which isn't run."]]]),
  // A row of the table can state what its element lacks as a prop, without a map of its own.
  lacksOf: ({ props }: SceneNode) => (props.lacks as Lack[] | undefined) ?? [],
  generations: [{ element: "index.tsx:said", state: "failed", error: "No speech was found." }],
}

/**
 * The scene has no end of its own, so its children decide how long the window is. It is surveyed
 * at depth 0, which keeps it out of the counts and the timing findings.
 */
function look(...children: SceneNode[]) {
  const scene = node("scene", {}, ...children)
  const { stage } = mount(node("stage", {}, scene))
  // Any file asked about lasts 60 s, so no length depends on a real one.
  const spans = resolveWorld(stage, { info: () => ({ duration: 60 }) })
  const window = { start: 0, end: spans.sceneDuration.get(scene)! }
  // `isFadingIn` is left at its default, which says no: opacity 0 counts as transparent unless a
  // keyframe track for opacity is there.
  const found = survey([scene], 0, SCENE_CLOCK, window, spans, media)
  return { ...found, gaps: gapsIn(window, found.covered, 1 / 30) }
}

/**
 * Its single keyframe holds 0, which is enough: `isFaded` asks whether a track for opacity exists,
 * not what values it has.
 */
const track = (property: string) => node("keyframeTrack", { property }, node("keyframe", { time: 0, value: 0 }))
/**
 * The props come after the defaults, so `end: undefined` takes the 4 s away again and leaves the
 * box without an end.
 */
const box = (props: Props, ...children: SceneNode[]) =>
  node("rect", { end: 4, __source: "index.tsx:box", ...props }, ...children)

// Findings must match in number and order: paints, then timing, look and source. The group that
// ends at 2 s has its child at 3 to 4 s, so the child is shown from 3 to 2 s, which is nothing,
// and it alone is reported. In the sequence with a hole both clips have a transition, but nothing
// starts after the second, so only the first is told of.
test.each<[what: string, element: SceneNode, findings: string[]]>([
  ["that is as it should be", box({}), []],
  ["of no length", box({ end: 0 }), ["zero-duration: <rect> spans no frames"]],
  [
    "that ends before its only child starts",
    node("group", { end: 2 }, box({ start: 3 })),
    ["never-visible: <rect> is scheduled entirely outside the window its parents play"],
  ],
  [
    "of no length with a child",
    node("group", { start: 1, end: 1 }, box({})),
    [
      "zero-duration: <group> spans no frames",
      "never-visible: <rect> is scheduled entirely outside the window its parents play",
    ],
  ],
  [
    "that nothing ends",
    box({ end: undefined }),
    [
      "timing-warning: <rect> has no end, so it runs the default 16 s (to 16 s) and lengthens what holds it. Give it end={…}.",
    ],
  ],
  [
    "with a transition to a clip that starts later",
    node("sequence", {}, box({ end: 2, transition: {} }), box({ start: 2.5, transition: {} })),
    [
      "timing-warning: The transition of this <rect> never plays: the next clip starts at 2.5 s, and this one ends at 2 s",
    ],
  ],
  ["with a transition to the next clip", node("sequence", {}, box({ end: 2, transition: {} }), box({ start: 2 })), []],
  ["that can't be seen", box({ opacity: 0 }), ["transparent: <rect> has opacity 0"]],
  ["that fades in", box({ opacity: 0 }, track("opacity")), []],
  [
    "that there is not",
    node("svg", { end: 4 }, node("path", { end: 4 })),
    ["never-visible: There is no element <svg>, so it draws nothing. Markup such as <svg> goes inside an <html>"],
  ],
  [
    "that is written with another name",
    node("rectangle", { end: 4 }),
    ["never-visible: There is no element <rectangle>, so it draws nothing. Did you mean <rect>?"],
  ],
  ["of words without a colour", node("text", { end: 4 }, "Hi"), [expect.stringContaining("<text> has no color")]],
  ["of words that a part colours", node("text", { end: 4 }, "Hi", node("textRange", { color: "red" })), []],
  ["without its file", box({ src: "gone.mp4" }), ["source-error: gone.mp4: There is no such file."]],
  [
    "with a mask that is gone",
    box({}, node("effect", {}, node("mask", { src: "gone.mp4" }))),
    ["source-error: gone.mp4: There is no such file."],
  ],
  [
    "that shows less than its file",
    box({ src: "ring.json" }),
    ["source-warning: ring.json: It has an expression, which isn't run."],
  ],
  [
    "without its font",
    box({ lacks: [{ kind: "font", name: "Title", reason: "The font Title isn't installed." }] }),
    ["source-error: The font Title isn't installed."],
  ],
  [
    "without its words",
    node("captions", { end: 4, __source: "index.tsx:said" }),
    ["source-error: No speech was found."],
  ],
  [
    "graded in the wrong place",
    node("group", {}, node("colorGrade", { exposure: 99 }), box({})),
    [
      expect.stringContaining("grade-warning: exposure is 99"),
      "shader-error: A <colorGrade> directly inside <group> is not drawn; move it to the element it should process",
    ] as string[],
  ],
])("an element %s", (_what, element, expected) => {
  expect(look(element).findings.map(({ code, message }) => `${code}: ${message}`)).toEqual(expected)
})

test("a sound is heard however short it is, unless no frame is left of it", () => {
  // The box gives the scene a length and has no findings, so what is left is about the sound. At
  // 30 frames a second a picture of 0.02 s would span no frames, but a sound is reported only when
  // its length is no more than `EDGE`.
  const sound = (props: Props) => look(box({}), node("audio", { src: "tick.wav", ...props })).findings
  expect(sound({ sourceOut: 0.02 })).toEqual([])
  expect(sound({ start: 1, end: 1.01 })).toMatchObject([{ message: expect.stringContaining("so it is dropped") }])
})

test("one mistake is one finding, however many parts of a clip or elements of a loop show it", () => {
  // Gives the ranges 1 to 1.5, 2 to 2.5 and 3 to 3.5 s.
  const keep = [1, 2, 3].map((at) => [at, at + 0.5])
  const clip = node("video", { __source: "index.tsx:talk", src: "gone.mp4", keep, opacity: 0 })
  // All three share one source and differ by id. The one finding expected of them carries `#1`,
  // the id of the first.
  const looped = [1, 2, 3].map((start) => node("rect", { __source: "index.tsx:@1", __keyed: true, id: start, start }))
  const found = issuesFrom(look(box({}), clip, ...looped).findings)
  expect(found.map(({ code, node }) => [code, node])).toEqual([
    ["transparent", "index.tsx:talk"],
    ["source-error", "index.tsx:talk"],
    ["timing-warning", "index.tsx:@1#1"],
  ])
})

test("what plays after its group has ended is named with its time in the scene", () => {
  // These times are on the group's clock, which starts at 1 s and runs at double speed: 1 + 4 / 2
  // = 3 and 1 + 5 / 2 = 3.5 in the scene. The group ends at 3 s, so nothing of it is shown. The
  // other box fills 1 to 3 s exactly and is not reported.
  const late = box({ start: 4, end: 5 })
  const { findings } = look(node("group", { start: 1, end: 3, playbackRate: 2 }, box({}), late))
  expect(issuesFrom(findings)).toEqual([
    {
      code: "never-visible",
      severity: "warning",
      message: "<rect> is scheduled entirely outside the window its parents play",
      node: "index.tsx:box",
      ranges: [{ start: 3, end: 3.5 }],
    },
  ])
})

test("time without a picture shows, down to a frame", () => {
  // The box with opacity 0 makes the scene last 9 s without covering any of it, and the sound
  // covers nothing either.
  const { gaps, hasSound, nodes, byKind, depth } = look(
    box({ end: 2 }),
    node("group", {}, box({ start: 2.5, end: 5 }), box({ opacity: 0, end: 9 })),
    box({ start: "151f", end: 6 }),
    node("audio", { src: "a.mp3", end: 7 }),
  )
  // Frame 151 is at 5.033 s, so the second gap is a single frame long and still counts.
  expect(gaps).toEqual([
    { start: 2, end: 2.5 },
    { start: 5, end: expect.closeTo(151 / 30) },
    { start: 6, end: 9 },
  ])
  // The transparent box is counted as well, since counting comes before the survey turns back at
  // it. The scene itself is not.
  expect({ hasSound, nodes, byKind, depth }).toEqual({
    hasSound: true,
    nodes: 6,
    byKind: { shape: 4, group: 1, audio: 1 },
    depth: 2,
  })
})
