import type { Region, TimedWord } from "../timed-words"
import { quietestCutNear } from "./energies"

// Which stretches of a recording are read at once. Their edges lie in pauses, so no word is cut.

/** Speech that is read at once, with the pauses around it. */
export interface SpeechChunk extends Region {
  /** The stretches of speech in it, as they were detected. */
  speech: Region[]
}

/** Wordless speech with a shorter pause in it is one run. */
const JOIN_PAUSE_US = 1_000_000

export const lengthOf = ({ startUs, endUs }: Region) => endUs - startUs
export const meets = (a: Region, b: Region) => a.startUs < b.endUs && a.endUs > b.startUs

/** Grows each range into the pauses around it, at most to their middle. */
export function widenIntoPauses<T extends Region>(ranges: readonly T[], durationUs: number, contextUs: number): T[] {
  return ranges.map((range, i) => {
    const [before, after] = [ranges[i - 1], ranges[i + 1]]
    const roomBefore = before ? (range.startUs - before.endUs) / 2 : range.startUs
    const roomAfter = after ? (after.startUs - range.endUs) / 2 : durationUs - range.endUs
    return { ...range, ...widen(range, contextUs, roomBefore, roomAfter) }
  })
}

const widen = ({ startUs, endUs }: Region, contextUs: number, roomBefore: number, roomAfter: number): Region => ({
  startUs: Math.round(startUs - Math.min(contextUs, roomBefore)),
  endUs: Math.round(endUs + Math.min(contextUs, roomAfter)),
})

/** Joins stretches of speech to chunks that span at most `chunkUs` before they grow into their pauses. */
export function packSpeech(
  speech: readonly Region[],
  durationUs: number,
  chunkUs: number,
  contextUs: number,
): SpeechChunk[] {
  const chunks: SpeechChunk[] = []
  for (const region of speech) {
    if (lengthOf(region) <= 0) continue
    const chunk = chunks.at(-1)
    if (chunk && region.endUs - chunk.startUs <= chunkUs) {
      chunk.endUs = region.endUs
      chunk.speech.push(region)
    } else chunks.push({ ...region, speech: [region] })
  }
  return widenIntoPauses(chunks, durationUs, contextUs)
}

/** In order of time; what overlaps or meets becomes one. */
export function unionRegions(regions: readonly Region[]): Region[] {
  const union: Region[] = []
  for (const { startUs, endUs } of regions.toSorted((a, b) => a.startUs - b.startUs)) {
    const last = union.at(-1)
    if (last && startUs <= last.endUs) last.endUs = Math.max(last.endUs, endUs)
    else union.push({ startUs, endUs })
  }
  return union
}

/** The runs of a chunk's speech without a word in them. They grow into their pauses, never out of the chunk. */
export function missedSpeech(
  chunk: SpeechChunk,
  words: readonly TimedWord[],
  minUs: number,
  contextUs: number,
): Region[] {
  const { speech } = chunk
  const runs: { first: number; last: number }[] = []
  for (const [i, region] of speech.entries()) {
    if (words.some((word) => meets(word, region))) continue
    const run = runs.at(-1)
    if (run?.last === i - 1 && region.startUs - speech[i - 1]!.endUs < JOIN_PAUSE_US) run.last = i
    else runs.push({ first: i, last: i })
  }
  return runs.flatMap(({ first, last }) => {
    const run = { startUs: speech[first]!.startUs, endUs: speech[last]!.endUs }
    if (lengthOf(run) < minUs) return []
    const [before, after] = [speech[first - 1], speech[last + 1]]
    const roomBefore = before ? (run.startUs - before.endUs) / 2 : run.startUs - chunk.startUs
    const roomAfter = after ? (after.startUs - run.endUs) / 2 : chunk.endUs - run.endUs
    return [widen(run, contextUs, roomBefore, roomAfter)]
  })
}

/** What lies before, between and after the chunks, in pieces of about `maxUs` that are cut where it is quiet. */
export function betweenChunks(
  chunks: readonly Region[],
  durationUs: number,
  energies: Float64Array,
  minUs: number,
  maxUs: number,
): Region[] {
  let cursor = 0
  return [...chunks, { startUs: durationUs, endUs: durationUs }].flatMap((chunk) => {
    const stretch = { startUs: cursor, endUs: Math.min(durationUs, chunk.startUs) }
    cursor = Math.max(cursor, chunk.endUs)
    return lengthOf(stretch) < minUs ? [] : cutWhereQuiet(stretch, durationUs, energies, maxUs)
  })
}

function cutWhereQuiet(stretch: Region, durationUs: number, energies: Float64Array, maxUs: number): Region[] {
  const length = lengthOf(stretch)
  const count = Math.ceil(length / maxUs)
  const search = Math.min(maxUs / 8, length / count / 4)
  const cuts = [stretch.startUs]
  for (let i = 1; i < count; i++) {
    const nominal = stretch.startUs + Math.round((length * i) / count)
    const quiet = quietestCutNear(energies, nominal, search, durationUs)
    cuts.push(Math.max(cuts.at(-1)! + 1, Math.min(stretch.endUs - 1, quiet)))
  }
  cuts.push(stretch.endUs)
  return cuts.slice(1).flatMap((endUs, i) => (endUs > cuts[i]! ? [{ startUs: cuts[i]!, endUs }] : []))
}
