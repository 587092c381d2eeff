import { expect, test } from "vitest"
import { inPlace } from "./recorder"

const PIECE_MS = 10

/** Pieces of 480 frames that tell these times; each is filled with its number. */
const pieces = (times: number[]) =>
  times.map((ms, i) => ({ ms, lengthMs: PIECE_MS, samples: new Uint8Array(480 * 4).fill(i + 1) }))

const steady = (from: number, count: number) => Array.from({ length: count }, (_, i) => from + i * PIECE_MS)

test.each([
  ["goes on without a gap", steady(500, 40), 500, []],
  ["knows its start though the first pieces were told of late", [530, 525, 521, ...steady(530, 40)], 500, []],
  ["keeps its place behind a silence that nobody told of", [...steady(500, 30), ...steady(900, 30)], 500, [[30, 100]]],
])("a recording %s", (_name, times, startMs, gaps) => {
  const placed = inPlace(pieces(times))
  const silences = placed.samples.flatMap((samples, i) => (samples[0] === 0 ? [[i, samples.length / 4 / 48]] : []))
  expect([placed.startMs, silences]).toEqual([startMs, gaps])
})
