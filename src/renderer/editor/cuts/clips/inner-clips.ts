// What is in a group goes by the group's clock, which starts with it. When the group starts later, its clips have to go on
// as they did.

import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import type { Span } from "../../../../runtime/timing/spans"
import { round } from "../../../../shared/numbers"
import type { Address, Props } from "../../../../shared/source/edits"
import { CONTAINER_TAGS } from "../../../../shared/source/tags"
import { captionsOf } from "./captions-of"
import { innerTimes } from "./inner-times"
import { type InnerClip, NEAR, near } from "./timed"

export interface InnerReader {
  span(node: SceneNode): Span | undefined
  /** Whether the node's `sourceIn` picks what plays. */
  slips(node: SceneNode): boolean
}

/** The clips in a group; nothing when some can't be trimmed there, as those of a loop and the parts of a cut clip. */
export function innerClips(holder: SceneNode, reader: InnerReader): InnerClip[] | undefined {
  const clips: InnerClip[] = []
  for (const node of holder.nodeChildren()) {
    if (node instanceof CutPart || node.source === undefined || node.keyed) return undefined
    const span = reader.span(node)
    // Captions that follow a clip have their times from it.
    if (!span || (node.tag === "captions" && node.props.follow != null)) continue
    const inner = CONTAINER_TAGS.has(node.tag) ? innerClips(node, reader) : []
    if (!inner) return undefined
    clips.push({
      source: node.source,
      start: span.start,
      end: span.end,
      hasEnd: "end" in node.props,
      rate: span.rate || 1,
      sourceIn: reader.slips(node) ? span.sourceIn : undefined,
      keys: reader.slips(node) ? [] : innerTimes(node),
      lead: span.start - span.origin,
      inner,
      captions: captionsOf(node).map(({ source }) => source!),
      entrances: node
        .childrenOf("animation")
        .flatMap(({ source, props }) => (props.phase === "out" ? [] : (source ?? []))),
    })
  }
  return clips
}

export interface InnerChanges {
  props: [Address, Props][]
  removed: Address[]
  /** The animations of clips that have come in by then. */
  entrances: Address[]
}

/** What has to change in a group whose start skips `by` seconds of its clock. `last` is where the group ends on it. */
export function skippedInside(clips: readonly InnerClip[], by: number, last = Infinity): InnerChanges {
  const changes: InnerChanges = { props: [], removed: [], entrances: [] }
  const first = Math.min(...clips.map(({ start }) => start))
  for (const clip of clips) {
    const { source, start, end, rate } = clip
    if (end - by <= first + NEAR) {
      changes.removed.push(source, ...clip.captions)
      continue
    }
    const isCut = near(start, first) || start - by < first
    const skipped = isCut ? Math.max((first - start + by) * rate, -(clip.sourceIn ?? Infinity)) : 0
    const props = timesAfter(clip, by, skipped, last)
    if (Object.keys(props).length > 0) changes.props.push([source, props])
    if (skipped === 0) continue
    for (const key of clip.keys) changes.props.push([key.source, { [key.prop]: round(key.time - skipped) }])
    changes.entrances.push(...clip.entrances)
    const inside = skippedInside(clip.inner, skipped, clip.lead + (end - start) * rate)
    changes.props.push(...inside.props)
    changes.removed.push(...inside.removed)
    changes.entrances.push(...inside.entrances)
  }
  return changes
}

/** Times that stay as they are keep their words. */
function timesAfter({ lead, ...clip }: InnerClip, by: number, skipped: number, last: number): Props {
  const start = clip.start - by + skipped / clip.rate
  const end = round(clip.end - by)
  // Without an end of its own it would now last longer, where nothing else ends it.
  const isEndless = !clip.hasEnd && clip.sourceIn === undefined && clip.inner.length === 0 && clip.end < last - NEAR
  return {
    ...(!near(start, clip.start) && { start: round(start - lead) || undefined }),
    ...((clip.hasEnd || (isEndless && skipped !== 0)) && { end }),
    ...(clip.sourceIn !== undefined && skipped !== 0 && { sourceIn: round(clip.sourceIn + skipped) }),
  }
}
