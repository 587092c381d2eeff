// Resolves when everything in a composition plays, from its props and the facts of its media.

import { exactRate } from "../../shared/frame-rate"
import { CONTAINER_TAGS } from "../../shared/source/tags"
import { DEFAULT_DURATION, LONGEST_FILM, snapToFrame, timeProp } from "../../shared/time"
import { transcriptEnd } from "../captions/transcript"
import {
  cutParts,
  frameRateOf,
  isClipPath,
  isCut,
  playbackRate,
  type SceneNode,
  sourceTimeOf,
  timeOf,
} from "../scene/node"
import { followedParts, followTarget } from "./follow"
import { sceneRate, statedRate } from "./frame-rate"
import type { MediaInfo, MediaLookup } from "./media-lookup"
import { type Span, Spans, sequenceDuration } from "./spans"
import { clipStart } from "./sync"

/** Resolves all that `spans` doesn't hold yet. */
export function resolveWorld(stage: SceneNode | undefined, media: MediaLookup, spans = new Spans()): Spans {
  for (const child of stage?.children ?? []) {
    if (child.tag === "scene") resolveScene(child, media, spans)
    else if (!child.isText) resolveNode(child, media, spans)
  }
  return spans
}

function resolveScene(scene: SceneNode, media: MediaLookup, spans: Spans): void {
  const known = spans.get(scene)
  if (known) {
    spans.sceneDuration.set(scene, known.end)
    return
  }
  const stated = statedRate(scene)
  if (stated) takeRate(scene, stated, spans)
  layOut(scene, media, spans)
  // Which footage fills the scene shows once all of it is laid out, and its frames are where cuts land.
  if (!stated && takeRate(scene, sceneRate(scene, spans, media).fps, spans)) layOut(scene, media, spans)
}

/** Puts the times in a scene on frames of that rate; tells whether they were on others. */
function takeRate(scene: SceneNode, rate: number, spans: Spans): boolean {
  const fps = exactRate(rate).value
  if (scene.fps === fps) return false
  scene.fps = fps
  spans.forget(scene)
  return true
}

function layOut(scene: SceneNode, media: MediaLookup, spans: Spans): void {
  const children = scene.nodeChildren().map((child) => resolveNode(child, media, spans))
  let length = 0
  for (const child of children) if (!child.open && child.end < Infinity) length = Math.max(length, child.end)
  length = Math.min(length, LONGEST_FILM)
  settle(scene, children, length, spans)
  resolveClipPaths(scene, length, spans)
  spans.set(scene, newSpan(0, length, 0, 1, 0))
  spans.sceneDuration.set(scene, length)
}

/** Resolves a node and all below it. */
function resolveNode(node: SceneNode, media: MediaLookup, spans: Spans): Span {
  // Nothing in it changed, or captions had their clip resolved before its turn.
  const known = spans.get(node)
  if (known) return known
  const span = spanOf(node, media, spans)
  spans.set(node, span)
  if (!CONTAINER_TAGS.has(node.tag)) resolveInside(node, span, media, spans)
  resolveClipPaths(node, span.end - span.start, spans)
  return span
}

/** What stands in a box goes by the box's clock, and never makes it last longer. */
function resolveInside(box: SceneNode, span: Span, media: MediaLookup, spans: Spans): void {
  // A page has children of its own kind.
  if (box.tag === "html" || box.children.length === 0) return
  // The words of a text in a text are the outer one's.
  const clips = box.nodeChildren().filter((child) => box.tag !== "text" || child.tag !== "text")
  const children = clips.map((child) => resolveNode(child, media, spans))
  settle(box, children, (span.end - span.origin) * span.rate, spans)
}

function spanOf(node: SceneNode, media: MediaLookup, spans: Spans): Span {
  const { tag, props } = node
  if (tag === "captions") return captionsSpan(node, media, spans)
  if (tag === "lottie") return lottieSpan(node, media)
  if (tag === "video" || tag === "audio") {
    const { start, isMeasured } = clipStart(node, media, spans)
    const span = footageSpan(node, infoOf(node, media), start)
    if (!isMeasured) span.pending = true
    return span
  }
  if (props.syncTo !== undefined && props.syncTo !== null) {
    const sentence = `syncTo works on <video> and <audio>, which have sound to compare, not on <${tag}>.`
    spans.report(node, `${sentence} Set start instead.`)
  }
  if (tag === "group" || tag === "sequence") return containerSpan(node, media, spans)
  if (tag === "image") {
    const info = infoOf(node, media)
    if (info?.frames) return footageSpan(node, info, timeOf(node, "start") ?? 0)
  }
  const trim = trimOf(node)
  const { start = 0, rate } = trim
  const end = trim.end ?? trimmedEnd(trim, start)
  const span = newSpan(start, end ?? start + DEFAULT_DURATION, start, rate, tag === "image" ? trim.sourceIn : 0)
  if (end === undefined) span.defaulted = true
  return span
}

/** A container starts with its first child and ends with its last; it is its `start` that their clock starts at. */
function containerSpan(node: SceneNode, media: MediaLookup, spans: Spans): Span {
  const { start: origin = 0, end, rate } = trimOf(node)
  const children = node.nodeChildren().map((child) => resolveNode(child, media, spans))
  let first = Infinity
  let last = -Infinity
  for (const child of children) {
    first = Math.min(first, child.start)
    if (!child.open) last = Math.max(last, child.end)
  }
  if (first === Infinity) {
    const span = newSpan(origin, end ?? origin + DEFAULT_DURATION, origin, rate, 0)
    if (end === undefined) span.defaulted = true
    settle(node, children, 0, spans)
    return span
  }
  if (last === -Infinity) last = first + DEFAULT_DURATION
  const span = newSpan(origin + first / rate, end ?? origin + last / rate, origin, rate, 0)
  settle(node, children, (span.end - origin) * rate, spans)
  return span
}

/** What plays a file lasts until whatever ends first: its `end`, its trim or the file. */
function footageSpan(node: SceneNode, info: MediaInfo | undefined, start: number): Span {
  const trim = trimOf(node)
  const { sourceIn, rate } = trim
  const length = fileLength(node, info)
  let end = Math.min(trim.end ?? Infinity, trimmedEnd(trim, start) ?? Infinity)
  if (length !== undefined) end = Math.min(end, start + (length - sourceIn) / rate)
  const span = newSpan(start, end < Infinity ? end : start + DEFAULT_DURATION, start, rate, sourceIn)
  if (!info) span.pending = true
  return span
}

function fileLength(node: SceneNode, info: MediaInfo | undefined): number | undefined {
  if (Number.isFinite(info?.duration)) return info?.duration
  return info?.frames ? sequenceDuration(info.frames, node.props.frameRate, frameRateOf(node)) : undefined
}

/** An animation holds its last picture up to an `end` past it, and one that loops lasts as long as what holds it. */
function lottieSpan(node: SceneNode, media: MediaLookup): Span {
  const trim = trimOf(node)
  const { start = 0, sourceIn, rate } = trim
  const info = infoOf(node, media)
  const open = Boolean(node.props.loop) && trim.end === undefined
  const fileEnd = () =>
    info?.duration === undefined
      ? DEFAULT_DURATION
      : Math.max(0, snapToFrame(info.duration, frameRateOf(node)) - sourceIn) / rate
  const end = open ? Infinity : (trim.end ?? trimmedEnd(trim, start) ?? start + fileEnd())
  const span = newSpan(start, end, start, rate, sourceIn)
  if (open) span.open = true
  if (!info) span.pending = true
  return span
}

function captionsSpan(node: SceneNode, media: MediaLookup, spans: Spans): Span {
  const trim = trimOf(node)
  const { start = 0, sourceIn, rate } = trim
  if (node.props.follow !== undefined && node.props.follow !== null) {
    const clip = followTarget(node)
    if (typeof clip === "string") spans.report(node, clip)
    else {
      const followed = followedParts(clip, isCut(clip) ? undefined : resolveNode(clip, media, spans))
      const from = followed?.parts[0]?.start
      if (followed && from !== undefined) {
        spans.followed.set(node, followed)
        return newSpan(from, followed.parts.at(-1)!.end, from, 1, 0)
      }
    }
    return newSpan(start, start, start, 1, 0)
  }
  const end = trim.end ?? trimmedEnd(trim, start)
  if (end !== undefined) return newSpan(start, end, start, rate, sourceIn)
  const transcript = media.transcript?.(node)
  if (transcript) {
    const lastWord = snapToFrame(transcriptEnd(transcript), frameRateOf(node))
    return newSpan(start, start + (lastWord - sourceIn) / rate, start, rate, sourceIn)
  }
  return { ...newSpan(start, Infinity, start, rate, sourceIn), open: true }
}

/** Ends the children that only their holder can end, and gives its cut clips the time that their parts cover. */
function settle(holder: SceneNode, children: readonly Span[], end: number, spans: Spans): void {
  for (const child of children) if (child.open) child.end = Math.max(child.start, end)
  for (const clip of holder.children) if (isCut(clip)) spans.set(clip, cutSpan(clip, spans))
}

/** A cut clip has no row of its own, but tools that name it find it where its parts are. */
function cutSpan(clip: SceneNode, spans: Spans): Span {
  const origin = timeOf(clip, "start") ?? 0
  const parts = cutParts(clip)
  const first = parts[0] && spans.get(parts[0])
  const last = parts.at(-1) && spans.get(parts.at(-1)!)
  return newSpan(first?.start ?? origin, last?.end ?? origin, origin, playbackRate(clip), first?.sourceIn ?? 0)
}

/** The windows of the rects that clip a holder, counted from the holder's start. */
function resolveClipPaths(holder: SceneNode, length: number, spans: Spans): void {
  for (const child of holder.children) {
    if (!isClipPath(child)) continue
    const { start = 0, end, sourceIn, sourceOut } = trimOf(child)
    const trimmed = sourceOut === undefined ? length : start + sourceOut - sourceIn
    spans.set(child, newSpan(start, end ?? trimmed, start, 1, 0))
  }
}

type Trim = { start?: number; end?: number; sourceIn: number; sourceOut?: number; rate: number }

function trimOf(node: SceneNode): Trim {
  const { props } = node
  const fps = frameRateOf(node)
  return {
    start: timeProp(props.start, fps),
    end: timeProp(props.end, fps),
    sourceIn: sourceTimeOf(node, "sourceIn") ?? 0,
    sourceOut: sourceTimeOf(node, "sourceOut"),
    rate: playbackRate(node),
  }
}

function trimmedEnd({ sourceIn, sourceOut, rate }: Trim, start: number): number | undefined {
  return sourceOut === undefined ? undefined : start + (sourceOut - sourceIn) / rate
}

function infoOf(node: SceneNode, media: MediaLookup): MediaInfo | undefined {
  const { src } = node.props
  return typeof src === "string" ? media.info(src, node) : undefined
}

/** However odd the props, nothing ends before it starts. */
function newSpan(start: number, end: number, origin: number, rate: number, sourceIn: number): Span {
  return { start, end: Math.max(start, end), origin, rate, sourceIn }
}
