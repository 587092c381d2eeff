// The `keep` list of a cut clip: the ranges of its file that it plays back to back.

import { round } from "../../shared/numbers"
import { FPS, snapToFrame } from "../../shared/time"
import type { Segment, Transcript, Word } from "../captions/transcript"

/** One usable range of `keep`, on the frames of its scene. `raw` is the pair as written. */
export type KeepRange = { index: number; sourceIn: number; sourceOut: number; raw: readonly [number, number] }

/** One usable range, laid out on the clock of the clip's parent. */
export type Part = { index: number; sourceIn: number; sourceOut: number; start: number; end: number }

/** Any list makes a cut clip, whether its entries are usable or not. */
export function isCutList(keep: unknown): keep is readonly unknown[] {
  return Array.isArray(keep)
}

export function keepRanges(keep: unknown, fps = FPS): { ranges: KeepRange[]; problems: string[] } {
  const ranges: KeepRange[] = []
  const problems: string[] = []
  if (!isCutList(keep)) return { ranges, problems }
  for (const [index, entry] of keep.entries()) {
    const [a, b] = Array.isArray(entry) ? entry : []
    if (!Number.isFinite(a) || !Number.isFinite(b)) {
      problems.push(`keep[${index}] is not a [sourceIn, sourceOut] pair of seconds.`)
      continue
    }
    const sourceIn = snapToFrame(Math.max(0, a), fps)
    const sourceOut = snapToFrame(b, fps)
    if (sourceOut > sourceIn) ranges.push({ index, sourceIn, sourceOut, raw: [a, b] })
    else problems.push(`keep[${index}] is [${a}, ${b}]: it ends before it starts, or is shorter than a frame.`)
  }
  return { ranges, problems }
}

/** Where each usable range plays. Each part starts exactly where the one before it ends. */
export function cutLayout(keep: unknown, start = 0, rate = 1, fps = FPS): Part[] {
  const speed = rate > 0 ? rate : 1
  const { ranges } = keepRanges(keep, fps)
  let at = snapToFrame(start, fps)
  /** Where the stretch of the file began to play that the range goes on with: a split changes none of its frames. */
  let stretch = { sourceIn: 0, start: at }
  return ranges.map((range, i) => {
    if (!meets(ranges[i - 1], range)) stretch = { sourceIn: range.sourceIn, start: at }
    const isSplit = speed !== 1 && meets(range, ranges[i + 1])
    const cut = stretch.start + ((isSplit ? range.raw[1] : range.sourceOut) - stretch.sourceIn) / speed
    const end = round(speed === 1 ? cut : snapToFrame(cut, fps), 6)
    const sourceAt = (time: number) =>
      speed === 1 ? range.sourceIn : stretch.sourceIn + (time - stretch.start) * speed
    const sourceOut = isSplit ? sourceAt(end) : range.sourceOut
    const part = { index: range.index, sourceIn: sourceAt(at), sourceOut, start: at, end }
    at = end
    return part
  })
}

const meets = (range: KeepRange | undefined, next: KeepRange | undefined) =>
  range !== undefined && next !== undefined && Math.abs(range.raw[1] - next.raw[0]) < 0.0005

/** The words that the parts keep, at the times they play, counted from the start of the first part. */
export function followTranscript(transcript: Transcript, parts: readonly Part[], rate = 1): Transcript {
  const words = timedWords(transcript)
  const origin = parts[0]?.start ?? 0
  const segments: { text: string; words: Word[] }[] = []
  let lastSegment: Segment | undefined
  for (const part of parts) {
    const playsAt = (source: number) => part.start - origin + (source - part.sourceIn) / rate
    for (const { word, segment } of words) {
      // The window is half-open, so that two parts that meet never both show a word cut at its middle.
      const middle = (word.start + word.end) / 2
      if (middle < part.sourceIn - 1e-6 || middle >= part.sourceOut - 1e-6) continue
      // Words of one sentence stay one caption across a cut, so that a page can span a removed pause.
      if (segment !== lastSegment) segments.push({ text: "", words: [] })
      lastSegment = segment
      segments.at(-1)!.words.push({
        text: word.text,
        start: playsAt(Math.max(word.start, part.sourceIn)),
        end: playsAt(Math.min(word.end, part.sourceOut)),
      })
    }
  }
  for (const segment of segments) segment.text = segment.words.map((word) => word.text).join(" ")
  return { segments }
}

/** A sentence for each edge of a range that falls inside a spoken word. */
export function edgesInsideWords(keep: unknown, transcript: Transcript): string[] {
  const words = timedWords(transcript)
  const sentences: string[] = []
  const check = (index: number, side: "starts" | "ends", edge: number) => {
    const clipped = words.find(({ word }) => word.start + CLOSE < edge && edge < word.end - CLOSE)?.word
    if (!clipped) return
    const times = `${clipped.start.toFixed(2)}-${clipped.end.toFixed(2)}`
    sentences.push(`keep[${index}] ${side} inside "${clipped.text}" (${times} s of the file)`)
  }
  for (const { index, raw } of keepRanges(keep).ranges) {
    check(index, "starts", raw[0])
    check(index, "ends", raw[1])
  }
  return sentences
}

/** An edge this close to a word's start or end clips nothing that is heard. */
const CLOSE = 0.02

function timedWords(transcript: Transcript): { word: Word; segment: Segment }[] {
  return transcript.segments.flatMap((segment) =>
    (segment.words ?? [])
      .filter((word) => Number.isFinite(word.start) && Number.isFinite(word.end))
      .map((word) => ({ word, segment })),
  )
}
