/*
 * Resolves clips that touch in time, with their times rounded as an editor or a person would write
 * them, and looks at what each frame of the film shows. Random cuts pass through `played`, which
 * lists the clips and pictures on each frame, and `wrongFrames`, which names frames with a gap, an
 * overlap or a picture from outside the recording. What was meant before rounding is kept beside
 * what was written, and pictures are judged by the former. The last tests use a few fixed clips
 * whose frames can be counted by hand.
 */
import { expect, test } from "vitest"
import { seeded } from "../../main/edit/test-random"
import { exactRate, shownFrame } from "../../shared/frame-rate"
import { frameTime, LATE_FRAME_S } from "../../shared/time"
import { cutParts, type Props, type SceneNode } from "../scene/node"
import { mount, node } from "../scene/test-tree"
import { resolveWorld } from "./resolve"
import { clocks, inSpan } from "./spans"

const RATES = [23.976, 25, 29.97, 30, 59.94, 60]
const exact = (rate: number) => exactRate(rate).value
const rounded = (seconds: number, places: number) => Math.round(seconds * 10 ** places) / 10 ** places

/** How times are written: by the editor on frames, or by hand. */
const WRITTEN: [string, (seconds: number, rate: number) => number][] = [
  ["on frames", (seconds, rate) => rounded(Math.round(seconds * rate) / rate, 3)],
  ["with two decimals", (seconds) => rounded(seconds, 2)],
  ["with three decimals", (seconds) => rounded(seconds, 3)],
]

interface Cut {
  clip: SceneNode
  /** What of its file plays, together with the clips that it goes on from, or that go on from it. */
  recording: { from: number; to: number }
  /**
   * The second of its file at which the clip stops, as written. A clip that goes on starts from
   * this same number.
   */
  to: number
  /** It goes on where the clip before it ends. */
  goesOn: boolean
}

/** Clips one behind the other, some of them cut from one recording, some at another speed. */
function randomCuts(fps: number, speeds: readonly number[], [how, write]: (typeof WRITTEN)[number]): Cut[] {
  const written = (seconds: number) => write(seconds, exact(fps))
  /** What was meant, before it was rounded to the millisecond. */
  const meant = (seconds: number) =>
    how === "on frames" ? Math.round(seconds * 2 * exact(fps)) / exact(fps) / 2 : seconds
  const random = seeded(fps)
  const cuts: Cut[] = []
  let start = 0
  for (let i = 0; i < 500; i++) {
    const speed = speeds[i % speeds.length]!
    const last = cuts.at(-1)
    // With several speeds no clip goes on from another, so each recording then is a single clip.
    const goesOn = last !== undefined && speeds.length === 1 && random() < 0.3
    const from = goesOn ? last.to : written(random() * 600)
    const src = goesOn ? last.clip.props.src : `${i}.mp4`
    const end = written(start + 0.1 + random() * 2)
    // A clip from 10 s of its file that runs from 2 to 3.5 s at speed 2 stops at 13 s.
    const to = rounded(from + (end - start) * speed, 3)
    const trim: Props = random() < 0.5 ? { end } : { sourceOut: to }
    const clip = node("video", { src, start, sourceIn: from, playbackRate: speed, ...trim })
    // Clips that go on share one object, so the new end set below also widens the recording of
    // those before them. A picture just past a cut inside the recording therefore isn't wrong.
    const recording = goesOn ? last.recording : { from: meant(from), to: 0 }
    recording.to = meant(to)
    cuts.push({ clip, recording, to, goesOn })
    start = end
  }
  return cuts
}

/** What a file shows whose times are rounded to the millisecond, as those of Matroska are. */
function shownOfRounded(seconds: number, footage: number): number {
  // Rounding moves the start of a picture either way: at 24 a second, picture 1 begins at 0.0417 s
  // and is stamped 0.042. So the neighbours are considered too, the latest first.
  const near = shownFrame(seconds, footage)
  const begins = (picture: number) => rounded(picture / exact(footage), 3)
  return [near + 1, near].find((picture) => begins(picture) <= seconds + LATE_FRAME_S + 1e-9) ?? near - 1
}

/** The clips on each frame of the film, and what each shows in footage of that rate. */
function played(cuts: readonly Cut[], fps: number, footage: number, shownIn = shownFrame) {
  const scene = node("scene", { fps }, ...cuts.map(({ clip }) => clip))
  // The same cuts are played in several films, so each clip has to point at the scene of this one.
  for (const { clip } of cuts) clip.parent = scene
  const { stage } = mount(node("stage", {}, scene))
  const spans = resolveWorld(stage, { info: () => ({ duration: 1e4, fps: footage }) })
  const frames = Math.round(spans.sceneDuration.get(scene)! * exact(fps))
  const shown: { cut: Cut; picture: number }[][] = Array.from({ length: frames }, () => [])
  for (const cut of cuts) {
    const span = spans.get(cut.clip)!
    // Begins a frame early and ends late, so that `inSpan` alone decides which frames at the edges
    // belong to the clip.
    for (let frame = Math.floor(span.start * exact(fps)) - 1; frame < span.end * exact(fps) + 1; frame++) {
      const time = inSpan(span, frameTime(0, frame, exact(fps)))
      if (time !== null) shown[frame]!.push({ cut, picture: shownIn(clocks(span, time).pictured, footage) })
    }
  }
  return shown
}

/** The frames that are empty, show two clips, or show what was cut away. */
function wrongFrames(shown: ReturnType<typeof played>, footage: number): string[] {
  return shown.flatMap((clips, frame) => {
    // An empty frame has no first clip; the default keeps the destructuring from throwing and
    // leaves `cut` undefined.
    const [{ cut, picture } = { cut: undefined, picture: 0 }] = clips
    const [begin, end] = [picture / exact(footage), (picture + 1) / exact(footage)]
    // It's enough that the picture overlaps the recording. At 25 a second picture 10 covers 0.4 to
    // 0.44 s: right for a recording that ends at 0.42, wrong for one that ends at 0.4.
    const isInside = cut && end > cut.recording.from + 1e-6 && begin < cut.recording.to - 1e-6
    return clips.length === 1 && isInside ? [] : [`${frame}: ${clips.length} clips, picture ${picture}`]
  })
}

test.each(RATES)("500 cuts at %s frames a second leave no frame empty and show nothing that was cut away", (fps) => {
  for (const style of WRITTEN) {
    for (const speeds of [[1], [1, 2, 0.5, 1.3]]) {
      const cuts = randomCuts(fps, speeds, style)
      for (const footage of [fps, 24, 50]) {
        const wrong = wrongFrames(played(cuts, fps, footage), footage)
        expect(wrong, `${style[0]}, speeds ${speeds}, footage at ${footage}`).toEqual([])
      }
    }
  }
})

test.each(RATES)("a recording that is cut at %s frames a second plays on over its cuts", (fps) => {
  for (const style of WRITTEN) {
    const shown = played(randomCuts(fps, [1], style), fps, fps).flat()
    const jumps = shown.filter(({ cut, picture }, i) => {
      const before = shown[i - 1]
      // Film and footage have the same rate, so each frame has to step one picture on. Only a clip
      // that starts a new recording may jump.
      return before && (cut === before.cut || cut.goesOn) && picture !== before.picture + 1
    })
    expect(jumps.length, style[0]).toBe(0)
  }
})

test.each(RATES)("cuts made at %s frames a second hold in a film that gets another rate", (fps) => {
  const cuts = randomCuts(fps, [1, 1, 1, 2], WRITTEN[0]!)
  for (const rate of RATES) {
    for (const footage of [fps, 24]) {
      // Files with rounded times can show a neighbouring picture, so the cuts have to hold for
      // both ways of choosing one.
      for (const shownIn of [shownFrame, shownOfRounded]) {
        const wrong = wrongFrames(played(cuts, rate, footage, shownIn), footage)
        expect(wrong, `at ${rate}, footage at ${footage}, ${shownIn.name}`).toEqual([])
      }
    }
  }
})

test.each(RATES)("ranges kept at %s frames a second hold in a film that gets another rate", (fps) => {
  const random = seeded(fps)
  let last = 0
  const ranges = Array.from({ length: 200 }, () => {
    const from = last + Math.ceil(random() * 30)
    last = from + Math.ceil(random() * 30)
    return [from / exact(fps), last / exact(fps)] as const
  })
  // The clip gets the rounded seconds, while `isKept` goes by the unrounded ranges.
  const keep = ranges.map((range) => range.map((second) => rounded(second, 3)))
  for (const rate of RATES) {
    for (const playbackRate of [1, 1.5]) {
      const clip = node("video", { src: "talk.mp4", keep, playbackRate })
      const { stage } = mount(node("stage", {}, node("scene", { fps: rate }, clip)))
      const spans = resolveWorld(stage, { info: () => ({ duration: 1e4, fps }) })
      const shown = cutParts(clip).flatMap((part) => {
        const span = spans.get(part)!
        const frames = Math.round((span.end - span.start) * exact(rate))
        return Array.from({ length: frames }, (_, frame) => {
          const time = inSpan(span, frameTime(span.start, frame, exact(rate)))!
          return shownFrame(clocks(span, time).pictured, fps) / exact(fps)
        })
      })
      // Given the start of a picture, this leaves out the end of a range: of frames 3 to 5,
      // pictures 3 and 4 are kept.
      const isKept = (second: number) => ranges.some(([from, to]) => second > from - 1e-6 && second < to - 1e-6)
      expect(
        shown.filter((second) => !isKept(second)),
        `at ${rate}, speed ${playbackRate}`,
      ).toEqual([])
    }
  }
})

test("of clips that are shorter than a frame of the film no two share one", () => {
  // Counted in sixtieths of a second. A frame at 24 lasts 2.5 of them, so the clip from 4 to 5 is
  // shorter than one.
  const times = [0, 2, 4, 5, 7, 8, 9, 12].map((frame) => rounded(frame / 60, 3))
  const clips = times.slice(1).map((end, i) => node("rect", { start: times[i]!, end }))
  for (const fps of [24, 25, 30]) {
    const { stage } = mount(node("stage", {}, node("scene", { fps }, ...clips)))
    const spans = resolveWorld(stage, { info: () => undefined })
    const ends = clips.map((clip) => spans.get(clip)!.end)
    expect(ends.slice(0, -1)).toEqual(clips.slice(1).map((clip) => spans.get(clip)!.start))
  }
})

test("a container ends with its last clip on the frame on which the next one starts", () => {
  const clips = [node("rect", { end: 1.23 }), node("rect", { start: 1.23, end: 3.85 })]
  // As written, the sequence ends at 1.25 + 3.85 = 5.1 s, just where the group starts.
  const groups = [node("sequence", { start: 1.25 }, ...clips), node("group", { start: 5.1 }, node("rect", { end: 1 }))]
  const { stage } = mount(node("stage", {}, node("scene", {}, ...groups)))
  const spans = resolveWorld(stage, { info: () => undefined })
  const [first, next] = groups.map((group) => spans.get(group)!)
  expect(first!.end).toBeCloseTo(next!.start, 9)
  // A child's span counts from its container's origin, which is added before comparing it with a
  // time outside.
  expect(first!.origin + spans.get(clips[1]!)!.end).toBeCloseTo(next!.start, 9)
})

test("what is written a frame apart stays apart", () => {
  const clips = [
    node("rect", { end: 1 }),
    node("rect", { start: 1.033, end: 1.067 }),
    node("rect", { start: 1.1, end: 2 }),
  ]
  const { stage } = mount(node("stage", {}, node("scene", {}, ...clips)))
  const spans = resolveWorld(stage, { info: () => undefined })
  const frames = clips.map((clip) =>
    [spans.get(clip)!.start, spans.get(clip)!.end].map((time) => Math.round(time * 30)),
  )
  // The gaps of 0.033 s exceed the reach of `joinCuts`, 1/30 - 0.0025 = 0.0308 s, so frames 30 and
  // 32 stay empty.
  expect(frames).toEqual([
    [0, 30],
    [31, 32],
    [33, 60],
  ])
})
