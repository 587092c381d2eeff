import { CutPart, cutParts, frameRateOf, type SceneNode } from "../../../../runtime/scene/node"
import { type Span, sequenceDuration } from "../../../../runtime/timing/spans"
import { SLIP_TAGS } from "../../../../shared/source/tags"
import { snapToFrame } from "../../../../shared/time"
import { isTimedByLoop } from "../../elements/looped"
import { lockedOwners } from "../../lanes/state/locks"
import { type Clip, keyOf, type Tracks, type TracksView } from "../../lanes/tracks"
import { innerClips } from "./inner-clips"
import { innerTimes } from "./inner-times"
import type { SequenceTimes, Timed } from "./timed"

export interface TimedReader {
  /** On the clock of the node's parent; nothing for a node without a place in time. */
  span(node: SceneNode): Span | undefined
  /** The facts of the node's file, once they are known. */
  media(node: SceneNode): { duration?: number; frames?: number } | undefined
}

/** Every clip of the lanes once, in the order that they are met: captions, then pictures, then sounds. */
export function timedClips(tracks: Tracks, view: TracksView, reader: TimedReader): Timed[] {
  const locked = lockedOwners(tracks, view)
  const lanes = new Map<SceneNode, string[]>()
  const clips: Timed[] = []
  for (const lane of [...tracks.captions, ...tracks.video, ...tracks.audio]) {
    for (const clip of lane.clips) {
      const known = lanes.get(clip.node)
      if (known) {
        known.push(lane.id)
        continue
      }
      const span = reader.span(clip.node)
      if (!span) continue
      const on = [lane.id]
      lanes.set(clip.node, on)
      clips.push(timed(clip, span, on, locked.has(clip.owner), tracks, reader))
    }
  }
  return clips
}

function timed(
  { node, owner, start, end }: Clip,
  span: Span,
  lanes: string[],
  locked: boolean,
  { keys }: Tracks,
  reader: TimedReader,
): Timed {
  const { source, tag, props } = node
  const media = reader.media(node)
  const slips = isSlipping(node, reader)
  const inside = { span: reader.span, slips: (clip: SceneNode) => isSlipping(clip, reader) }
  const scale = (span.end - span.start) / Math.max(end - start, 1e-9) || 1
  const ownerKey = keys.get(owner) ?? keyOf(owner)
  const isPlaced = props.syncTo != null
  return {
    key: owner === node ? ownerKey : keyOf(node),
    source,
    tag,
    lanes,
    locked,
    fixed: source === undefined || isTimedByLoop(node) || ownerKey !== keyOf(owner),
    hidden: Boolean(props.hidden) || undefined,
    placed: isPlaced || undefined,
    follows: (tag === "captions" && props.follow != null) || undefined,
    ...onFrames(start, end, span, scale, frameRateOf(node), isPlaced),
    origin: start - span.start / scale,
    lead: span.start - span.origin || undefined,
    scale,
    rate: span.rate || 1,
    slips,
    mediaLen: mediaLength(node, media),
    hasEnd: "end" in props,
    hasSourceOut: "sourceOut" in props,
    keys: slips ? undefined : innerTimes(node),
    inner: tag === "group" ? once(() => innerClips(node, inside)) : undefined,
    parent: owner === node ? undefined : sequenceTimes(owner, ownerKey, reader),
    joins: node instanceof CutPart ? joinsOf(node) : undefined,
  }
}

/** Read when it is first asked for: later steps of a drag would find what those before them show. */
function once<Answer>(read: () => Answer): () => Answer {
  let known: { answer: Answer } | undefined
  return () => {
    known ??= { answer: read() }
    return known.answer
  }
}

/** Also a sequence of images plays what its `sourceIn` picks. */
const isSlipping = (node: SceneNode, { media }: TimedReader) =>
  SLIP_TAGS.has(node.tag) || (node.tag === "image" && media(node)?.frames !== undefined)

/**
 * Where a clip is seen to start and end. Files and synced clips end and start between frames, and the clips beside them
 * touch them all the same.
 */
function onFrames(start: number, end: number, span: Span, scale: number, fps: number, isPlaced: boolean) {
  // A sequence at another speed has frames of its own.
  if (Math.abs(scale - 1) > 1e-6) return { start, end, sourceIn: span.sourceIn }
  const first = isPlaced ? Math.ceil(start * fps - 1e-3) / fps : snapToFrame(start, fps)
  return { start: first, end: snapToFrame(end, fps), sourceIn: span.sourceIn + (first - start) * span.rate }
}

function mediaLength(node: SceneNode, media: ReturnType<TimedReader["media"]>): number | undefined {
  const { tag, props } = node
  // It goes round for as long as it is asked to.
  if (tag === "lottie" && props.loop) return undefined
  return media?.duration ?? (media?.frames && sequenceDuration(media.frames, props.frameRate, frameRateOf(node)))
}

function sequenceTimes(sequence: SceneNode, key: string, reader: TimedReader): SequenceTimes {
  const span = reader.span(sequence)
  return {
    key,
    source: sequence.source,
    start: span?.origin ?? 0,
    end: span?.end ?? 0,
    hasEnd: "end" in sequence.props,
  }
}

function joinsOf(part: CutPart): Timed["joins"] {
  const parts = cutParts(part.cut)
  return { in: part !== parts[0], out: part !== parts.at(-1) }
}
