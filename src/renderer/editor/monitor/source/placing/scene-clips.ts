// A scene lands in another one as a nest, which is one clip, or as clips of their own. Either way its elements are copied,
// each cut to the range.

import { frameSize } from "../../../../../runtime/scene/frame-size"
import type { SceneNode } from "../../../../../runtime/scene/node"
import type { Span } from "../../../../../runtime/timing/spans"
import { round } from "../../../../../shared/numbers"
import { addressOf, fileOf, idOf, pendingAddress } from "../../../../../shared/source/address"
import type { Edit, Props } from "../../../../../shared/source/edits"
import { CONTAINER_TAGS, SLIP_TAGS } from "../../../../../shared/source/tags"
import { innerTimes } from "../../../cuts/clips/inner-times"
import { lengthOf, NEAR, type Range } from "../../../cuts/clips/timed"
import { reIds } from "../../../elements/element-ids"
import type { Asked } from "../../../lanes/landing/paste-lanes"
import type { Landing, NewClip, NewClips } from "./new-clips"

/** An element of the scene that is put into another one. */
export interface SourceChild {
  node: SceneNode
  /** Its source text. */
  jsx: string
  span: Span
  /** The lanes that it lies on in its own scene. */
  own: Asked
}

export interface SceneSource {
  name: string
  scene: SceneNode
  children: readonly SourceChild[]
}

export interface SceneLanding extends Landing {
  /** The lanes that its first lanes go to. */
  lanes: Asked
  isNest: boolean
  /** The scene that it goes into. */
  into: string
}

export const CUT_CONTAINER =
  "A group or sequence crosses the In mark, so it cannot be cut there. Move the In mark to before or after it."

interface ChildTimes {
  start: number
  end: number
  sourceIn?: number
}

/** When an element plays in its new place; nothing for one outside of the range, and a sentence for one that can't be cut. */
export function childInRange(
  tag: string,
  { start, end, sourceIn, rate }: Pick<Span, "start" | "end" | "sourceIn" | "rate">,
  range: Range,
  origin: number,
): ChildTimes | string | undefined {
  if (end <= range.start + NEAR || start >= range.end - NEAR) return undefined
  const cut = Math.max(0, range.start - start)
  if (cut > NEAR && CONTAINER_TAGS.has(tag)) return CUT_CONTAINER
  const placed = (time: number) => round(time - range.start + origin)
  return {
    start: placed(Math.max(start, range.start)),
    end: placed(Math.min(end, range.end)),
    ...(cut > NEAR && SLIP_TAGS.has(tag) && { sourceIn: round(sourceIn + cut * (rate || 1)) }),
  }
}

/** Counted from the lane that the source's first lane is patched to. */
export const laneFrom = (patch: number | undefined, own: number | undefined) =>
  patch === undefined || own === undefined ? undefined : patch + own - 1

interface Copy extends SourceChild {
  times: ChildTimes
  fresh: string
}

export function sceneClips(source: SceneSource, landing: SceneLanding): NewClips | { error: string } {
  const { range, time, isNest, lanes, into } = landing
  const kept: (SourceChild & { times: ChildTimes })[] = []
  for (const child of source.children) {
    const times = childInRange(child.node.tag, child.span, range, isNest ? 0 : time)
    if (typeof times === "string") return { error: times }
    if (times) kept.push({ ...child, times })
  }
  const { snippets, map } = reIds(kept.map(({ jsx }) => jsx))
  const copies = kept.map((child, i): Copy => ({ ...child, fresh: snippets[i]! }))
  const keys = copies.flatMap((copy) =>
    movedKeys(copy, range, (id) => map.get(id) && addressOf(fileOf(into), map.get(id)!)),
  )
  if (isNest) return nest(source, copies, landing, keys, map)
  const clips = copies.flatMap((copy) => clipOf(copy, lanes, map) ?? [])
  return { clips, inside: keys }
}

/** What a copy says otherwise than its element. What it takes its times from may not have come along. */
function copiedProps({ node: { props }, times }: Copy, copied: ReadonlyMap<string, string>): Props {
  const isLost = (name: "follow" | "syncTo") => props[name] != null && !copied.has(String(props[name]))
  if (props.follow != null && !isLost("follow")) return {}
  return {
    ...times,
    ...(isLost("follow") && { follow: undefined }),
    ...(isLost("syncTo") && { syncTo: undefined }),
  }
}

function clipOf(copy: Copy, lanes: Asked, copied: ReadonlyMap<string, string>): NewClip | undefined {
  const { node, own, fresh, span, times } = copy
  const [video, audio] = [laneFrom(lanes.video, own.video), laneFrom(lanes.audio, own.audio)]
  if (video === undefined && audio === undefined) return undefined
  const source = pendingAddress()
  const asked: Asked = { ...(video !== undefined && { video }), ...(audio !== undefined && { audio }) }
  if (node.tag !== "video") return { insert: { jsx: fresh, props: copiedProps(copy, copied), source }, asked }
  if (video === undefined) {
    // Its sound alone must not bring the picture along.
    const { src, volume, pan, muted, playbackRate } = node.props
    const heard = { src, volume, pan, muted, playbackRate, sourceIn: round(span.sourceIn), ...times }
    return { insert: { tag: "audio", props: heard, source }, asked }
  }
  const isSilenced = own.audio !== undefined && audio === undefined
  const props = { ...copiedProps(copy, copied), ...(isSilenced && { muted: true }) }
  return { insert: { jsx: fresh, props, source }, asked }
}

function nest(
  { name, scene }: SceneSource,
  copies: readonly Copy[],
  { range, time, lanes }: SceneLanding,
  keys: readonly Edit[],
  copied: ReadonlyMap<string, string>,
): NewClips {
  if (copies.length === 0) return { clips: [], inside: [] }
  const parent = pendingAddress()
  const length = lengthOf(range)
  const { fill } = scene.props
  // The scene's own ground is no child of it.
  const ground: Edit[] = fill
    ? [
        {
          kind: "insert",
          parent,
          tag: "rect",
          props: { x: 0, y: 0, ...frameSize(scene), fill, start: 0, end: round(length) },
        },
      ]
    : []
  const inside = copies.map((copy): Edit => {
    return { kind: "insert", parent, jsx: copy.fresh, props: copiedProps(copy, copied) }
  })
  const props = { name, start: round(time), end: round(time + length) }
  return {
    clips: [{ insert: { tag: "group", props, source: parent }, asked: { video: lanes.video } }],
    inside: [...ground, ...inside, ...keys],
  }
}

/** Times that count from an element's head go along when that is cut off, or its motion would start over there. */
function movedKeys({ node, span }: Copy, { start }: Range, copyOf: (id: string) => string | undefined): Edit[] {
  const cut = start - span.start
  if (cut <= NEAR || SLIP_TAGS.has(node.tag)) return []
  return innerTimes(node).flatMap(({ source, prop, time }): Edit[] => {
    const own = copyOf(idOf(source))
    return own ? [{ kind: "set", source: own, props: { [prop]: round(time - cut * (span.rate || 1)) } }] : []
  })
}
