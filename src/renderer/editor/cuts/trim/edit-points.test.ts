/*
 * Runs multi-point trims, trims to the playhead and edge lookups against a small film at 25 frames
 * a second. A table case pairs the film's elements with a function that makes a plan from the
 * opened film's context; the shared body writes that plan and compares the clips in frames. The
 * tests after the table write nothing: they ask about a film as it was opened, or about a bare
 * range.
 */
import { expect, test } from "vitest"
import type { Ctx, Edge } from "../clips/timed"
import type { Plan } from "../plan/plan"
import { TestFilm } from "../test-film"
import { cutNearest, edgeNear, nearestPoints, type PointKind, planPoints } from "./edit-points"
import { planExtendEdit, planToPlayhead } from "./to-playhead"

/**
 * In frames, a is [0, 50, 0], b is [50, 125, 25] and t is [125, 150]; read the expected results
 * against these. b starts one second into its file, so its head has just enough media for the roll
 * by -1, which brings its first frame from 25 to 0.
 */
const FILM = `
  <video id="a" src="silent.mp4" end={2} />
  <video id="b" src="silent.mp4" start={2} end={5} sourceIn={1} />
  <text id="t" start={5} end={6}>T</text>`
/**
 * u ends at 2 as a does, but on another lane, so their out points count as one cut. It lasts 40
 * frames and must keep one: asked for -1.8 seconds, or 45 frames, both clips lose only 39, and a
 * ends at frame 11.
 */
const ABOVE = `
  <text id="u" start={0.4} end={2}>U</text>
  <text id="v" start={3} end={4}>V</text>`
/**
 * The captions run far past the last clip, so a ripple inside the film cuts them in pieces.
 * Without the second from 1 to 2, [0, 300, 0] becomes words [0, 25, 0] and new1 [25, 275, 50].
 */
const WORDS = `
  <captions id="words" src="words.srt" end={12} />`

const point = (id: string, edge: Edge, kind: PointKind) => ({ source: `index.tsx:${id}`, edge, kind })
/**
 * The points are fixed when the table is built, the context only once the film is open.
 */
const move =
  (delta: number, ...points: ReturnType<typeof point>[]) =>
  (ctx: Ctx) =>
    planPoints(ctx, points, { delta })

/** Where each clip is afterwards, in frames: its start, its end, and what it shows first. */
test.each<[string, string, (ctx: Ctx) => Plan, Record<string, number[] | undefined>]>([
  ["a roll point moves the cut", FILM, move(-1, point("a", "out", "roll")), { a: [0, 25, 0], b: [25, 125, 0] }],
  [
    "ripple points on one lane each close their own time",
    FILM,
    move(-1, point("b", "out", "ripple"), point("a", "out", "ripple")),
    { a: [0, 25, 0], b: [25, 75, 25], t: [75, 100] },
  ],
  [
    "points at one time on two lanes are one cut, also of captions",
    FILM + ABOVE + WORDS,
    move(-1, point("a", "out", "ripple"), point("u", "out", "ripple")),
    {
      a: [0, 25, 0],
      b: [25, 100, 25],
      t: [100, 125],
      u: [10, 25],
      v: [50, 75],
      words: [0, 25, 0],
      new1: [25, 275, 50],
    },
  ],
  [
    "a cut of two lanes ripples no further than the shorter clip lets it",
    FILM + ABOVE,
    move(-1.8, point("a", "out", "ripple"), point("u", "out", "ripple")),
    { a: [0, 11, 0], b: [11, 86, 25], t: [86, 111], u: [10, 11], v: [36, 61] },
  ],
  [
    "captions lose the time of every cut",
    FILM + WORDS,
    move(-1, point("a", "out", "ripple"), point("b", "out", "ripple")),
    { a: [0, 25, 0], b: [25, 75, 25], t: [75, 100], words: [0, 25, 0], new1: [25, 75, 50], new2: [75, 250, 125] },
  ],
  [
    "captions that an earlier cut moved lose the time of a later one",
    FILM + WORDS.replace(" end", " start={3} sourceIn={3} end"),
    move(-1, point("a", "out", "ripple"), point("b", "out", "ripple")),
    { a: [0, 25, 0], b: [25, 75, 25], t: [75, 100], words: [50, 75, 75], new1: [75, 250, 125] },
  ],
  [
    "the next edit comes to the playhead, and captions go on behind it",
    FILM + WORDS,
    (ctx) => planExtendEdit(ctx, 1.2, true),
    { a: [0, 30, 0], b: [30, 125, 5] },
  ],
  [
    "what lies before the playhead goes, with its time",
    FILM,
    (ctx) => planToPlayhead(ctx, 1, [], false, true),
    { a: [0, 25, 25], b: [25, 100, 25], t: [100, 125] },
  ],
  [
    "on a cut the clip behind it goes, and not all that the captions last",
    FILM + WORDS,
    (ctx) => planToPlayhead(ctx, 2, [], true, true),
    { b: undefined, t: [50, 75], words: [0, 50, 0], new1: [50, 225, 125] },
  ],
  [
    "or the one before it",
    FILM + WORDS,
    (ctx) => planToPlayhead(ctx, 5, [], false, true),
    { b: undefined, t: [50, 75], words: [0, 50, 0], new1: [50, 225, 125] },
  ],
  [
    "what lies behind the playhead goes from the selected clip alone",
    FILM + ABOVE,
    (ctx) =>
      planToPlayhead(
        ctx,
        1,
        ctx.clips.filter(({ tag }) => tag === "text"),
        true,
        false,
      ),
    { u: [10, 25] },
  ],
])("%s", async (_name, elements, plan, changed) => {
  const film = await TestFilm.open(elements, 25)
  const before = film.frames()
  await film.write(plan(film.ctx()))
  // Clips that a case doesn't name must stay as they were. An `undefined` hides the old entry, and
  // `toEqual` takes it as equal to a missing one: so a case says that a clip is gone.
  expect(film.frames()).toEqual({ ...before, ...changed })
})

test("the cuts nearest to the playhead are found, one a lane", async () => {
  const film = await TestFilm.open(FILM + ABOVE + WORDS, 25)
  const brief = (points: ReturnType<typeof nearestPoints>) =>
    points.map(({ source, edge, kind }) => `${source.slice(10)} ${edge} ${kind}`)
  // The cut at 2 is the end of a and the start of b, equally far away: the out edge wins, and b
  // across the cut makes it a roll. Nothing touches u there, so its end is a trim.
  expect(brief(nearestPoints(film.ctx(), 2.1))).toEqual(["a out roll", "u out trim"])
  expect(brief(nearestPoints(film.ctx(), 2.9))).toEqual(["a out roll", "v in trim"])
  // Of the two lanes' points, a's at 2 is 0.9 away and v's at 3 only 0.1, so one is left.
  expect(brief(cutNearest(film.ctx(), 2.9))).toEqual(["v in trim"])
  const lane = { ...film.ctx(), targeted: (id: string) => id === "V2" }
  expect(brief(nearestPoints(lane, 0))).toEqual(["u in trim"])
  // On V2 the time 2.5 falls between u, which ends at 2, and v, which starts at 3.
  expect(planToPlayhead(lane, 2.5, [], true, true).error).toMatch(/over a clip on an unlocked, targeted track/)
  // In a gap of the picture the captions below it are none of the cut.
  expect(planToPlayhead(film.ctx(), 9, [], true, true).error).toMatch(/over a clip on an unlocked, targeted track/)
  expect(planExtendEdit(lane, 9, true).error).toMatch(/no edit on this side/)
  // Without clips there are no lanes either, and as nothing is locked the refusal must not speak
  // of a lock.
  expect(planExtendEdit({ ...lane, clips: [] }, 1, true).error).toMatch(/no edit on this side/)
})

test("a press near an end of a clip takes hold of it, one in its middle doesn't", () => {
  const clip = { start: 1, end: 2 }
  // The zone is 6 / 100 = 0.06 seconds: up to 1.06 is the head, from 1.94 the tail, and 3 is
  // outside the clip.
  expect([1.01, 1.99, 1.5, 3].map((time) => edgeNear(clip, time, 100, 6))).toEqual(["in", "out", undefined, undefined])
  // Here 6 pixels are 0.6 seconds, which would reach past the middle. The limit of a third of the
  // clip leaves 1.33 to 1.67 for its body.
  expect(edgeNear(clip, 1.5, 10, 6)).toBeUndefined()
  // From afar any press moves the whole clip.
  expect(edgeNear(clip, 1.01, 2, 6)).toBeUndefined()
})
