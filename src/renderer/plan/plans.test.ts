/*
 * Checks what the plans make of a scene: its sound, its handoff, its offline files and the end of
 * its narration. Each test builds a small tree with `node`, has it mounted and its spans resolved,
 * and gives both to a plan with a window in scene seconds. The shared `media` answers from a
 * file's name or from props on the element, so nothing is read from disk. Most expected numbers
 * are times counted from the window's start.
 */
import { expect, test } from "vitest"
import { fadedTo } from "../../main/export/mix/fades"
import { gainDb } from "../../runtime/animation/gain"
import type { Transcript } from "../../runtime/captions/transcript"
import type { Props, SceneNode } from "../../runtime/scene/node"
import { mount, node } from "../../runtime/scene/test-tree"
import { resolveWorld } from "../../runtime/timing/resolve"
import { clocks } from "../../runtime/timing/spans"
import type { Lack } from "../../shared/export/offline"
import type { AudioClip } from "../../shared/export/plan"
import type { ResolvedInfo } from "../../shared/media/resolved-media"
import { audioPlan } from "./audio-plan"
import { handoffClips } from "./handoff-plan"
import { narrationEnd, narrationEndSentence } from "./narration-end"
import { offlineMedia } from "./offline-media"
import type { Window } from "./scene-clips"

/** Files of 60 s with sound; the "gone" ones can't be found. */
const media = {
  // Gives `resolveWorld` the length of a file, which ends clips that have no `end`.
  info: (src: string) => (src.startsWith("gone") ? { error: "It is gone." } : { duration: 60 }),
  errors: new Map([["gone/b.mp4", "It is gone."]]),
  // A test writes the lacks on the element itself, as the prop `lacks`.
  lacksOf: ({ props }: SceneNode) => (props.lacks as Lack[] | undefined) ?? [],
  resolve(src: string) {
    const types: Record<string, ResolvedInfo> = {
      "silent.mp4": { type: "video", hasAudio: false },
      "frames/": { type: "sequence" },
      "https://a.b/c.mp4": { type: "remote" },
    }
    // A name that isn't listed is a video whose `hasAudio` is unknown, which counts as having
    // sound.
    return src.startsWith("gone")
      ? undefined
      : { abs: `/${src}`, info: types[src] ?? { type: "video", audioChannels: 2 } }
  },
  transcript: ({ props }: SceneNode) => (props.words as Transcript | undefined) ?? null,
}

/**
 * Mounting comes first, since spans are resolved from the mounted stage and not from the scene
 * alone.
 */
function sceneOf(props: Props, ...children: SceneNode[]) {
  const scene = node("scene", props, ...children)
  const { stage } = mount(node("stage", {}, scene))
  return { scene, spans: resolveWorld(stage, media) }
}

const soundOf = (props: Props, children: SceneNode[], window: Window = [0, 60]) => {
  const { scene, spans } = sceneOf(props, ...children)
  return audioPlan(media, scene, spans, window)
}

/**
 * `props` come last and so can replace the `src`. The made-up address carries the id, or else the
 * tag, so that results can be told apart.
 */
const clip = (tag: string, props: Props = {}, ...children: SceneNode[]) =>
  node(tag, { src: "a.mp4", __source: `index.tsx:${props.id ?? tag}`, ...props }, ...children)

// The window starts at 1. The clip that began earlier has played one second at double speed by
// then, so its file stands at 1 + 1 × 2 = 3. In the fast group, 2 to 6 becomes 2 + 2 / 2 = 3 to 2
// + 6 / 2 = 5 in the scene: `at` 2, duration 2.
test.each<[what: string, element: SceneNode, plan: Record<string, number>]>([
  ["a clip", clip("audio", { start: 2, sourceIn: 1, end: 6 }), { at: 1, sourceStart: 1, duration: 4 }],
  [
    "one that began earlier",
    clip("audio", { end: 6, sourceIn: 1, playbackRate: 2 }),
    { at: 0, sourceStart: 3, duration: 5, rate: 2 },
  ],
  ["one that goes on", clip("video", { start: 3, end: 20 }), { at: 2, duration: 7 }],
  [
    "one in a fast group",
    node("group", { start: 2, playbackRate: 2 }, clip("audio", { start: 2, end: 6 })),
    { at: 2, sourceStart: 0, duration: 2, rate: 2 },
  ],
  ["one that its group ends", node("group", { start: 2, end: 4 }, clip("audio", { end: 9 })), { at: 1, duration: 2 }],
])("the sound of %s in the seconds from 1 to 10", (_what, element, plan) => {
  // Matching an array also fixes its length: one clip and no more.
  expect(soundOf({}, [element], [1, 10])).toMatchObject([plan])
})

test("a fade sounds in an export as it does in the preview, also where the export begins or ends inside it", () => {
  const fade = (phase: string) => node("animation", { type: "gain", phase, duration: 1, delay: 0.5 })
  const sound = clip("audio", { start: 2, end: 8, playbackRate: 0.5 }, fade("in"), fade("out"))
  const { scene, spans } = sceneOf({}, node("group", { start: 1, playbackRate: 2 }, sound))
  // It plays from second 2 to 5 of the scene.
  for (const window of [
    [0, 9],
    [2.75, 4.1],
    [3.7, 9],
  ] as const) {
    // biome-ignore format: a list
    const [{ at, fades = [] }] = audioPlan(media, scene, spans, window) as [AudioClip]
    // Compares every 0.05 s in which the window and the sound overlap.
    for (let time = Math.max(window[0], 2); time < Math.min(window[1], 5); time += 0.05) {
      // What the preview plays. The group starts at 1 and runs twice as fast, so scene second 3 is
      // its second 4. Decibels become a factor, as the levels of the export are: -20 dB is 0.1.
      const heard = 10 ** (gainDb(sound, { ...clocks(spans.get(sound)!, (time - 1) * 2), rate: 0.5 }) / 20)
      // The export's fades count from the start of the clip in it, hence less the window's start
      // and `at`.
      expect(fadedTo(fades, time - window[0] - at), `${time} s`).toBeCloseTo(heard, 2)
    }
  }
})

test("a cut clip is one address and several stretches, and what makes no sound is left out", () => {
  const keep = [
    [10, 12],
    [20, 21.5],
  ]
  // One for each reason to be silent: muted, a file without sound, a file that isn't found, and a
  // place inside a box.
  const silent = [
    clip("audio", { muted: true }),
    clip("video", { src: "silent.mp4" }),
    clip("audio", { src: "gone.wav" }),
    // As in the preview, where a film inside a box is only a picture.
    node("rect", {}, clip("video")),
  ]
  const hidden = node("group", { hidden: true }, clip("audio"))
  const plan = soundOf({}, [clip("video", { id: "talk", keep }), ...silent, hidden, clip("image"), node("text")])
  // The second stretch starts at 2, where the first ends, and both carry the address of the one
  // element they were cut from.
  expect(plan.map(({ source, at, sourceStart, duration }) => [source, at, sourceStart, duration])).toEqual([
    ["index.tsx:talk", 0, 10, 2],
    ["index.tsx:talk", 2, 20, 1.5],
  ])
})

test("keyframed volume comes every 10 ms, in file time and with the scene's", () => {
  const track = (property: string, ...keys: [time: number, value: number][]) =>
    node("keyframeTrack", { property }, ...keys.map(([time, value]) => node("keyframe", { time, value })))
  // Two seconds of the file play, from 4 to 6, so the two keys lie at the clip's very ends.
  const element = clip("audio", { sourceIn: 4, end: 2, volume: -3, pan: 400 }, track("volume", [4, 0], [6, -20]))
  const [sound] = soundOf({ volume: -6 }, [element])
  // -3 and the scene's -6 add up to -9, and a pan of 400 is held at 100.
  expect(sound).toMatchObject({ volumeDb: -9, sceneDb: -6, pan: 100, panTrack: undefined })
  // Two seconds in steps of 10 ms are 200 steps, and so 201 points.
  expect(sound?.volumeTrack).toHaveLength(201)
  // The keys take the place of the element's own -3, while the scene's -6 is still added: halfway
  // between 0 and -20 is -10, which gives -16.
  expect([0, 100, 200].map((i) => sound?.volumeTrack?.[i])).toEqual([
    [0, -6],
    [1, -16],
    [2, -26],
  ])
})

test("files that can't be read are named once, with all clips that miss them", () => {
  const missing = (tag: string, props: Props = {}) => clip(tag, { src: "gone/b.mp4", end: 5, ...props })
  const { scene, spans } = sceneOf(
    {},
    missing("video", { id: "a" }),
    missing("audio", { muted: true }),
    missing("image", { start: 3 }),
    clip("video"),
    node("rect", { id: "card", end: 5 }, missing("imagePaint")),
    node("group", {}, node("rect", { id: "frame", end: 5 }, missing("video"), missing("video", { hidden: true }))),
  )
  // The muted audio still needs its file and, having no id, goes by its tag. The image starts only
  // where the window ends. What lies in a box counts for the box, so `card` and `frame` are named,
  // and the hidden video isn't counted.
  expect(offlineMedia(media, scene, spans, [0, 3])).toEqual([
    { src: "gone/b.mp4", name: "b.mp4", clips: ["a", "audio", "card", "frame"], reason: "It is gone." },
  ])
})

test("words and fonts that can't be had are missing, too", () => {
  const captions: Lack = { kind: "captions", name: "captions", reason: "There is no network." }
  const font: Lack = { kind: "font", name: "Title", reason: "The font Title isn't installed." }
  const { scene, spans } = sceneOf(
    {},
    clip("audio", { end: 5 }),
    node("captions", { id: "words", lacks: [captions, font] }),
    node("rect", { id: "card", end: 5 }, node("text", { lacks: [font] }), node("text", { lacks: [font] })),
    node("text", { start: 4, lacks: [font] }),
  )
  // Lacks that are alike in all their values share an entry. `card` stands in it once though two
  // of its texts lack the font, and the text from second 4 is outside the window.
  expect(offlineMedia(media, scene, spans, [0, 3])).toEqual([
    { src: "", clips: ["words"], ...captions },
    { src: "", clips: ["words", "card"], ...font },
  ])
  // The same scene as a handoff keeps the captions and drops the font.
  const { offline } = handoffClips(media, scene, spans, [0, 3], { width: 1, height: 1 })
  expect(offline.map(({ kind }) => kind)).toEqual(["captions"])
})

test.each<[what: string, scene: Props, narration: Props, picture: Props, sentence?: string]>([
  ["a film that lasts as long", {}, {}, { end: 10 }],
  ["a film without pictures", {}, {}, { hidden: true }],
  ["a clip that ends before", {}, { end: 7.5 }, { end: 10 }, "The last 2.5 s of the narration aren't heard."],
  ["a work area that does", { workarea: [0, 8] }, {}, { end: 10 }, "The last 2.0 s of the narration aren't heard."],
  ["pictures that do", {}, {}, { end: 9 }, "The last 1.0 s of the narration have no picture."],
])("%s is known from the end of its narration", (_what, props, narration, picture, sentence) => {
  // Every `src` resolves to ten seconds of sound, so what isn't heard is 10 less the file time
  // reached: 10 - 7.5 = 2.5.
  const files = { resolve: () => ({ abs: "/n.wav", info: { type: "audio", duration: 10 } as const }) }
  const spoken = { src: "voiceover/narration.wav", start: 0, end: 10, ...narration }
  // The captions last to 10 in each case, and yet pictures that end at 9 leave one second unseen,
  // since captions are no picture.
  const { scene, spans } = sceneOf(props, node("audio", spoken), node("rect", picture), node("captions", { end: 10 }))
  const end = narrationEnd(files, [scene], spans)
  // Where nothing is amiss `end` is undefined, and so is the sentence that the row leaves out.
  expect(end && narrationEndSentence(end)).toBe(sentence)
})

test("a handoff holds files and words, and counts what stays behind", () => {
  // Times in the file of `talk`. "Good" falls in the first stretch at scene second 0.2, before the
  // window; "all" at 30 is in neither stretch.
  const words = {
    segments: [
      {
        text: "Good night all",
        words: [
          { text: "Good", start: 10.2, end: 10.6 },
          { text: "night", start: 20.5, end: 20.8 },
          { text: "all", start: 30, end: 31 },
        ],
      },
    ],
  }
  const keep = [
    [10, 11],
    [20, 21],
  ]
  // Has one element for each way that `handoffClips` can go: found files, numbered pictures, a web
  // address, captions, a lost file, and layers with no file.
  const { scene, spans } = sceneOf(
    {},
    clip("video", { id: "talk", keep, width: 1920, height: 1080 }),
    clip("image", { start: 1, end: 5, x: 40, sourceIn: 3 }),
    clip("image", { src: "frames/", end: 4 }),
    clip("video", { src: "https://a.b/c.mp4", end: 4 }),
    clip("captions", { follow: "talk", src: "talk.json", words }),
    clip("video", { id: "lost", src: "gone/b.mp4", end: 4 }),
    node("text", { end: 4 }),
    node("rect", { end: 4 }, node("rect", { end: 4 })),
    node("rect", { end: 4 }),
  )
  const plan = handoffClips(media, scene, spans, [0.5, 4], { width: 1920, height: 1080 })
  // The window cuts the first stretch to its last half second, from 10.5. The image runs from 1 to
  // the window's end at 4, and its `sourceIn` of 3 doesn't count, as it is a still.
  expect(plan.clips).toMatchObject([
    {
      kind: "video",
      path: "/a.mp4",
      at: 0,
      duration: 0.5,
      sourceIn: 10.5,
      hasVideo: true,
      hasAudio: true,
      styled: false,
    },
    { kind: "video", at: 0.5, duration: 1, sourceIn: 20 },
    { kind: "image", at: 0.5, duration: 3, sourceIn: 0, rate: 1, hasAudio: false, styled: true },
  ])
  // 20.5 lies half a second into the second stretch, which starts at 1: 1.5 less the window's 0.5
  // is 1. The end would be 1.3 by the word alone; padding moves it to 1.45.
  expect(plan.words).toEqual([{ text: "night", start: 1, end: expect.closeTo(1.45) }])
  // The rect inside another is part of it, so there are two shapes and not three. The lost video
  // is offline and isn't counted as left behind.
  expect(plan).toMatchObject({
    captions: 1,
    offline: [{ name: "b.mp4", clips: ["lost"] }],
    left: { text: 1, shapes: 2, "series of numbered pictures": 1, "clips from the web": 1 },
  })
})
