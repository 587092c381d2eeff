// What clips show of their recordings, once they lie on frames: a recording that is cut in two plays on over the cut, and no
// clip shows a picture that its trim leaves out.

import { exactValue, shownFrame } from "../../shared/frame-rate"
import { clamp } from "../../shared/numbers"
import { MEDIA_TAGS } from "../../shared/source/tags"
import { LATE_FRAME_S, OFF_FRAME_S } from "../../shared/time"
import { frameRateOf, type SceneNode } from "../scene/node"
import { type Span, type Spans, writtenSource } from "./spans"

interface Recorded {
  clip: SceneNode
  span: Span
}

export function alignRecordings(clips: readonly SceneNode[], spans: Spans): void {
  for (const stretch of stretchesOf(clips, spans)) {
    const [{ clip, span: first }] = stretch
    const lead = pictureLead(first, stretch.at(-1)!.span, frameRateOf(clip))
    for (const { clip, span } of stretch) {
      const sourceIn = first.sourceIn + (span.start - first.start) * first.rate
      if (lead === 0 && Math.abs(sourceIn - span.sourceIn) < 1e-9) continue
      spans.tie(clip)
      span.sourceIn = sourceIn
      span.pictureLead = lead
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
  const { start, sourceIn } = next.span.written
  return Math.abs(writtenSource(span, start) - sourceIn) <= OFF_FRAME_S * (1 + span.rate)
}

const isNear = (a: number, b: number) => Math.abs(a - b) < 0.001

/** How much further into the recording its pictures have to be, for the first and the last one to lie in the trim. */
function pictureLead(first: Span, last: Span, fps: number): number {
  const { start, sourceIn, rate, written } = first
  const beside = written.sourceIn - sourceIn
  // On its frames, footage of the scene's own rate shows just what it was cut to. Long films have thousands of such clips.
  const isOnFrames = Math.max(Math.abs(beside), Math.abs(written.start - start)) < ROUNDED
  if (isOnFrames && Math.abs(last.written.end - last.end) < OFF_FRAME_S && isNear(written.footage ?? fps, fps)) return 0
  const footage = exactValue(written.footage ?? fps)
  const frames = Math.ceil((last.end - start) * fps - 0.01)
  const lastShown = sourceIn + ((frames - 1) / fps) * rate
  const end = writtenSource(first, last.written.end)
  const isIn = (picture: number) =>
    (picture + 1) / footage > written.sourceIn + CLOSE && picture / footage < end - CLOSE
  if (isIn(shownFrame(sourceIn, footage)) && isIn(shownFrame(lastShown, footage))) return 0
  // As little as it takes, and the middle where there is hardly any room.
  const [least, most] = [beside + CLOSE - LATE_FRAME_S, end - lastShown - CLOSE - LATE_FRAME_S]
  return least < most ? clamp(0, least, most) : (least + most) / 2
}

/** A time that was rounded to the millisecond is no more than this beside the one that is meant. */
const ROUNDED = 0.0006

/** A picture of which less than this lies in a trim may not have been meant: trims are rounded to the millisecond. */
const CLOSE = 0.0011
