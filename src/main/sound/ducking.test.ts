/*
 * Checks the steps by which music is lowered under speech, on made-up input with results worked
 * out by hand. A synthetic recording gives the ranges of a voice, loudness figures give the bed's
 * levels, and ranges with levels give keyframes on the scene's timeline. The last test carries
 * such keyframes over into the time of the music's file. The steps are tested apart: each gets
 * literal input, not the result of the one before, so a failure points to one function.
 */
import { expect, test } from "vitest"
import { activeRanges, duckKeyframes, duckLevels, keysInFile, type Span } from "./ducking"

const RATE = 16_000

/** A tone where the number is positive, silence where it is negative, each so many seconds long. */
const spoken = (...seconds: number[]) =>
  Int16Array.from(
    seconds.flatMap((length) =>
      Array.from({ length: Math.abs(length) * RATE }, (_, i) => (length > 0 ? 9830 * Math.sin(0.17 * i) : 0)),
    ),
  )

test.each<[string, number[], [number, number][]]>([
  ["a breath between words is no pause", [-1, 1, -0.2, 1, -2], [[1, 3.2]]],
  [
    "a pause parts two phrases",
    [1, -2, 1],
    [
      [0, 1],
      [3, 4],
    ],
  ],
  ["a click is no voice", [-1, 0.05, -1], []],
  ["silence", [-3], []],
])("%s", (_name, seconds, ranges) => {
  // The tone lies near -13.5 dB, so the threshold is about -43.5 dB, 30 under the loudest window.
  // The gap of 0.2 s is bridged, being at most 0.5 s; the click of 0.05 s falls short of 0.15 s.
  const found = activeRanges(spoken(...seconds), RATE)
  expect(found).toHaveLength(ranges.length)
  for (const [i, [start, end]] of ranges.entries()) {
    // Ranges begin and end on windows of 0.05 s, so an edge may be off by nearly one window.
    expect(Math.abs(found[i]!.start - start)).toBeLessThan(0.06)
    expect(Math.abs(found[i]!.end - end)).toBeLessThan(0.06)
  }
})

// In the third case -14 - 18 + 40 asks for 8 dB; the limit of 6 holds it, and `wanted` reports the
// 8. A volume of 7 lifts the limit to 7, so nothing is raised.
test.each([
  [
    "is raised from where nobody heard it",
    { voiceLufs: -13.4, unityLufs: -21.1, volumeDb: -16 },
    { lowDb: -10.3, baseDb: -10.3, raised: true },
  ],
  [
    "goes under the voice and comes back",
    { voiceLufs: -14, unityLufs: -8, volumeDb: 0 },
    { lowDb: -24, baseDb: 0, raised: false },
  ],
  [
    "is held where its noise would come up",
    { voiceLufs: -14, unityLufs: -40, volumeDb: 0 },
    { lowDb: 6, baseDb: 6, raised: true, wanted: 8 },
  ],
  [
    "keeps a volume above that limit",
    { voiceLufs: -14, unityLufs: -40, volumeDb: 7 },
    { lowDb: 7, baseDb: 7, raised: false, wanted: 8 },
  ],
  [
    "dips by a fixed amount",
    { voiceLufs: 0, unityLufs: 0, volumeDb: -16, amountDb: -12 },
    { lowDb: -28, baseDb: -16, raised: false },
  ],
])("the bed %s", (_name, wishes, levels) => expect(duckLevels(wishes)).toEqual(levels))

/**
 * At 30 frames a second the ramps take 6 and 12 frames. Together they last 0.6 s, so phrases with
 * a shorter pause, such as 0.3 s, share one dip.
 */
const ramps = { lowDb: -12, baseDb: 0, attack: 0.2, release: 0.4, from: 0, to: 10 }
const spans = (...pairs: [number, number][]): Span[] => pairs.map(([start, end]) => ({ start, end }))

test.each<[string, Span[], Partial<typeof ramps>, [number, number][]]>([
  [
    "around a phrase",
    spans([2, 4]),
    {},
    [
      [1.8, 0],
      [2, -12],
      [4, -12],
      [4.4, 0],
    ],
  ],
  [
    "from the start",
    spans([0, 2]),
    {},
    [
      [0, -12],
      [2, -12],
      [2.4, 0],
    ],
  ],
  [
    "to the end",
    spans([9, 10]),
    {},
    [
      [8.8, 0],
      [9, -12],
      [10, -12],
    ],
  ],
  [
    "through a short pause",
    spans([2, 3], [3.3, 4]),
    {},
    [
      [1.8, 0],
      [2, -12],
      [4, -12],
      [4.4, 0],
    ],
  ],
  ["not for a voice that speaks elsewhere", spans([20, 21]), {}, []],
  [
    "on music that starts and ends between frames",
    spans([0, 10]),
    { from: 1.01, to: 8.99 },
    [
      [31 / 30, -12],
      [269 / 30, -12],
    ],
  ],
  [
    "without ramps, in a frame and not across the phrase",
    spans([2, 4], [7, 8]),
    { attack: 0, release: 0 },
    [
      [59 / 30, 0],
      [2, -12],
      [4, -12],
      [121 / 30, 0],
      [209 / 30, 0],
      [7, -12],
      [8, -12],
      [241 / 30, 0],
    ],
  ],
])("the volume goes down %s", (_name, voice, changes, keys) => {
  const written = duckKeyframes(voice, { ...ramps, ...changes })
  expect(written.map(({ value }) => value)).toEqual(keys.map(([, value]) => value))
  // Times are frames divided by 30, hence the tolerance. The values compared above have already
  // proved that both lists are equally long.
  for (const [i, { time }] of written.entries()) expect(time).toBeCloseTo(keys[i]![0], 6)
})

test("each part of cut music has the level of its place in the scene, and what plays twice the lower one", () => {
  const keys = [
    [1.8, 0],
    [2, -12],
    [4, -12],
    [4.4, 0],
  ].map(([time, value]) => ({ time: time!, value: value! }))
  const part = (start: number, end: number, sourceStart: number) => ({ start, end, sourceStart, rate: 1 })
  const inFile = (...parts: ReturnType<typeof part>[]) =>
    keysInFile(keys, parts).map(({ time, value }) => [Number(time.toFixed(2)), Math.round(value)])
  expect(inFile(part(0, 10, 50))).toEqual([
    [51.8, 0],
    [52, -12],
    [54, -12],
    [54.4, 0],
  ])
  // The first part ends a frame early, at 2.97 in the scene and 52.97 in the file. The keys at
  // 6.97 and 50 are dropped, since both neighbours have their level of 0.
  expect(inFile(part(0, 3, 50), part(3, 10, 0))).toEqual([
    [0, -12],
    [1, -12],
    [1.4, 0],
    [51.8, 0],
    [52, -12],
    [52.97, -12],
  ])
  // Both parts play seconds 0 to 5 of the file, so the dip of the first wins over the steady 0 of
  // the second.
  expect(inFile(part(0, 5, 0), part(5, 10, 0))).toEqual([
    [0, 0],
    [1.8, 0],
    [2, -12],
    [4, -12],
    [4.4, 0],
    [4.97, 0],
  ])
})
