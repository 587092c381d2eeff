/*
 * Checks the rules of placing without an editor around them: which lanes a source gets, how a file
 * or an element is cut to a range, and what an overwrite clears. Most cases are tables of plain
 * values fed to one function. The last test opens a small film, since clearing needs a real
 * timeline model.
 */
import { expect, test } from "vitest"
import { TestFilm } from "../../../cuts/test-film"
import { patchPressed } from "../../../lanes/landing/patches"
import type { TracksView } from "../../../lanes/tracks"
import { halfCleared, planClear } from "./clear-range"
import { destinations } from "./destinations"
import { fileClip, wholeFrames } from "./new-clips"
import { CUT_CONTAINER, childInRange, laneFrom } from "./scene-clips"

const BOTH = { video: true, audio: true }
const PICTURE = { video: true, audio: false }
const SOUND = { video: false, audio: true }
const COUNTS = { video: 3, audio: 3 }

// A RegExp stands for a refusal. The last two rows belong together: a lock refuses only when it is
// on a lane that the source would land on.
test.each<[TracksView, typeof BOTH, ReturnType<typeof destinations> | RegExp]>([
  [{}, BOTH, { video: 1, audio: 1 }],
  [{}, PICTURE, { video: 1 }],
  [{ patch: { video: "V5" } }, PICTURE, { video: 3 }],
  [{ lanes: { A1: { target: false } } }, BOTH, { video: 1 }],
  [{ patch: { video: null, audio: "A2" } }, BOTH, { audio: 2 }],
  [{ patch: { audio: null } }, SOUND, /patch an audio track/],
  [{ lanes: { V1: { locked: true } } }, BOTH, /^A locked track keeps its clips/],
  [{ lanes: { V2: { locked: true } } }, PICTURE, { video: 1 }],
])("with %j a source with %j lands", (view, has, lanes) => {
  const found = destinations(view, has, COUNTS)
  if (lanes instanceof RegExp) expect(found).toEqual({ error: expect.stringMatching(lanes) })
  else expect(found).toEqual(lanes)
})

test("a patch moves to the lane that is pressed, and goes when that has it", () => {
  const press = (patch: TracksView["patch"], lane: string) => patchPressed({ patch }, "video", lane)
  expect(press(undefined, "V2")).toEqual({ video: "V2" })
  expect(press({ video: "V2", audio: "A3" }, "V2")).toEqual({ video: null, audio: "A3" })
  expect(press({ video: null }, "V1")).toEqual({ video: "V1" })
  // With no patch given, V1 already has the source, so pressing it takes the patch away.
  expect(press({}, "V1")).toEqual({ video: null })
})

const FILM = { x: 0, y: 0, width: 1920, height: 1080, hasAudio: true }

// Without an audio lane a video is muted, and without a video lane it turns into a sound. A still
// never asks for an audio lane.
test.each([
  ["video", { video: 2, audio: 3 }, 1.5, "video", { sourceIn: 1.5, width: 1920, height: 1080 }, { video: 2, audio: 3 }],
  ["video", { video: 1 }, 0, "video", { width: 1920, height: 1080, muted: true }, { video: 1 }],
  ["video", { audio: 1 }, 1, "audio", { sourceIn: 1 }, { audio: 1 }],
  ["image", { video: 1, audio: 1 }, 1, "image", { width: 1920, height: 1080 }, { video: 1 }],
] as const)("a %s on %j from %d is a %s", (kind, lanes, start, tag, props, asked) => {
  // Two seconds placed at 4 give 4 to 6. A start of 0 leaves sourceIn out.
  const clip = fileClip({ kind, path: "a" }, FILM, lanes, { range: { start, end: start + 2 }, time: 4 })
  expect(clip).toMatchObject({ insert: { tag }, asked })
  expect(clip.insert.props).toEqual({ src: "a", start: 4, end: 6, ...props })
})

test("a range lands in whole frames, and never in none", () => {
  // 5.016 s are 150.48 frames at 30 fps, so 150 stay. 0.01 s is 0.3 of a frame and is raised to
  // one.
  expect(wholeFrames({ start: 0, end: 5.016 }, 30).end).toBe(5)
  expect(wholeFrames({ start: 0, end: 0.01 }, 30).end).toBe(1 / 30)
})

test.each([
  ["video", 1, [2, 4], 10, { start: 10, end: 12, sourceIn: 3 }],
  ["video", 1, [0, 10], 0, { start: 1, end: 5 }],
  ["video", 2, [2, 4], 0, { start: 0, end: 2, sourceIn: 4 }],
  ["video", 1, [6, 8], 0, undefined],
  ["rect", 1, [2, 4], 0, { start: 0, end: 2 }],
  ["group", 1, [2, 4], 0, CUT_CONTAINER],
  ["group", 1, [0, 4], 0, { start: 1, end: 4 }],
] as const)("a %s at speed %d in %j from %d", (tag, rate, [start, end], origin, expected) => {
  // From second 2 on, one second of the head is lost: sourceIn goes from 2 to 3, or to 4 at speed
  // 2. A group refuses that, but may lose its tail.
  const span = { start: 1, end: 5, sourceIn: 2, rate }
  expect(childInRange(tag, span, { start, end }, origin)).toEqual(expected)
})

test("lanes are counted from the patch", () => {
  // Patched to lane 2, the source's lane 3 lands on 2 + 3 - 1 = 4.
  expect([laneFrom(2, 1), laneFrom(2, 3), laneFrom(1, undefined), laneFrom(undefined, 1)]).toEqual([
    2,
    4,
    undefined,
    undefined,
  ])
})

test("what is overwritten goes from its own lanes alone, and its picture parts from its sound first", async () => {
  const film = await TestFilm.open('<video id="a" src="a.mp4" end={4} />\n<rect id="r" end={4} />', 25)
  const ctx = film.ctx()
  const range = { start: 1, end: 2 }
  // Lists the clips that the plan cuts when just these lanes are filled.
  const cleared = (...lanes: string[]) => planClear(ctx, range, new Set(lanes)).cuts.map(({ clip }) => clip.source)
  expect([cleared("V1"), cleared("V2"), cleared("V3")]).toEqual([["index.tsx:a"], ["index.tsx:r"], []])
  const halves = (...lanes: string[]) => halfCleared(ctx, range, new Set(lanes)).map(({ source }) => source)
  // On V1 alone the video would keep its sound, so it is a half. With A1 it goes as a whole, and a
  // rect has no halves.
  expect([halves("V1"), halves("V1", "A1"), halves("V2")]).toEqual([["index.tsx:a"], [], []])
})
