/*
 * Cuts short transcripts in several ways and compares the stretches of time that remain. The first
 * tests share nine words, numbered from 0, with a filler and a false start among them; the two
 * tables at the end check which stretch a clip plays and how far a cut moves a moment.
 */
import { expect, test } from "vitest"
import {
  fillers,
  keptRuns,
  laterBy,
  pauses,
  plainRange,
  planCut,
  rangeNotes,
  retakes,
  type TimeRange,
  wordsOf,
} from "./cut-by-words"

const transcript = (...words: [string, number, number][]) => ({
  segments: [{ words: words.map(([text, start, end]) => ({ text, start, end })) }],
})

const said = wordsOf(
  transcript(
    ["We", 0, 0.2],
    ["go", 0.3, 0.5],
    ["and", 0.6, 0.8],
    ["um", 1.2, 1.5],
    ["we", 2.4, 2.6],
    ["go", 2.7, 2.9],
    ["and", 3, 3.2],
    ["localize", 3.3, 3.9],
    ["them.", 4, 4.4],
  ),
)
const whole: TimeRange[] = [[0, 4.4]]

// Only the gap of 0.9 s after "um" is over 0.5; the one before it is 0.4. A retake runs up to the
// word where the phrase starts anew, so "um" goes with it.
test("fillers, long pauses and a broken-off take are proposed", () => {
  expect(fillers(said, whole)).toEqual([[3, 3]])
  expect(pauses(said, whole, 0.5)).toEqual([[1.5, 2.4]])
  expect(retakes(said, whole)).toEqual([[0, 3]])
})

test("kept words play from their first to their last, and removed ones take their silence with them", () => {
  expect(planCut(said, whole, { keep: [[4, 8]] }, 1 / 30).ranges).toEqual([[2.4, 4.4]])
  const { ranges, removed } = planCut(said, whole, { remove: [[3, 3]] }, 1 / 30)
  expect(ranges).toEqual([
    [0, 0.8],
    [2.4, 4.4],
  ])
  expect(removed).toEqual([{ from: 3, to: 3, text: "um", reason: "asked", start: 0.8, end: 2.4 }])
  expect(keptRuns(said, ranges)).toEqual([
    [0, 2],
    [4, 8],
  ])
  expect(rangeNotes(said, ranges)).toEqual(["We go and", "we go and localize them."])
})

test("what a cut doesn't touch stays as it was written", () => {
  const cut = planCut(
    said,
    [
      [0, 1.6],
      [2.35, 4.45],
    ],
    { fillers: true, pausesOver: 0.5 },
    1 / 30,
  )
  // This range begins and ends 0.05 s off its words, and must not be snapped to them.
  expect(cut.ranges.at(-1)).toEqual([2.35, 4.45])
  expect(cut.removed.map(({ reason }) => reason)).toEqual(["filler"])
})

test("a word too short to be seen grows into the silence around it, and never loses any of itself", () => {
  const words = wordsOf(transcript(["one", 0, 0.4], ["I", 1, 1.02], ["most", 2, 2.4]))
  // Two frames at 30 fps are 0.067 s and the word lasts 0.02, so it grows by 0.023 on each side.
  const cut = (fps: number) => planCut(words, [[0, 2.4]], { pausesOver: 0.3 }, 1 / fps).ranges[1]
  expect([cut(30), cut(25)]).toEqual([
    [0.977, 1.043],
    [0.97, 1.05],
  ])
  const short = (keep: [number, number][]) => planCut(words, [], { keep }, 1 / 30).ranges
  // Each copy is the other's neighbour: the first can only grow backwards, to 0.953, and the
  // second forwards, to 1.067.
  expect(
    short([
      [1, 1],
      [1, 1],
    ]),
  ).toSatisfy((ranges: TimeRange[]) => ranges.every(([a, b]) => a <= 1 && b >= 1.02))
  expect(
    short([
      [0, 2],
      [1, 1],
    ])[1],
  ).toSatisfy(([a, b]: TimeRange) => a <= 1 && b >= 1.02)
})

test("a note stays one line, whatever a transcript holds", () => {
  const words = wordsOf(transcript(["so\u2028import\r\nfs\u0000x", 0, 1]))
  expect(rangeNotes(words, [[0, 1]])).toEqual(["so import fs x"])
  // Entries with no text or with an end before their start are left out, without an error.
  expect(wordsOf({ segments: [{ words: [{ text: 1 }, null, { text: "a", start: 2, end: 1 }] }, 7] })).toEqual([])
})

// The earliest end behind the start counts: 70 from `sourceOut` comes before 60 + 100 and the
// file's 600. What the timeline plays goes before the clip's own settings.
test.each<[string, Parameters<typeof plainRange>, TimeRange | null]>([
  ["start and end", [{ start: 5, end: 35, sourceIn: 12 }, 600], [12, 42]],
  ["a faster clip", [{ duration: 10, sourceIn: 2, playbackRate: 2 }, 600], [2, 22]],
  ["the earliest end", [{ sourceIn: 60, sourceOut: 70, end: 100 }, 600], [60, 70]],
  ["no further than the file", [{ sourceIn: 590, sourceOut: 640 }, 600], [590, 600]],
  ["the whole file", [{}, 42.5], [0, 42.5]],
  ["nothing that tells", [{}, 0], null],
  ["what the timeline plays", [{ start: 0, end: 30 }, 600, { sourceStart: 3, duration: 8, rate: 1 }], [3, 11]],
])("a plain clip plays %s", (_name, given, range) => expect(plainRange(...given)).toEqual(range))

test.each<[what: string, time: number, by: number]>([
  ["before the cut stays", 1, 0],
  ["behind it comes earlier", 5, -2],
  ["over what was taken out comes to the words behind it", 3, -1],
  ["behind the recording comes by all that went", 12, -2],
])("a picture %s", (_what, time, by) => {
  // Second 3 is moment 13 of the file, which is gone. What is kept next plays at second 2, hence
  // -1.
  const cut: TimeRange[] = [
    [10, 12],
    [14, 20],
  ]
  expect(laterBy([[10, 20]], cut, time)).toBe(by)
})
