import { expect, test } from "vitest"
import { exactRate } from "../../shared/frame-rate"
import { frameTime, writtenFrame } from "../../shared/time"
import type { Transcript } from "../captions/transcript"
import type { Props, SceneNode } from "../scene/node"
import { mount, node } from "../scene/test-tree"
import { shownTranscript } from "./follow"
import type { MediaInfo, MediaLookup, SyncResult } from "./media-lookup"
import { resolveWorld } from "./resolve"
import { sceneSpan } from "./scene-clock"
import { clocks, inSpan, lottieTime, Spans, sequenceDuration } from "./spans"
import { splitSourceIn } from "./sync"

/**
 * The last word ends at 2.9, which is how long captions last that follow nothing. The gaps between
 * the words let a test cut at 1, 1.2, 1.5 and 2 without splitting one.
 */
const words = [
  { text: "one", start: 0.1, end: 0.9 },
  { text: "um", start: 1.2, end: 1.5 },
  { text: "two", start: 2.1, end: 2.9 },
]
const transcript: Transcript = { segments: [{ text: "one um two", words }] }

function resolve(children: SceneNode[], media: Partial<MediaLookup> & { file?: MediaInfo } = {}) {
  const scene = node("scene", { __source: "a.tsx:main" }, ...children)
  const { stage } = mount(node("stage", {}, scene))
  // The file answers for every src. Its default also applies when a table row passes undefined, so
  // rows without a file get 10 s. The rest of the lookup is spread last, which lets a test replace
  // info itself.
  const { file = { duration: 10 }, ...lookup } = media
  const spans = resolveWorld(stage, { info: () => file, ...lookup })
  return { spans, scene, length: spans.sceneDuration.get(scene) }
}

const window = (spans: Spans, of: SceneNode) => {
  const span = spans.get(of)!
  // Rounding to a millionth hides the floating-point noise of adding frames, so windows can be
  // compared exactly.
  return [span.start, span.end].map((time) => Math.round(time * 1e6) / 1e6)
}
/**
 * The id is given through the source address, and follow and syncTo name clips by it in the tests
 * below.
 */
const clip = (id: string, props: Props, ...children: SceneNode[]) =>
  node("video", { __source: `a.tsx:${id}`, src: `${id}.mp4`, ...props }, ...children)

// With a file of 10 s, a trim from 2 at double speed lasts (10 - 2) / 2 = 4 s, even though
// sourceOut asks for 12. A trim that starts past the file's end leaves an empty span, not a
// negative one. 60 pictures at 30 a second last 2 s, and 0.51 s is 15.3 frames, so it lands on
// frame 15 at 0.5 s.
test.each<[string, string, Props, [number, number], MediaInfo?]>([
  ["a trimmed video lasts as long as its file", "video", { sourceIn: 2 }, [0, 8]],
  ["a fast video ends with its file", "video", { sourceIn: 2, sourceOut: 12, playbackRate: 2 }, [0, 4]],
  ["a video never ends before it starts", "video", { start: 1, sourceIn: 12 }, [1, 1]],
  ["nothing plays backwards", "video", { start: 1, playbackRate: -1 }, [1, 11]],
  ["an image sequence lasts as long as its pictures", "image", {}, [0, 2], { frames: 60 }],
  ["a still takes the default length", "image", { start: 1 }, [1, 17], {}],
  ["a time lies on the frame grid", "rect", { start: 0.51, end: 3 }, [0.5, 3]],
  ["an unreadable time is none", "rect", { start: "soon", end: [] }, [0, 16]],
  ["a trim ends what has no file", "rect", { start: 1, sourceIn: 1, sourceOut: 3 }, [1, 3]],
  ["a Lottie ends with its file", "lottie", { start: 1 }, [1, 3], { duration: 2 }],
  ["a trimmed Lottie", "lottie", { sourceIn: 0.5 }, [0, 1.5], { duration: 2 }],
  ["a fast Lottie", "lottie", { playbackRate: 2 }, [0, 1], { duration: 2 }],
  ["a Lottie holds its last picture", "lottie", { end: 9 }, [0, 9], { duration: 2 }],
  ["a Lottie with an end loops until then", "lottie", { loop: true, end: 5 }, [0, 5], { duration: 2 }],
])("%s", (_name, tag, props, expected, file) => {
  const made = node(tag, { src: "file", ...props })
  expect(window(resolve([made], { file }).spans, made)).toEqual(expected)
})

test.each([24, 25, 29.97, 50, 60])(
  "in footage of %d frames a second a cut shows on the frame where it was made",
  (rate) => {
    const fps = exactRate(rate).value
    const file = { duration: 60, fps }
    // Each whole frame of the first second is tried as a cut, because rounding the written time
    // could go wrong on some frames and not on others. At 29.97 the last one is frame 29.
    for (let cut = 1; cut <= rate; cut++) {
      const at = writtenFrame(cut / fps, fps)
      const [before, after] = [clip("a", { end: at }), clip("b", { start: at, end: 2, sourceIn: at })]
      const { spans } = resolve([before, after], { file })
      // The frame before the cut must show the first clip alone and the frame on it the second
      // alone, so there is neither a gap nor an overlap.
      const shown = [cut - 1, cut].map((frame) => {
        const time = frameTime(0, frame, fps)
        return [before, after].map((each) => inSpan(spans.get(each)!, time) !== null)
      })
      expect(shown).toEqual([
        [true, false],
        [false, true],
      ])
      // The second clip starts at the same time in the scene as in its file, so its source clock
      // has to read the exact time of the frame, not the rounded one that was written.
      expect(clocks(spans.get(after)!, cut / fps).local).toBeCloseTo(cut / fps, 6)
    }
  },
)

test("times move to other frames with the rate of their scene", () => {
  const late = clip("late", { start: 0.04, keep: [[0, 1.04]] })
  const key = node("keyframe", { time: 0.04, value: 1 })
  const rect = node("rect", { start: 0.04, end: 1 }, node("keyframeTrack", { property: "x" }, key))
  const scene = node("scene", {}, late, rect)
  const { stage } = mount(node("stage", {}, scene))
  const starts = (media: MediaLookup, known?: Spans) => {
    const spans = resolveWorld(stage, media, known)
    const part = scene.nodeChildren()[0]!
    return [spans, spans.get(rect)?.start, spans.get(part)?.start, spans.get(part)?.end] as const
  }
  // No rate is known, so the grid is 30: 0.04 s is 1.2 frames and lands on frame 1, and the kept
  // 1.04 s are 31 frames, which end on frame 32.
  const unknown = { info: () => undefined }
  expect(starts(unknown).slice(1)).toEqual([1 / 30, 1 / 30, 32 / 30])
  // The file now says 25, where 0.04 s is exactly frame 1 and 1.04 s are 26 frames, so the part
  // ends on frame 27 at 1.08 s.
  const [spans, ...at25] = starts({ info: () => ({ duration: 9, fps: 25 }) })
  expect(at25).toEqual([0.04, 0.04, 1.08])
  // A rate that the scene states wins over the file's 25. At 10 frames a second 0.04 s rounds to
  // frame 0, and spans built from the earlier ones must not keep the old times.
  scene.props.fps = 10
  expect(starts({ info: () => ({ duration: 9, fps: 25 }) }, new Spans(spans, [scene])).slice(1)).toEqual([0, 0, 1])
})

test("containers have a clock of their own and start with their first child", () => {
  const inner = node("rect", { start: 2, end: 4 })
  const group = node("group", { start: 10 }, inner)
  const fast = node("group", { start: 1, playbackRate: 2 }, node("rect", { start: 1, end: 5 }))
  const empty = node("sequence", { start: 3 })
  const { spans, length } = resolve([group, fast, empty, node("marker", { time: 500 })])
  // The group starts at 10 + 2, when its child does. The fast one halves its child's times: 1 + 1
  // / 2 and 1 + 5 / 2. The empty one takes 16 s from 3, which sets the scene's length to 19, since
  // the marker at 500 adds nothing.
  expect([group, inner, fast, empty].map((each) => window(spans, each))).toEqual([
    [12, 14],
    [2, 4],
    [1.5, 3.5],
    [3, 19],
  ])
  expect(spans.get(empty)).toMatchObject({ defaulted: true })
  expect(length).toBe(19)
  // At 2 s the group has been on for 0.5 s, which is 1 s at double speed. The children's clock
  // runs from the written start of 1 instead, so it reads (2 - 1) * 2 = 2.
  expect(clocks(spans.get(fast)!, 2)).toEqual({ u: 0.5, local: 1, pictured: 1, child: 2, duration: 2 })
})

test("what stands in a box plays on the box's clock and leaves its length alone", () => {
  const word = node("text", {})
  const title = node("text", { start: 1, end: 9 }, word)
  const ring = node("lottie", { src: "ring.json", loop: true })
  const page = node("div", {})
  const box = node("rect", { start: 2, end: 5 }, title, ring)
  const { spans, length } = resolve([box, node("html", { end: 1 }, page)])
  // The title keeps its end at 9 although the box is over after 3 s, and the scene still ends at
  // 5. The endless ring is given the box's 3 s.
  expect([box, title, ring].map((each) => window(spans, each))).toEqual([
    [2, 5],
    [1, 9],
    [0, 3],
  ])
  expect(clocks(spans.get(box)!, 4).child).toBe(2)
  // Children of html and text get no span of their own, so code that asks for one must expect
  // undefined.
  expect([spans.get(page), spans.get(word)]).toEqual([undefined, undefined])
  expect(length).toBe(5)
})

test("what has no end lasts as long as what holds it", () => {
  const lottie = node("lottie", { src: "a.json", loop: true })
  const late = node("lottie", { src: "a.json", loop: true, start: 6 })
  const { spans, length } = resolve([lottie, node("group", {}, late, node("rect", { end: 4 }))])
  // Both loops take their end from the rect at 4. The late one would start after that, so it is
  // empty at 6 instead of ending before it starts or stretching the scene.
  expect([window(spans, lottie), window(spans, late), length]).toEqual([[0, 4], [6, 6], 4])
  expect(resolve([node("marker", { time: 5 })]).length).toBe(0)
})

test("a file whose facts are unknown can still change the span", () => {
  const video = clip("a", {})
  const { spans } = resolve([video], { info: () => undefined })
  // The default length stands in until the file is known, and pending tells that it may still
  // change.
  expect(spans.get(video)).toMatchObject({ end: 16, pending: true })
})

test("clip paths count from their holder's start", () => {
  const path = node("rect", { clipPath: true, end: 2 })
  const whole = node("rect", { mask: true })
  const { spans } = resolve([node("group", { start: 3 }, node("rect", { start: 1, end: 5 }), path, whole)])
  // The group's content runs from 1 to 5, so a mask without an end lasts those 4 s. On the scene's
  // clock the path begins at 3 + 1, when the group does.
  expect([window(spans, path), window(spans, whole)]).toEqual([
    [0, 2],
    [0, 4],
  ])
  expect(sceneSpan(spans, path)).toEqual([4, 6])
})

test("clip paths of a cut clip count on over its joins", () => {
  const path = node("rect", { clipPath: true })
  const talk = node(
    "video",
    {
      src: "a.mp4",
      start: 2,
      keep: [
        [0, 1],
        [3, 5],
      ],
    },
    path,
  )
  // The kept pieces are 1 s and 2 s long, so the path lasts 3 s and counts from 0, not from the
  // clip's start at 2.
  expect(window(resolve([talk]).spans, path)).toEqual([0, 3])
})

test("a cut clip spans what its parts cover, and captions follow them", () => {
  const keep = [
    [0, 1],
    [1.2, 1.5],
    [2, 2.9],
  ]
  const talk = clip("talk", { start: 2, keep })
  const captions = node("captions", { follow: "talk", src: "talk.json" })
  const { spans, length } = resolve([captions, talk])
  // The parts add up to 1 + 0.3 + 0.9 = 2.2 s from 2. The captions stand before the clip they
  // follow, so the order of siblings must not matter.
  expect([window(spans, talk), window(spans, captions), length]).toEqual([[2, 4.2], [2, 4.2], 4.2])
  const shown = shownTranscript(captions, transcript, spans)
  expect(shown?.segments.map((segment) => segment.text)).toEqual(["one um two"])
  // It must be the same object, not an equal one: what is drawn is kept by transcript, and a new
  // one on each frame would lose it.
  expect(shownTranscript(captions, transcript, spans)).toBe(shown)

  // A window that ends before it starts keeps nothing. The captions are then empty and show no
  // transcript, rather than the whole one.
  const none = clip("none", { start: 3, keep: [[2, 1]] })
  const silent = node("captions", { follow: "none", src: "talk.json" })
  const nothing = resolve([none, silent, node("rect", { end: 9 })]).spans
  expect([window(nothing, none), window(nothing, silent)]).toEqual([
    [3, 3],
    [0, 0],
  ])
  expect(shownTranscript(silent, transcript, nothing)).toBeNull()
})

test("captions follow a plain clip that stands behind them, or last as long as their words", () => {
  const captions = node("captions", { follow: "a", src: "a.json" })
  const own = node("captions", { start: 1 })
  const a = clip("a", { start: 1, sourceIn: 2, sourceOut: 2.9 })
  const { spans } = resolve([captions, a, own], { transcript: () => transcript })
  // The clip plays second 2 to 2.9 of its file, where just the last word is spoken. Captions that
  // follow nothing last the full 2.9 s and get the transcript back unmapped.
  expect([window(spans, captions), window(spans, own)]).toEqual([
    [1, 1.9],
    [1, 3.9],
  ])
  expect(shownTranscript(captions, transcript, spans)?.segments[0]?.text).toBe("two")
  expect(shownTranscript(own, transcript, spans)).toBe(transcript)
})

/**
 * Passing undefined gives the good measurement, while null stays null and means that measuring
 * goes on. The tables below rely on that difference.
 */
const measured = (result: SyncResult | null = { offset: 2.37, confidence: 1 }, duration = 100) => ({
  sync: () => result,
  file: { duration },
})

// The start is the reference's start, less its sourceIn, plus the offset and the clip's own
// sourceIn: 2 - 5 + 2.37 = -0.63. It may be negative, and it is not moved to a frame, as 2.37 s is
// 71.1 frames.
test.each<[string, Props, Props, [number, number]]>([
  ["before its reference", {}, { start: 2, sourceIn: 5 }, [-0.63, 99.37]],
  ["off the frame grid", {}, {}, [2.37, 102.37]],
  ["and keeps its trim", { sourceOut: 3 }, {}, [2.37, 5.37]],
  ["by the moment it starts with", { sourceIn: 4, sourceOut: 5 }, {}, [6.37, 7.37]],
])("a synced clip lies where the recordings match, %s", (_name, props, reference, expected) => {
  const b = clip("b", { syncTo: "a", ...props })
  const a = clip("a", reference)
  const { spans, length } = resolve([b, a], measured())
  expect(window(spans, b)).toEqual(expected)
  expect(spans.synced.get(b)).toEqual({ to: a, offset: 2.37, confidence: 1 })
  expect(length).toBeGreaterThanOrEqual(expected[1])
  expect(spans.issues).toEqual([])
})

test("syncs reach across groups and go on from clip to clip", () => {
  const b = clip("b", { syncTo: "a" })
  const groups = [node("group", { start: 10 }, clip("a", { start: 1 })), node("group", { start: 4 }, b)]
  // The reference starts at 10 + 1 in the scene, so the match lies at 13.37. The clip's own group
  // starts at 4, which leaves 9.37 on the group's clock.
  expect(resolve(groups, measured()).spans.get(b)?.start).toBeCloseTo(9.37)

  // The clips are listed against the order in which they depend on each other: x has to be placed
  // before y, and y before z.
  const chain = [clip("z", { syncTo: "y" }), clip("y", { syncTo: "x" }), clip("x", { start: 1 })]
  const { spans } = resolve(chain, measured({ offset: 2, confidence: 1 }))
  expect(chain.map((each) => spans.get(each)?.start)).toEqual([5, 3, 1])
})

test.each<[string, Props, SyncResult | null | undefined, string | undefined]>([
  ["is still measured", { syncTo: "a" }, null, undefined],
  ["could not be measured", { syncTo: "a" }, { error: "Too weak." }, "Too weak."],
  ["names nothing", { syncTo: "nope" }, undefined, `syncTo names "nope", but no element in this scene has that id.`],
  [
    "names no clip",
    { syncTo: "box" },
    undefined,
    `syncTo names "box", a <rect>. Name a <video> or <audio> with sound.`,
  ],
  [
    "names itself",
    { syncTo: "b" },
    undefined,
    `syncTo names "b", which is this element. Name the clip to line up with.`,
  ],
  ["names no id", { syncTo: 7 }, undefined, "syncTo must be the id of a <video> or <audio> in the same scene."],
  [
    "plays at another speed",
    { syncTo: "a", playbackRate: 2 },
    undefined,
    `syncTo needs both clips at one speed, but this one plays at 2x and "a" at 1x.`,
  ],
])("a clip whose sync %s stays where its props put it", (_name, props, result, message) => {
  const b = clip("b", { start: 3, ...props })
  const { spans } = resolve([b, clip("a", {}), node("rect", { __source: "a.tsx:box" })], measured(result))
  expect(spans.get(b)?.start).toBe(3)
  // A sync that is still being measured is no issue, so the null row expects an empty list.
  expect(spans.issues).toEqual(message ? [{ node: b, message }] : [])
  expect(spans.synced.size).toBe(0)
})

test("other misplaced syncs and follows are named", () => {
  const messages = (...children: SceneNode[]) =>
    resolve(children, measured()).spans.issues.map((issue) => issue.message)
  // Each clip of the circle gets its own sentence, which names the other one.
  expect(messages(clip("a", { syncTo: "b" }), clip("b", { syncTo: "a" }))).toEqual([
    `syncTo goes round in a circle through "a". Leave one clip out of it to anchor the others.`,
    `syncTo goes round in a circle through "b". Leave one clip out of it to anchor the others.`,
  ])
  expect(messages(node("image", { syncTo: "a" }), node("captions", { follow: "nope" }))).toEqual([
    "syncTo works on <video> and <audio>, which have sound to compare, not on <image>. Set start instead.",
    expect.stringMatching(/^follow names "nope", but no <video> or <audio> beside these captions/),
  ])
})

test("a frame on a cut shows the clip that starts there", () => {
  const rect = node("rect", { start: 0.2, end: 1 })
  const { spans } = resolve([node("group", { start: 0.1 }, rect)])
  // The group's clock is worked out by subtraction, so frame 9 comes to slightly less than 0.2. It
  // must count as the start all the same, while frame 33, on the end at 1, is already outside.
  const child = (frame: number) => frame / 30 - 0.1
  expect([8, 9, 32, 33].map((frame) => inSpan(spans.get(rect)!, child(frame)) !== null)).toEqual([
    false,
    true,
    true,
    false,
  ])
  // The time comes back as exactly the start, without the rounding error.
  expect(inSpan(spans.get(rect)!, child(9))).toBe(0.2)
})

// Without a loop the last picture holds, at the trim's end or the file's, whichever is earlier.
// With one, whole rounds of the trim drop out: 1.25 is one round of 0.5 s past 0.75. In the last
// row the trim has no length to go round in, and the result must still be a number.
test.each<[number, Props, number]>([
  [1.5, {}, 1.5],
  [5, {}, 2],
  [3, { sourceOut: 1 }, 1],
  [5, { sourceOut: 9 }, 2],
  [2.5, { loop: true }, 0.5],
  [1.25, { loop: true, sourceIn: 0.5, sourceOut: 1 }, 0.75],
  [3, { loop: true, sourceIn: 1 }, 1],
  [1, { loop: true, sourceIn: 2, sourceOut: 1 }, 1],
])("second %d of a 2 s Lottie with %j shows its second %d", (local, props, expected) => {
  expect(lottieTime(local, props, 2, 30)).toBe(expected)
})

test("lengths of sequences and halves of split clips", () => {
  // 45 pictures last 3 s at 15 a second. A rate of 0 can't divide them, so it counts as none and
  // the 30 applies.
  expect([undefined, 15, 0].map((rate) => sequenceDuration(45, rate, 30))).toEqual([1.5, 3, 1.5])
  // A plain clip is split to the millisecond, but a synced one on a whole frame: 1.23456 s is
  // about 37.04 frames, so frame 37.
  expect(splitSourceIn(clip("a", {}), 1.23456)).toBe(1.235)
  expect(splitSourceIn(clip("a", { syncTo: "b" }), 1.23456)).toBe(37 / 30)
})
