import type { Rect } from "../../../../../runtime/draw/box"
import { round } from "../../../../../shared/numbers"
import { pendingAddress } from "../../../../../shared/source/address"
import type { Edit, InsertEdit, Props } from "../../../../../shared/source/edits"
import { lengthOf, type Range } from "../../../cuts/clips/timed"
import { boxProps } from "../../../elements/place-media"
import type { Asked } from "../../../lanes/landing/paste-lanes"
import type { SourceFileItem } from "../source-item"

/** A new clip of the scene, and the lanes that it asks for. Where in the picture it goes is still to be said. */
export interface NewClip {
  insert: Pick<InsertEdit, "tag" | "jsx" | "props"> & { source: string }
  asked: Asked
}

/** What a source becomes in the scene. */
export interface NewClips {
  clips: NewClip[]
  /** What goes into them, once they are there. */
  inside: Edit[]
}

/** Where a range of a source lands. */
export interface Landing {
  /** Seconds of the source. */
  range: Range
  /** Seconds of the scene. */
  time: number
}

/** A range cut to whole frames. A part of one is dropped, as it may lie behind the end of the file. */
export function wholeFrames(range: Range, fps: number): Range {
  const frames = Math.max(1, Math.floor(lengthOf(range) * fps + 1e-6))
  return { start: range.start, end: range.start + frames / fps }
}

/** A file lands as one clip. On an audio lane alone, only its sound does. */
export function fileClip(
  { kind, path }: Pick<SourceFileItem, "kind" | "path">,
  { hasAudio, ...box }: Rect & { hasAudio: boolean },
  lanes: Asked,
  { range, time }: Landing,
): NewClip {
  const isStill = kind === "image"
  const isPicture = kind !== "audio" && lanes.video !== undefined
  const tag = isStill ? "image" : isPicture ? "video" : "audio"
  const props: Props = {
    src: path,
    start: round(time),
    end: round(time + lengthOf(range)),
    ...(!isStill && range.start > 0 && { sourceIn: round(range.start) }),
    ...(isPicture && boxProps(box)),
    ...(tag === "video" && hasAudio && lanes.audio === undefined && { muted: true }),
  }
  const asked: Asked = {
    ...(isPicture && { video: lanes.video }),
    ...(!isStill && hasAudio && lanes.audio !== undefined && { audio: lanes.audio }),
  }
  return { insert: { tag, props, source: pendingAddress() }, asked }
}
