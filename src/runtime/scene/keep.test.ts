/*
 * Feeds literal `keep` lists through the cut functions and compares whole results. The calls build
 * on one another: `keepRanges` picks the usable ranges, `cutLayout` puts them on the parent's
 * clock, and `followTranscript` moves spoken words onto those parts. `edgesInsideWords` takes the
 * list itself and judges its edges as written.
 */
import { expect, test } from "vitest"
import { cutLayout, edgesInsideWords, followTranscript, keepRanges } from "./keep"

const transcript = {
  segments: [
    {
      text: "the main focus um of pardus",
      words: [
        { text: "the", start: 0, end: 0.2 },
        { text: "main", start: 0.3, end: 0.6 },
        { text: "focus", start: 0.7, end: 1 },
        { text: "um", start: 1.2, end: 1.5 },
        { text: "of", start: 2, end: 2.2 },
        { text: "pardus", start: 2.3, end: 2.9 },
      ],
    },
  ],
}

test("unusable ranges are named and leave no gap", () => {
  const keep = [[0, 1], [3, 2], "x", [4, 5]]
  expect(keepRanges(keep)).toMatchObject({
    ranges: [{ index: 0 }, { index: 3 }],
    problems: [
      "keep[1] is [3, 2]: it ends before it starts, or is shorter than a frame.",
      "keep[2] is not a [sourceIn, sourceOut] pair of seconds.",
    ],
  })
  // The unusable entries take no time: [4, 5] plays from 3, right where [0, 1] ends.
  expect(cutLayout(keep, 2)).toMatchObject([
    { start: 2, end: 3 },
    { start: 3, end: 4 },
  ])
})

test("parts meet exactly, at any speed", () => {
  const keep = [
    [0, 1.3],
    [1.567, 2.9],
    [4.633, 6.6],
  ]
  for (const rate of [1, 1.7]) {
    const parts = cutLayout(keep, 1, rate)
    // At rate 1.7 each end is snapped to a frame after the division, hence the wider tolerance.
    const length = (1.3 + (2.9 - 1.5667) + (6.6 - 4.6333)) / rate
    expect(parts.map((part) => part.start)).toEqual([1, parts[0]!.end, parts[1]!.end])
    expect(Math.abs(parts[2]!.end - 1 - length)).toBeLessThan(rate === 1 ? 0.001 : 0.05)
  }
})

test("captions show the words that a cut keeps, when it plays them", () => {
  const followed = followTranscript(
    transcript,
    cutLayout([
      [0, 1],
      [2, 2.9],
    ]),
  )
  // The middle of "um", 1.35, lies in neither range.
  expect(followed.segments.map((segment) => segment.text)).toEqual(["the main focus of pardus"])
  expect(followed.segments[0]!.words[3]).toEqual({ text: "of", start: 1, end: expect.closeTo(1.2) })
  const hello = { segments: [{ text: "hello", words: [{ text: "hello", start: 1, end: 2 }] }] }
  // The middle of "hello" is 1.5, which the first part excludes and the second includes, so the
  // word appears once.
  const split = cutLayout([
    [0, 1.5],
    [1.5, 3],
  ])
  expect(followTranscript(hello, split).segments.map((segment) => segment.text)).toEqual(["hello"])
})

test.each([
  [
    [
      [0, 1],
      [2, 2.9],
    ],
    [],
  ],
  [
    [
      [0, 0.85],
      [2.5, 2.9],
    ],
    [
      `keep[0] ends inside "focus" (0.70-1.00 s of the file)`,
      `keep[1] starts inside "pardus" (2.30-2.90 s of the file)`,
    ],
  ],
])("edges of %j that clip a word are named", (keep, sentences) => {
  // 1 and 2 merely touch words; 0.85 and 2.5 lie well inside them.
  expect(edgesInsideWords(keep, transcript)).toEqual(sentences)
})
