/*
 * Plans single trims, ripples, rolls, slips, slides and stretches on an opened film, writes them
 * and checks the outcome. Some tests compare the source lines, to see that only the attributes
 * concerned change; others compare frames, where the place of a cut matters more than its
 * spelling. A plan is made from the film's current context, so where edits follow each other each
 * one has to be written before the next is planned.
 */
import { expect, test } from "vitest"
import { exactRate } from "../../../../shared/frame-rate"
import type { Plan } from "../plan/plan"
import { TestFilm } from "../test-film"
import { planSlide, planSlip, planStretch } from "./slip-slide"
import { planRipple, planRoll, planTrim } from "./trim"

/** Three clips that touch, a sound under the second, and a title over the third. */
const FILM = `
  <video id="a" src="a.mp4" end={2} />
  <video id="b" src="b.mp4" start={2} end={4} sourceIn={1} />
  <video id="c" src="c.mp4" start={4} sourceIn={3} sourceOut={5} />
  <text id="title" start={4.4} end={5}>Title</text>
  <audio id="hit" src="hit.wav" start={2.4} end={3} />`

/**
 * Takes the film and not a clip, since the clips can only be looked up once the film is open.
 */
type Act = (film: TestFilm) => Plan

/**
 * Serves `planTrim`, `planRipple` and `planStretch` alike, as they share one signature.
 */
const edge = (plan: typeof planTrim, id: string, at: "in" | "out", by: number): Act => {
  return (film) => plan(film.ctx(), film.clip(id), at, by)
}

test.each<[string, Act, Record<string, string>]>([
  [
    "a trim writes where the clip ends",
    edge(planTrim, "a", "out", -0.4),
    { a: '<video id="a" src="a.mp4" end={1.6} />' },
  ],
  [
    "a trimmed head shows what was there",
    edge(planTrim, "b", "in", 0.4),
    { b: '<video id="b" src="b.mp4" start={2.4} end={4} sourceIn={1.4} />' },
  ],
  ["a trim stops at the next clip", edge(planTrim, "a", "out", 1), {}],
  [
    "a clip keeps the form that it is written in",
    edge(planTrim, "c", "out", -0.4),
    { c: '<video id="c" src="c.mp4" start={4} sourceIn={3} sourceOut={4.6} />' },
  ],
  [
    "a ripple takes along what follows, in sync",
    edge(planRipple, "a", "out", -0.4),
    {
      a: '<video id="a" src="a.mp4" end={1.6} />',
      b: '<video id="b" src="b.mp4" start={1.6} end={3.6} sourceIn={1} />',
      c: '<video id="c" src="c.mp4" start={3.6} sourceIn={3} sourceOut={5} />',
      title: '<text id="title" start={4} end={4.6}>Title</text>',
      hit: '<audio id="hit" src="hit.wav" start={2} end={2.6} />',
    },
  ],
  [
    "a head that ripples keeps its place",
    edge(planRipple, "c", "in", 0.4),
    {
      c: '<video id="c" src="c.mp4" start={4} sourceIn={3.4} sourceOut={5} />',
      title: '<text id="title" start={4} end={4.6}>Title</text>',
    },
  ],
  [
    "a roll trims both clips",
    (film) => planRoll(film.ctx(), film.clip("a"), film.clip("b"), -0.4),
    {
      a: '<video id="a" src="a.mp4" end={1.6} />',
      b: '<video id="b" src="b.mp4" start={1.6} end={4} sourceIn={0.6} />',
    },
  ],
  [
    "a slip changes what plays alone",
    (film) => planSlip(film.ctx(), film.clip("c"), 0.4),
    { c: '<video id="c" src="c.mp4" start={4} sourceIn={3.4} sourceOut={5.4} />' },
  ],
  [
    "a slide takes from one neighbour and gives to the other",
    (film) => planSlide(film.ctx(), film.clip("b"), 0.4),
    {
      a: '<video id="a" src="a.mp4" end={2.4} />',
      b: '<video id="b" src="b.mp4" start={2.4} end={4.4} sourceIn={1} />',
      c: '<video id="c" src="c.mp4" start={4.4} sourceIn={3.4} sourceOut={5} />',
    },
  ],
  [
    "a stretched clip plays the same media faster",
    edge(planStretch, "c", "out", -1),
    { c: '<video id="c" src="c.mp4" start={4} sourceIn={3} sourceOut={5} playbackRate={2} />' },
  ],
])("%s", async (_name, act, changed) => {
  const film = await TestFilm.open(FILM, 25)
  const before = await film.lines()
  await film.write(act(film))
  const after = await film.lines()
  // Relies on an id in each element of the film; a line without one would throw here.
  const idOf = (line: string) => /id="(\w+)"/.exec(line)![1]!
  // Elements that the case leaves out have to come back letter for letter, and in the same order.
  expect(after).toEqual(before.map((line) => changed[idOf(line)] ?? line))
})

test("a trim leaves the times as they are written that it doesn't change", async () => {
  const film = await TestFilm.open(
    `<video id="a" src="a.mp4" end={2 + 2} />
     <video id="b" src="a.mp4" start={"00:05"} end={8} />`,
    25,
  )
  // The head ripples, so b keeps its start and the text "00:05" with it. The second goes from its
  // end, 8 to 7, and into `sourceIn`.
  await film.write(planRipple(film.ctx(), film.clip("b"), "in", 1))
  // Needs a fresh context, because the ripple has been written by now. Only the head of a moves,
  // so the expression `2 + 2` must survive as its end.
  await film.write(planTrim(film.ctx(), film.clip("a"), "in", 1))
  expect(await film.lines()).toEqual([
    '<video id="a" src="a.mp4" end={2 + 2} start={1} sourceIn={1} />',
    '<video id="b" src="a.mp4" start={"00:05"} end={7} sourceIn={1} />',
  ])
})

test("the sound of a cut rolls together with its picture, also where only one of the clips is unlinked", async () => {
  const film = await TestFilm.open(
    `<video id="a" src="a.mp4" end={2} />
     <video id="b" src="b.mp4" start={2} end={4} sourceIn={1} muted />
     <audio id="talk" src="b.mp4" start={2} end={4} sourceIn={1} />`,
    25,
  )
  // The roll names only a and talk, yet b starts at the same cut and has to come along, or the
  // picture would get a gap. Both heads go 10 frames back, from 50 to 40, and their first frames
  // from 25 to 15.
  await film.write(planRoll(film.ctx(), film.clip("a"), film.clip("talk"), -0.4))
  expect(film.frames()).toEqual({ a: [0, 40, 0], b: [40, 100, 15], talk: [40, 100, 15] })
})

test("captions that follow a clip are trimmed with it alone", async () => {
  const film = await TestFilm.open(`${FILM}\n<captions id="said" src="b.srt" follow="b" />`, 25)
  // Both plans can use one film, as a refused plan is never written.
  for (const plan of [planTrim, planRipple]) {
    expect(plan(film.ctx(), film.clip("said"), "out", -1)).toMatchObject({
      edits: [],
      error: expect.stringMatching(/Change that clip/),
    })
  }
})

/** Captions with their first words, in frames. */
test.each<[string, Act, Record<string, number[]>]>([
  ["a cut that closes", edge(planRipple, "a", "out", -0.4), { words: [0, 40, 0], new1: [40, 190, 50] }],
  ["a cut that opens", edge(planRipple, "a", "out", 0.4), { words: [0, 50, 0], new1: [60, 210, 50] }],
  ["a head that shows more", edge(planRipple, "b", "in", -0.4), { words: [0, 50, 0], new1: [60, 210, 50] }],
  ["a title that gets shorter over them", edge(planRipple, "title", "out", -0.4), { words: [0, 200, 0] }],
])("captions stay with what is said at %s", async (_name, act, captions) => {
  // Before the edit the captions are [0, 200, 0]. Closing 0.4 seconds before the cut at 2 takes
  // out frames 40 to 50, so new1 starts at 40 with what was at 50; opening as much leaves them
  // empty from 50 to 60.
  const film = await TestFilm.open(`${FILM}\n<captions id="words" src="words.srt" end={8} />`, 25)
  await film.write(act(film))
  // Pieces cut from the captions get ids that begin with "new". They are kept here, so that an
  // unexpected split fails the last case.
  const shown = Object.entries(film.frames()).filter(([id]) => id === "words" || id.startsWith("new"))
  expect(Object.fromEntries(shown)).toEqual(captions)
})

test.each([24, 25, 29.97, 60])("at %s frames a second every cut lands on a frame", async (fps) => {
  // Despite its name this is the length of one frame in seconds, so `-7 * second` below means
  // seven frames back.
  const second = 1 / exactRate(fps).value
  // Written times have three decimals and mostly miss the exact frame: at 24 frames a second,
  // frame 50 is 2.08333 but is written as 2.083. The edits have to land on whole frames all the
  // same.
  const at = (frame: number) => Math.round(frame * second * 1000) / 1000
  // The first file ends between two frames, as those with sound do.
  const film = await TestFilm.open(
    `<video id="a" src="a.mp4" />
     <video id="b" src="b.mp4" start={${at(50)}} end={${at(97)}} sourceIn={${at(20)}} />
     <text id="title" start={${at(97)}} end={${at(120)}}>Title</text>`,
    fps,
    { files: { "a.mp4": 50.3 * second } },
  )
  // a ends at 50.3 frames and b starts at 50, which still has to pass for touching, or the roll
  // would be refused. The cut goes to 43, and b then starts at 20 - 7 = 13 in its file.
  await film.write(planRoll(film.ctx(), film.clip("a"), film.clip("b"), -7 * second))
  expect(film.frames()).toEqual({ a: [0, 43, 0], b: [43, 97, 13], title: [97, 120] })
  // b stays at 43 and loses five frames at its head: its end goes from 97 to 92, its first frame
  // from 13 to 18, and the title follows.
  await film.write(planRipple(film.ctx(), film.clip("b"), "in", 5 * second))
  expect(film.frames()).toEqual({ a: [0, 43, 0], b: [43, 92, 18], title: [92, 115] })
  // A drag that ends between two frames: 11.3 frames from 92 must give 103.
  await film.write(planTrim(film.ctx(), film.clip("title"), "in", 11.3 * second))
  expect(film.frames()).toEqual({ a: [0, 43, 0], b: [43, 92, 18], title: [103, 115] })
  // Fills the gap that the last trim left, right up to the title. The 49 frames of media now last
  // 60, a rate of about 0.8167, and the first frame stays 18.
  await film.write(planStretch(film.ctx(), film.clip("b"), "out", 11 * second))
  expect(film.frames()).toEqual({ a: [0, 43, 0], b: [43, 103, 18], title: [103, 115] })
})
