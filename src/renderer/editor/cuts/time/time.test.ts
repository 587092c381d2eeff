/*
 * Runs the edits that take out, open or move time against small films written as markup, and
 * compares the lines or frames that result. A case opens a `TestFilm`, plans on its `ctx()`,
 * writes the plan, and reads the film back, so planning and writing are tested together. The
 * tables cover plain results and refusals; the tests after them follow groups, second cameras,
 * speeds and sync locks, often over several edits in a row. A plan is made from the current
 * context, so each later edit asks for a new one.
 */
import { expect, test } from "vitest"
import type { Ctx } from "../clips/timed"
import type { Plan } from "../plan/plan"
import { TestFilm } from "../test-film"
import { planTrim } from "../trim/trim"
import { clipsToCut, planAddEdit } from "./add-edit"
import { gapAt, planCloseGap, planCloseGaps } from "./gaps"
import { planExtract, planInsertTime, planLift } from "./lift"
import { planMove } from "./move"
import { planRippleDelete } from "./ripple-delete"

/**
 * Two clips that touch, from 0 to 2 and 2 to 4, then a gap of one second before the third at 5 to
 * 6.
 */
const PICTURES = `
  <video id="a" src="a.mp4" end={2} />
  <video id="b" src="b.mp4" start={2} end={4} />
  <video id="c" src="c.mp4" start={5} end={6} />`
const BED = `<audio id="bed" src="bed.wav" end={7} />`
const WORDS = `<captions id="words" src="words.srt" end={7} />`
/**
 * Three ranges of 1, 1 and 2 seconds play back to back, so the clip covers 1 to 5 in the film.
 * Film time 3.2 falls in the last range, which began at 3, and so shows source time 5.2.
 */
const CUT = `<video id="talk" src="talk.mp4" start={1} keep={[[0, 1], [2, 3], [5, 7]]} />`
const TITLE = `<text id="title" start={2.4} end={3.6}>Title</text>`

const V1 = new Set(["V1"])
const range = (start: number, end: number) => ({ start, end })
/**
 * Matches the end of the address with its colon, so the id "a" does not also pick one that merely
 * ends in that letter.
 */
const remove = (...ids: string[]) => {
  return (ctx: Ctx) => planRippleDelete(ctx, ctx.clips.filter(({ source }) => ids.some((id) => source?.endsWith(`:${id}`)))) // biome-ignore format: short
}

// Each row holds a name, the elements, the plan, the lines expected after it and, in some, a part
// of the note. For the captions that lose two stretches, 0 to 2 and 5 to 6 close: the piece from 3
// to 5 moves to 1 to 3, the one from 6 to 9 moves to 3 to 6 and reads its source from 6, and the
// captions that lay wholly in the first stretch go.
test.each<[string, string, (ctx: Ctx) => Plan, string, string?]>([
  [
    "deleting a clip closes its time",
    PICTURES,
    remove("a"),
    `<video id="b" src="b.mp4" start={0} end={2} />
     <video id="c" src="c.mp4" start={3} end={4} />`,
  ],
  [
    "deleting several closes the time of each",
    `${PICTURES}<text id="end" start={6.4} end={7}>End</text>`,
    remove("a", "c"),
    `<video id="b" src="b.mp4" start={0} end={2} />
     <text id="end" start={3.4} end={4}>End</text>`,
  ],
  [
    "a sound across the closed time stays, and captions lose it",
    PICTURES + BED + WORDS,
    remove("b"),
    `<video id="a" src="a.mp4" end={2} />
     <video id="c" src="c.mp4" start={3} end={4} />
     <audio id="bed" src="bed.wav" end={7} />
     <captions id="words" src="words.srt" end={2} />
     <captions id="new1" src="words.srt" end={5} start={2} sourceIn={4} />`,
    "A2 stayed put: a clip on it spans the edit.",
  ],
  [
    "captions lose the time of several clips",
    `${PICTURES}<captions id="first" src="words.srt" end={1} />
     <captions id="words" src="words.srt" start={3} end={9} sourceIn={3} />`,
    remove("a", "c"),
    `<video id="b" src="b.mp4" start={0} end={2} />
     <captions id="words" src="words.srt" start={1} end={3} sourceIn={3} />
     <captions id="new1" src="words.srt" start={3} end={6} sourceIn={6} />`,
  ],
  [
    "a gap closes",
    PICTURES,
    (ctx) => planCloseGap(ctx, "V1", gapAt(ctx, "V1", 4.5)!, false),
    `<video id="a" src="a.mp4" end={2} />
     <video id="b" src="b.mp4" start={2} end={4} />
     <video id="c" src="c.mp4" start={4} end={5} />`,
  ],
  [
    "the gaps of all lanes close, and a cut clip moves as one",
    `<rect id="r" start={0.4} end={0.6} />${CUT}`,
    planCloseGaps,
    `<rect id="r" start={0} end={0.2} />
     <video id="talk" src="talk.mp4" start={0.2} keep={[[0, 1], [2, 3], [5, 7]]} />`,
  ],
  [
    "a lift leaves its time",
    PICTURES,
    (ctx) => planLift(ctx, range(1, 5.4), V1),
    `<video id="a" src="a.mp4" end={1} />
     <video id="c" src="c.mp4" start={5.4} end={6} sourceIn={0.4} />`,
  ],
  [
    "an extract cuts what is in sync, and captions go on with the clip that they follow",
    `${PICTURES}<captions id="said" src="b.srt" follow="b" />${TITLE}`,
    (ctx) => planExtract(ctx, range(2.8, 3), V1),
    `<video id="a" src="a.mp4" end={2} />
     <video id="b" src="b.mp4" start={2} end={2.8} />
     <video id="new1" src="b.mp4" start={2.8} end={3.8} sourceIn={1} />
     <video id="c" src="c.mp4" start={4.8} end={5.8} />
     <captions id="said" src="b.srt" follow="b" />
     <captions id="new2" src="b.srt" follow="new1" />
     <text id="title" start={2.4} end={2.8}>Title</text>
     <text id="new3" start={2.8} end={3.4}>Title</text>`,
  ],
  [
    "captions follow a clip whose id holds a colon",
    `<video id="take:2" src="b.mp4" end={2} /><captions id="said" src="b.srt" follow="take:2" />`,
    (ctx) => planExtract(ctx, range(0.8, 1), V1),
    `<video id="take:2" src="b.mp4" end={0.8} />
     <video id="new1" src="b.mp4" end={1.8} start={0.8} sourceIn={1} />
     <captions id="said" src="b.srt" follow="take:2" />
     <captions id="new2" src="b.srt" follow="new1" />`,
  ],
  [
    "an extract from a cut clip takes the range from its list",
    CUT + TITLE,
    (ctx) => planExtract(ctx, range(0.8, 1.4), V1),
    `<video id="talk" src="talk.mp4" start={0.8} keep={[[0.4, 1], [2, 3], [5, 7]]} />
     <text id="title" start={1.8} end={3}>Title</text>`,
  ],
  [
    "a cut clip becomes two around a lift",
    CUT + TITLE,
    (ctx) => planLift(ctx, range(1.4, 3.2), V1),
    `<video id="talk" src="talk.mp4" start={1} keep={[[0, 0.4]]} />
     <video id="new1" src="talk.mp4" start={3.2} keep={[[5.2, 7]]} />
     <text id="title" start={2.4} end={3.6}>Title</text>`,
  ],
  [
    "a cut clip becomes two where time opens between its parts",
    CUT + TITLE,
    (ctx) => planInsertTime(ctx, 2, 1, V1),
    `<video id="talk" src="talk.mp4" start={1} keep={[[0, 1]]} />
     <video id="new1" src="talk.mp4" start={3} keep={[[2, 3], [5, 7]]} />
     <text id="title" start={3.4} end={4.6}>Title</text>`,
  ],
])("%s", async (_name, elements, plan, after, note = "") => {
  // Elements that were joined without a break get a line each, as the expected text has them. At
  // 25 frames a second the cut times are whole frames, such as 2.8 at frame 70, so no rounding
  // enters the results.
  const film = await TestFilm.open(elements.replaceAll("><", ">\n<"), 25)
  const planned = plan(film.ctx())
  await film.write(planned)
  expect(await film.lines()).toEqual(after.split("\n").map((line) => line.trim()))
  // A row without a note passes with any note, because every string contains the empty one.
  expect(planned.note ?? "").toContain(note)
})

/**
 * Times inside count from the group's start at 2, and deeper ones from their own parent. The title
 * thus plays from 3 to 7 in the film and its keyframe lies at 5, while the second video of the
 * sequence plays from 4 to 7.
 */
const NAMES = `
  <rect id="under" end={9} />
  <group id="names" start={2} end={8}>
  <rect id="bar" />
  <text id="early" end={1}>Early</text>
  <text id="title" start={1} end={5}>
  <animation id="in" type="fade" />
  <keyframeTrack id="track" property="x">
  <keyframe id="key" time={2} value={1} />
  </keyframeTrack>
  </text>
  <sequence id="films" start={1}>
  <video id="film" src="a.mp4" end={1} />
  <video id="more" src="a.mp4" start={1} end={4} />
  </sequence>
  <text id="late" start={4}>Late</text>
  </group>`

test("what is in a group goes on as it did behind a cut", async () => {
  const film = await TestFilm.open(NAMES, 25)
  const before = await film.lines()
  // The copy begins with what played at 5.4, which is 3.4 into the group. It is 2.6 seconds long
  // and closes up to 4, hence frames 100 to 165.
  await film.write(planExtract(film.ctx(), range(4, 5.4), V1))
  const lines = await film.lines()
  expect(film.frames()).toMatchObject({ names: [50, 100], new2: [100, 165] })
  // The first two lines are the halves of the clip below, which is cut along with the group. In
  // the group's own first half only its end changes, and what is inside keeps its text.
  expect(lines.slice(2, -12)).toEqual([before[1]!.replace("8", "4"), ...before.slice(2)])
  // Inner times drop by the 3.4 seconds: the title ends at 5 - 3.4 = 1.6 and the late text starts
  // at 0.6. The title itself is 2.4 seconds in, so its keyframe goes from 2 to -0.4 and the motion
  // carries on. What had ended is gone, and so is the title's entrance, which would otherwise play
  // a second time.
  expect(lines.slice(-12)).toEqual([
    '<group id="new2" start={4} end={6.6}>',
    '<rect id="new3" />',
    '<text id="new4" end={1.6}>',
    '<keyframeTrack id="new5" property="x">',
    '<keyframe id="new6" time={-0.4} value={1} />',
    "</keyframeTrack>",
    "</text>",
    '<sequence id="new7">',
    '<video id="new8" src="a.mp4" end={1.6} sourceIn={1.4} />',
    "</sequence>",
    '<text id="new9" start={0.6}>Late</text>',
    "</group>",
  ])
})

test("a group that starts later or earlier keeps its other clips where they were", async () => {
  const film = await TestFilm.open(NAMES, 25)
  const lastly = async () => (await film.lines()).filter((line) => /"(names|title|late|bar)"/.test(line))
  const before = await lastly()
  // Starting the group a second earlier adds a second to the times inside, so the title goes from
  // 1 to 2 and stays put in the film. The bar has no start of its own and begins with the group.
  await film.write(planTrim(film.ctx(), film.clip("names"), "in", -1))
  expect(await lastly()).toEqual([
    '<group id="names" start={1} end={8}>',
    '<rect id="bar" />',
    '<text id="title" start={2} end={6}>',
    '<text id="late" start={5}>Late</text>',
  ])
  // The opposite trim has to give back the very same text, so no rounding or leftover attribute
  // may build up.
  await film.write(planTrim(film.ctx(), film.clip("names"), "in", 1))
  expect(await lastly()).toEqual(before)
})

/**
 * One element in the source stands for two clips, at 1 to 2 and 2 to 3, so an edit of one would
 * change both.
 */
const LOOP = `{[1, 2].map((n) => <rect id="each" start={n} end={n + 1} />)}`

// In the case of the sound, closing 6 to 7 would pull the last video from 9 to 8, onto the
// rectangle that stays until 9. That is why the whole edit is refused.
test.each<[string, string, (ctx: Ctx) => Plan, RegExp]>([
  ["locked clips", PICTURES, remove("b"), /locked track/],
  ["a range without clips", PICTURES, (ctx) => planLift(ctx, range(7, 8), V1), /no clip on an unlocked track/],
  [
    "a cut clip in a group",
    `<group id="g">${CUT}</group>`,
    (ctx) => planLift(ctx, range(2, 3), V1),
    /Ungroup it first/,
  ],
  [
    "a sound whose followers would slide over a picture that stays",
    `${PICTURES}<rect id="still" start={6} end={9} /><audio id="s" src="s.wav" start={6} end={7} />
     <video id="d" src="d.mp4" start={9} end={10} />`,
    remove("s"),
    /V1 has a clip that stays there/,
  ],
  ["what a loop renders", LOOP, (ctx) => planInsertTime(ctx, 0.5, 1, V1), /comes from a loop|loop's clips/],
  ["a loop on another track", PICTURES + LOOP, (ctx) => planInsertTime(ctx, 0, 1, V1), /It is on V\d: without/],
  ["a scene without gaps", "<rect end={4} />", planCloseGaps, /no gaps to close/],
])("%s can't be taken out", async (name, elements, plan, sentence) => {
  // The first case needs the lock on A1 to be refused. The sound case has to run without it, or
  // the lock would be the reason and not the overlap.
  const film = await TestFilm.open(elements.replaceAll("><", ">\n<"), 25, {
    locked: name.startsWith("a sound") ? [] : ["A1"],
  })
  // A refusal carries no edits, so writing it could not change the film.
  expect(plan(film.ctx())).toMatchObject({ edits: [], error: expect.stringMatching(sentence) })
})

test("a razor cuts what is seen at the playhead, each clip but once", async () => {
  const film = await TestFilm.open(`${CUT}\n${TITLE}\n<rect id="off" end={9} hidden />\n${LOOP}`, 60)
  const ctx = film.ctx()
  // A clip that is chosen is cut alone, though others play at 2.5 too. With nothing chosen, as
  // below, the playhead decides.
  expect(clipsToCut(ctx, 2.5, [film.clip("title")])).toEqual([film.clip("title")])
  // One frame into the title.
  const plan = planAddEdit(ctx, 2.4 + 1 / 60, clipsToCut(ctx, 2.4 + 1 / 60, []))
  // The loop's clip from 2 to 3 is also under the playhead. It is left out with a hint, and the
  // others are still cut.
  expect(plan.hint).toMatch(/loop's clips/)
  await film.write(plan)
  const lines = await film.lines()
  // A cut clip stays one element here, and the range is split within its list. The second range
  // begins at 2 both in the film and in the source, so the cut reads 2.417 in both.
  expect(lines.join("")).toContain("keep={[[0, 1],[2, 2.417],[2.417, 3],[5, 7],]}")
  // The last two lines are the hidden rectangle and the loop, which the razor left alone.
  expect(lines.slice(-4, -2)).toEqual([
    '<text id="title" start={2.4} end={2.417}>Title</text>',
    '<text id="new1" start={2.417} end={3.6}>Title</text>',
  ])
})

test("a second camera goes on with the piece that it plays beside", async () => {
  const film = await TestFilm.open(
    `<video id="a" src="a.mp4" end={4} />
     <video id="b" src="b.mp4" syncTo="a" end={4} />`,
    25,
  )
  // This makes four pieces, with the copies of both cameras starting at 2. The edits after it show
  // whether the copy of the second camera is tied to the copy of the first.
  await film.write(planAddEdit(film.ctx(), 2, film.ctx().clips))
  const before = film.frames()
  await film.write(planInsertTime(film.ctx(), 2, 1, V1))
  const { a, b, new1, new2 } = film.frames()
  expect([a, b]).toEqual([before.a, before.b])
  // Start and end move by the same frames while the source stays, so a piece shifts without
  // slipping: 25 frames for the second that opens, 50 back for the two that close.
  const later = ([start, end, sourceIn]: number[], by: number) => [start! + by, end! + by, sourceIn]
  expect([new1, new2]).toEqual([later(before.new1!, 25), later(before.new2!, 25)])
  await film.write(planRippleDelete(film.ctx(), [film.clip("a")]))
  expect([film.frames().new1, film.frames().new2]).toEqual([later(new1!, -50), later(new2!, -50)])
})

test("a second camera that began first stays there when time opens before the clip that it is lined up with", async () => {
  const film = await TestFilm.open(
    `<rect id="r" end={9} />
     <video id="a" src="a.mp4" start={5} end={9} sourceIn={4} />
     <video id="b" src="b.mp4" syncTo="a" end={8} />`,
    25,
  )
  const [start, end] = film.frames().b!
  // Frame 75 is the cut at 3 seconds. Unless the second camera begins before it, nothing of it
  // could stay behind.
  expect(start).toBeLessThan(75)
  await film.write(planInsertTime(film.ctx(), 3, 2, new Set(["V1", "V2", "V3"])))
  const { b, ...others } = film.frames()
  expect(b!.map(Math.round)).toEqual([Math.round(start!), 75, 0])
  // Exactly one other piece has to end two seconds, or 50 frames, after the old end. Less than a
  // frame of difference is allowed, as a start found by sync need not fall on a whole frame.
  expect(Object.values(others).filter(([, last]) => Math.abs(last! - end! - 50) < 1)).toHaveLength(1)
})

test("a second camera goes where its sound goes, whole", async () => {
  const film = await TestFilm.open(
    `<rect id="r" end={5} />
     <video id="a" src="a.mp4" start={5} end={9} />
     <video id="b" src="b.mp4" syncTo="a" end={8} />`,
    25,
  )
  const lengths = () => Object.values(film.frames()).map(([start, end]) => end! - start!)
  const [, a, b] = lengths()
  await film.write(planRippleDelete(film.ctx(), [film.clip("r")]))
  // Once the rectangle is gone, only the two cameras are left in the list. They slide back
  // together, and neither may be trimmed on the way.
  expect(lengths()).toEqual([a, b])
  // Built by hand as a drag would begin: `from` and `to` equal the present span, and only the
  // second camera is marked as synced.
  const moving = ["a", "b"].map((id) => {
    const node = film.node(`index.tsx:${id}`)!
    const { start, end } = film.span(node)!
    return { node, start, seen: start, end, from: start, to: end, isSynced: id === "b" }
  })
  await film.write({ edits: planMove(moving, 20, film.ctx().fps), delta: 20 })
  expect(lengths()).toEqual([a, b])
})

test("a clip that shares its looks with others can be cut", async () => {
  const film = await TestFilm.open('<video id="a" src="a.mp4" end={4} {...{ width: 640 }} />', 25)
  await film.write(planAddEdit(film.ctx(), 1, film.ctx().clips))
  // The new start and source time come after the spread, where attributes win over those of the
  // same name inside it.
  expect(await film.lines()).toEqual([
    '<video id="a" src="a.mp4" end={1} {...{ width: 640 }} />',
    '<video id="new1" src="a.mp4" end={4} {...{ width: 640 }} start={1} sourceIn={1} />',
  ])
})

test("a cut leaves the end of a clip as it was written", async () => {
  // At this rate 9 seconds is no whole frame (about 269.7), so rounding the end to a frame would
  // show. Frame 90 lies at 3.003.
  const film = await TestFilm.open('<text id="title" end={9}>Title</text>', 29.97)
  await film.write(planAddEdit(film.ctx(), 90 / film.ctx().fps, film.ctx().clips))
  expect((await film.lines())[1]).toBe('<text id="new1" end={9} start={3.003}>Title</text>')
})

test.each([0.5, 0.25, 1.5, 2])(
  "the halves of a clip at %dx speed go on where it was cut, on whichever frame",
  async (rate) => {
    for (const frame of [7, 8, 9, 10]) {
      const film = await TestFilm.open(`<video id="a" src="a.mp4" end={4} playbackRate={${rate}} />`, 30)
      await film.write(planAddEdit(film.ctx(), frame / 30, film.ctx().clips))
      // Start, end and source in are all in frames. At half speed a cut on frame 7 goes on from
      // source frame 3.5, and that fraction must be kept.
      expect(film.frames().new1).toEqual([frame, 120, frame * rate])
    }
  },
)

test("what was lined up with a clip stays where it lies when that goes", async () => {
  const film = await TestFilm.open(
    `<video id="a" src="a.mp4" start={2} end={6} />
     <video id="b" src="b.mp4" syncTo="a" end={8} />
     <video id="c" src="c.mp4" syncTo="b" end={8} />`,
    25,
  )
  const { b, c } = film.frames()
  await film.write({ edits: [{ kind: "remove", source: "index.tsx:a" }], delta: 0 })
  // With its partner gone, the clip needs a start of its own, which is rounded to a frame. Its end
  // and source stay as they were.
  expect(film.frames()).toEqual({ b: [Math.round(b![0]!), ...b!.slice(1)], c: expect.anything() })
  // The third clip hangs on the second, so it may shift by that rounding, but by less than a
  // frame.
  expect(Math.abs(film.frames().c![0]! - c![0]!)).toBeLessThan(1)
})

test.each([
  [{ unsynced: ["V2"] }, "V2 stayed put: its sync lock is off, or it is locked."],
  [{ locked: ["V2"], unsynced: ["V3"] }, "V2 and V3 stayed put: their sync locks are off, or they are locked."],
  [{ unsynced: ["V3"] }, undefined],
])("a ripple delete names the lanes that it leaves behind: %o", async (options, note) => {
  // Only the row with a locked lane gets a clip on V3. In the last row V3 is out of sync but
  // empty, so there is nothing to name and no note.
  const above = options.unsynced.includes("V3") && "locked" in options ? '\n<rect id="u" start={5} end={6} />' : ""
  const film = await TestFilm.open(`${PICTURES}\n<rect id="t" start={5} end={6} />${above}`, 25, options)
  expect(planRippleDelete(film.ctx(), [film.clip("a")]).note).toBe(note)
})
