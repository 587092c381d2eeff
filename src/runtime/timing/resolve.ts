// Resolves when everything in a composition plays, from its props and the facts of its media.

import { exactRate } from "../../shared/frame-rate"
import { CONTAINER_TAGS } from "../../shared/source/tags"
import { DEFAULT_DURATION, LATE_FRAME_S, LONGEST_FILM } from "../../shared/time"
import { transcriptEnd } from "../captions/transcript"
import { CutPart, cutParts, frameRateOf, isClipPath, isCut, playbackRate, type SceneNode, timeOf } from "../scene/node"
import { joinCuts } from "./cuts"
import { followedParts, followTarget } from "./follow"
import { sceneRate, statedRate } from "./frame-rate"
import type { MediaInfo, MediaLookup } from "./media-lookup"
import { alignRecordings } from "./recordings"
import { type Span, Spans, sequenceDuration, type Written } from "./spans"
import { clipHead } from "./sync"
import { type Head, headOf, onFrame, sourceInOf, trimmedEnd, trimOf } from "./trim"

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
  const children = resolveClips(scene.nodeChildren(), media, spans)
  let length = 0
  for (const child of children) if (!child.open && child.end < Infinity) length = Math.max(length, child.end)
  length = Math.min(length, LONGEST_FILM)
  settle(scene, children, length, spans)
  resolveClipPaths(scene, length, spans)
  spans.set(scene, newSpan(0, length, 0, 1, 0))
  spans.sceneDuration.set(scene, length)
}

/** Resolves what plays on one clock. */
function resolveClips(clips: readonly SceneNode[], media: MediaLookup, spans: Spans): Span[] {
  const resolved = clips.map((clip) => resolveNode(clip, media, spans))
  joinCuts(clips, spans)
  alignRecordings(clips, spans)
  return resolved
}

/** Resolves a node and all below it. */
function resolveNode(node: SceneNode, media: MediaLookup, spans: Spans): Span {
  // Nothing in it changed, or captions had their clip resolved before its turn.
  const known = spans.get(node)
  if (known) return known
  const span = spanOf(node, media, spans)
  spans.set(node, span)
  if (!CONTAINER_TAGS.has(node.tag)) resolveInside(node, span, media, spans)
  if (!(node instanceof CutPart)) resolveClipPaths(node, span.end - span.start, spans)
  return span
}

/** What stands in a box goes by the box's clock, and never makes it last longer. */
function resolveInside(box: SceneNode, span: Span, media: MediaLookup, spans: Spans): void {
  // A page has children of its own kind.
  if (box.tag === "html" || box.children.length === 0) return
  // The words of a text in a text are the outer one's.
  const clips = box.nodeChildren().filter((child) => box.tag !== "text" || child.tag !== "text")
  const children = resolveClips(clips, media, spans)
  settle(box, children, (span.end - span.origin) * span.rate, spans)
}

function spanOf(node: SceneNode, media: MediaLookup, spans: Spans): Span {
  const { tag, props } = node
  if (tag === "captions") return captionsSpan(node, media, spans)
  if (tag === "lottie") return lottieSpan(node, media)
  if (tag === "video" || tag === "audio") {
    const head = clipHead(node, media, spans)
    const span = footageSpan(node, infoOf(node, media), head ?? headOf(node))
    if (!head) span.pending = true
    return span
  }
  if (props.syncTo !== undefined && props.syncTo !== null) {
    const sentence = `syncTo works on <video> and <audio>, which have sound to compare, not on <${tag}>.`
    spans.report(node, `${sentence} Set start instead.`)
  }
  if (tag === "group" || tag === "sequence") return containerSpan(node, media, spans)
  if (tag === "image") {
    const info = infoOf(node, media)
    if (info?.frames) return footageSpan(node, info, headOf(node))
  }
  const span = spanByProps(node, DEFAULT_DURATION, tag === "image" ? sourceInOf(node) : 0)
  if (statedEnd(node) === undefined) span.defaulted = true
  return span
}

/** What states no end lasts that many seconds. */
function spanByProps(node: SceneNode, length: number, sourceIn: number): Span {
  const { start: written, rate } = trimOf(node)
  const start = onFrame(node, written)
  const stated = statedEnd(node)
  const end = stated === undefined ? start + length : onFrame(node, stated)
  return newSpan(start, end, start, rate, sourceIn, { start: written, end: stated ?? end })
}

function statedEnd(node: SceneNode): number | undefined {
  const trim = trimOf(node)
  return trim.end ?? trimmedEnd(trim)
}

/** A container starts with its first child and ends with its last; it is its `start` that their clock starts at. */
function containerSpan(node: SceneNode, media: MediaLookup, spans: Spans): Span {
  const { start, end: writtenEnd, rate } = trimOf(node)
  const origin = onFrame(node, start)
  const end = writtenEnd === undefined ? undefined : onFrame(node, writtenEnd)
  const children = resolveClips(node.nodeChildren(), media, spans)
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
  const written = { start: start + first / rate, end: writtenEnd ?? start + last / rate }
  const span = newSpan(origin + first / rate, end ?? origin + last / rate, origin, rate, 0, written)
  settle(node, children, (span.end - origin) * rate, spans)
  return span
}

/** What plays a file lasts until whatever ends first: its `end`, its trim or the file. */
function footageSpan(node: SceneNode, info: MediaInfo | undefined, head: Head): Span {
  const { start, sourceIn, isBetweenFrames } = head
  const trim = { ...trimOf(node), ...(isBetweenFrames && { start }) }
  const cut = Math.min(trim.end ?? Infinity, trimmedEnd(trim) ?? Infinity)
  const length = fileLength(node, info) ?? Infinity
  const fileEnd = (from: number, second: number) => from + (length - second) / trim.rate
  const last = Math.min(isBetweenFrames || cut === Infinity ? cut : onFrame(node, cut), fileEnd(start, sourceIn))
  const end = last < Infinity ? last : start + DEFAULT_DURATION
  const writtenEnd = Math.min(cut, fileEnd(trim.start, trim.sourceIn))
  const span = newSpan(start, end, start, trim.rate, sourceIn, {
    ...trim,
    ...(isBetweenFrames && { sourceIn }),
    end: writtenEnd < Infinity ? writtenEnd : end,
    footage: info?.fps,
  })
  // Of a clip that lies between frames, the nearest picture is on time.
  if (isBetweenFrames && info?.fps) span.pictures = { lead: 0.5 / info.fps - LATE_FRAME_S, from: 0, to: Infinity }
  if (!info) span.pending = true
  if (last === Infinity) span.guessed = true
  return span
}

function fileLength(node: SceneNode, info: MediaInfo | undefined): number | undefined {
  if (Number.isFinite(info?.duration)) return info?.duration
  return info?.frames ? sequenceDuration(info.frames, node.props.frameRate, frameRateOf(node)) : undefined
}

/** An animation holds its last picture up to an `end` past it, and one that loops lasts as long as what holds it. */
function lottieSpan(node: SceneNode, media: MediaLookup): Span {
  const sourceIn = sourceInOf(node)
  const info = infoOf(node, media)
  const { end, rate } = trimOf(node)
  const length =
    info?.duration === undefined ? DEFAULT_DURATION : Math.max(0, onFrame(node, info.duration) - sourceIn) / rate
  const span = spanByProps(node, length, sourceIn)
  if (node.props.loop && end === undefined) Object.assign(span, { end: Infinity, open: true })
  if (!info) span.pending = true
  return span
}

function captionsSpan(node: SceneNode, media: MediaLookup, spans: Spans): Span {
  const { follow } = node.props
  if (follow !== undefined && follow !== null) return followingSpan(node, media, spans)
  const sourceIn = sourceInOf(node)
  const transcript = statedEnd(node) === undefined ? media.transcript?.(node) : undefined
  const length = transcript ? (onFrame(node, transcriptEnd(transcript)) - sourceIn) / playbackRate(node) : Infinity
  const span = spanByProps(node, length, sourceIn)
  if (span.end === Infinity) span.open = true
  return span
}

function followingSpan(captions: SceneNode, media: MediaLookup, spans: Spans): Span {
  const clip = followTarget(captions)
  const start = timeOf(captions, "start") ?? 0
  if (typeof clip === "string") {
    spans.report(captions, clip)
    return newSpan(start, start, start, 1, 0)
  }
  const followed = followedParts(clip, isCut(clip) ? undefined : resolveNode(clip, media, spans))
  const from = followed?.parts[0]?.start
  if (!followed || from === undefined) return newSpan(start, start, start, 1, 0)
  spans.followed.set(captions, followed)
  return newSpan(from, followed.parts.at(-1)!.end, from, 1, 0)
}

/** Ends the children that only their holder can end, and gives its cut clips the time that their parts cover. */
function settle(holder: SceneNode, children: readonly Span[], end: number, spans: Spans): void {
  for (const child of children) if (child.open) child.end = Math.max(child.start, end)
  for (const clip of holder.children) {
    if (!isCut(clip)) continue
    const span = cutSpan(clip, spans)
    spans.set(clip, span)
    resolveClipPaths(clip, span.end - span.start, spans)
  }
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
    const trim = { ...trimOf(child), rate: 1 }
    const start = onFrame(child, trim.start)
    const end = trim.end ?? trimmedEnd(trim)
    spans.set(child, newSpan(start, end === undefined ? length : onFrame(child, end), start, 1, 0))
  }
}

function infoOf(node: SceneNode, media: MediaLookup): MediaInfo | undefined {
  const { src } = node.props
  return typeof src === "string" ? media.info(src, node) : undefined
}

/** However odd the props, nothing ends before it starts. */
function newSpan(
  start: number,
  end: number,
  origin: number,
  rate: number,
  sourceIn: number,
  written: Partial<Written> = {},
): Span {
  const { footage } = written
  const own = { start: written.start ?? start, end: written.end ?? end, sourceIn: written.sourceIn ?? sourceIn }
  return { start, end: Math.max(start, end), origin, rate, sourceIn, written: footage ? { ...own, footage } : own }
}
