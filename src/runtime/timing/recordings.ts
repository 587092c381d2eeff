// What clips show of their recordings, once they lie on frames: a recording that is cut in two plays on over the cut, and no
// clip shows a picture that its trim leaves out.

import { exactValue, shownFrame } from "../../shared/frame-rate"
import { clamp } from "../../shared/numbers"
import { MEDIA_TAGS } from "../../shared/source/tags"
import { EDGE, LATE_FRAME_S, OFF_FRAME_S } from "../../shared/time"
import { CutPart, frameRateOf, type SceneNode } from "../scene/node"
import { clocks, type Span, type Spans, writtenSource } from "./spans"

interface Recorded {
  clip: SceneNode
  span: Span
}

export function alignRecordings(clips: readonly SceneNode[], spans: Spans): void {
  for (const stretch of stretchesOf(clips, spans)) {
    const [first] = stretch
    const pictures = picturesInTrim(first, stretch.at(-1)!)
    for (const { clip, span } of stretch) {
      const sourceIn = clocks(first.span, span.start).local
      if (!pictures && Math.abs(sourceIn - span.sourceIn) < 1e-9) continue
      spans.tie(clip)
      span.sourceIn = sourceIn
      span.pictures = pictures
    }
  }
}

/** Clips that play one stretch of a recording, the first one first. */
type Stretch = [Recorded, ...Recorded[]]

function stretchesOf(clips: readonly SceneNode[], spans: Spans): Stretch[] {
  const recorded: Recorded[] = []
  for (const clip of clips) {
    const span = MEDIA_TAGS.has(clip.tag) && clip.props.syncTo == null ? spans.get(clip) : undefined
    if (span) recorded.push({ clip, span })
  }
  const stretches: Stretch[] = []
  /** Those that end at a moment. */
  const ended = new Map<number, Stretch[]>()
  for (const next of recorded.sort((a, b) => a.span.start - b.span.start)) {
    let stretch = ended.get(moment(next.span.start))?.find((before) => goesOn(before.at(-1)!, next))
    if (stretch) stretch.push(next)
    else {
      stretch = [next]
      stretches.push(stretch)
    }
    const end = moment(next.span.end)
    const known = ended.get(end)
    if (known) known.push(stretch)
    else ended.set(end, [stretch])
  }
  return stretches
}

const moment = (time: number) => Math.round(time * 1e5)

/** Whether a clip plays on where another one ends, as exactly as milliseconds can say it. */
function goesOn({ clip, span }: Recorded, next: Recorded): boolean {
  if (clip.tag !== next.clip.tag || clip.props.src !== next.clip.props.src || span.rate !== next.span.rate) return false
  const cut = clip instanceof CutPart ? clip.kept[1] : writtenSource(span, next.span.written.start)
  return Math.abs(cut - trimStart(next)) <= OFF_FRAME_S * (1 + span.rate)
}

const isNear = (a: number, b: number) => Math.abs(a - b) < 0.001

/** Where a stretch takes its pictures from, if not all that it would show by its clock surely lie in its trim. */
function picturesInTrim(first: Recorded, last: Recorded): Span["pictures"] {
  const { start, sourceIn, rate, written } = first.span
  const { end, written: writtenLast } = last.span
  const fps = frameRateOf(first.clip)
  // On its frames, footage of the scene's own rate shows just what it was cut to. Long films have thousands of such clips.
  const isOnFrames = Math.max(Math.abs(written.sourceIn - sourceIn), Math.abs(written.start - start)) < ROUNDED
  if (isOnFrames && Math.abs(writtenLast.end - end) < OFF_FRAME_S && isNear(written.footage ?? fps, fps)) return
  const footage = exactValue(written.footage ?? fps)
  const length = ((Math.ceil((end - start) * fps - 0.01) - 1) / fps) * rate
  const opens = trimStart(first) + CLOSE
  // An end adds up from three times.
  const closes = trimEnd(last) - ROUNDED * (1 + 2 * rate)
  const earliest = Math.floor(opens * footage)
  const latest = Math.max(earliest, Math.ceil(closes * footage) - 1)
  const isInTrim = shownFrame(sourceIn, footage) >= earliest && shownFrame(sourceIn + length, footage) <= latest
  const begin = isInTrim ? sourceIn : nearest(sourceIn, opens - LATE_FRAME_S, closes - LATE_FRAME_S - length)
  // One picture a frame goes on like that to the end. At any other pace the first and the last one can stay a bit longer.
  if (Math.abs((footage / fps) * rate - 1) < EDGE) {
    const lead = clamp(begin, ...timesOf(shownFrame(begin, footage), footage)) - sourceIn
    return Math.abs(lead) < EDGE ? undefined : { lead, from: 0, to: Infinity }
  }
  const [from, to] = [timesOf(earliest, footage)[0], timesOf(latest, footage)[1]]
  const isAsIs = isInTrim && sourceIn >= from - EDGE && sourceIn + length <= to
  return isAsIs ? undefined : { lead: begin - sourceIn, from, to }
}

/** As little beside a time as it takes, and the middle where there is hardly any room. */
const nearest = (time: number, low: number, high: number) => (low < high ? clamp(time, low, high) : (low + high) / 2)

/** From when to when a picture is surely on screen: files may have it a bit early or late. */
const timesOf = (picture: number, footage: number): [from: number, to: number] => [
  picture / footage,
  (picture + 1) / footage - 2 * LATE_FRAME_S - EDGE,
]

const trimStart = ({ clip, span }: Recorded) => (clip instanceof CutPart ? clip.kept[0] : span.written.sourceIn)

const trimEnd = ({ clip, span }: Recorded) =>
  clip instanceof CutPart ? clip.kept[1] : writtenSource(span, span.written.end)

/** A time that was rounded to the millisecond is no more than this beside the one that is meant. */
const ROUNDED = 0.00051

/** A picture of which less than this lies in a trim may not have been meant: trims are rounded to the millisecond. */
const CLOSE = 0.0011
