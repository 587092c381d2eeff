// Walks an element and all that it holds, as it plays, and notes what is valid but won't come out as it was meant.

import { clipBehind } from "../../../runtime/draw/transitions"
import { gradeProblems } from "../../../runtime/grade/problems"
import { frameRateOf, type SceneNode } from "../../../runtime/scene/node"
import { GPU_PAINT_TAGS } from "../../../runtime/shader/gpu-paints"
import { clipTimeKeyframes, defaultLength, strayDuration } from "../../../runtime/timing/findings"
import { clockInside, type SceneClock, sceneTime } from "../../../runtime/timing/scene-clock"
import type { Span, Spans } from "../../../runtime/timing/spans"
import type { Lack } from "../../../shared/export/offline"
import { isRecord } from "../../../shared/is-record"
import { round } from "../../../shared/numbers"
import { COMPOSITION_TAGS, CONTAINER_TAGS, MEDIA_TAGS, PAINT_TAGS, VISUAL_TAGS } from "../../../shared/source/tags"
import { nearest } from "../../../shared/text/nearest"
import { EDGE } from "../../../shared/time"
import type { Range } from "../../../shared/worker/findings"
import { filesOf } from "../../host/media/named-files"
import { error, type Finding, rounded, warning } from "./finding"

const TAGS: ReadonlySet<string> = new Set(COMPOSITION_TAGS)

/** What people call a kind of element, where its tag says something else. */
const KIND: ReadonlyMap<string, string> = new Map([
  ["rect", "shape"],
  ["captions", "caption"],
  ["adjustmentLayer", "adjustment-layer"],
])

export interface SurveyedMedia {
  errors: ReadonlyMap<string, string>
  warnings: ReadonlyMap<string, readonly string[]>
  lacksOf(element: SceneNode): readonly Lack[]
  generations: readonly { element?: string; state: string; error?: string }[]
}

export interface Survey {
  /** Elements below the root, all and by kind, and how deep they go. */
  nodes: number
  byKind: Record<string, number>
  depth: number
  findings: Finding[]
  /** When something is on screen, on the clock of the window. */
  covered: Range[]
  /** When there are words on it that lie over a picture, or over none. */
  captioned: Range[]
  hasSound: boolean
  /** Shaders and grades, which only the GPU can judge. */
  gpuPaints: SceneNode[]
}

/**
 * `clock` is the one that the root's span is on, and `window` the time that is looked at. The tree shows the scene's
 * first moment, so that `isFadingIn` has to tell what code will show later.
 */
export function survey(
  roots: readonly SceneNode[],
  rootDepth: number,
  clock: SceneClock,
  window: Range,
  spans: Spans,
  media: SurveyedMedia,
  isFadingIn: (node: SceneNode) => boolean = () => false,
): Survey {
  const found: Survey = {
    nodes: 0,
    byKind: {},
    depth: 0,
    findings: [],
    covered: [],
    captioned: [],
    hasSound: false,
    gpuPaints: [],
  }
  const visit = (node: SceneNode, depth: number, clock: SceneClock, window: Range) => {
    const span = spans.get(node)
    if (!span) return
    const plays = { start: sceneTime(clock, span.start), end: sceneTime(clock, span.end) }
    const shown = { start: Math.max(plays.start, window.start), end: Math.min(plays.end, window.end) }
    found.findings.push(...paintFindings(node))
    found.gpuPaints.push(...gpuPaintsOf(node))
    if (depth > 0) {
      const kind = KIND.get(node.tag) ?? node.tag
      found.nodes++
      found.byKind[kind] = (found.byKind[kind] ?? 0) + 1
      found.depth = Math.max(found.depth, depth)
      found.findings.push(...timingFindings(node, span, plays, shown, window))
    }
    const isTransparent = isFaded(node) && !isFadingIn(node)
    found.findings.push(...lookFindings(node, isTransparent), ...sourceFindings(node, media))
    if (node.tag === "sequence") found.findings.push(...idleTransitions(node.nodeChildren(), spans))
    if (node.props.hidden || (isTransparent && tracksOf(node).length === 0)) return

    if (VISUAL_TAGS.has(node.tag) && shown.end > shown.start) {
      found[node.tag === "captions" ? "captioned" : "covered"].push(shown)
    }
    if (MEDIA_TAGS.has(node.tag) && !node.props.muted) found.hasSound = true
    const inside = clockInside(clock, span)
    for (const child of node.nodeChildren()) visit(child, depth + 1, inside, shown)
  }
  for (const root of roots) visit(root, rootDepth, clock, window)
  return found
}

const gpuPaintsOf = ({ children }: SceneNode) =>
  children.filter(({ tag, props }) => GPU_PAINT_TAGS.has(tag) && !props.hidden)

function paintFindings(node: SceneNode): Finding[] {
  const paints = gpuPaintsOf(node)
  const grades = paints.filter(({ tag }) => tag === "colorGrade")
  const isProcessed = node.tag === "scene" || VISUAL_TAGS.has(node.tag)
  return [
    ...grades.flatMap((grade) => gradeProblems(grade.props).map((problem) => warning("grade-warning", problem, grade))),
    ...(isProcessed ? [] : paints.map((paint) => notDrawn(paint, node))),
    ...node.childrenOf("textRange").flatMap((range) => gpuPaintsOf(range).map((paint) => notDrawn(paint, range))),
  ]
}

function notDrawn(paint: SceneNode, holder: SceneNode): Finding {
  const sentence = `A <${paint.tag}> directly inside <${holder.tag}> is not drawn; move it to the element it should process`
  return warning("shader-error", sentence, holder)
}

function timingFindings(node: SceneNode, span: Span, plays: Range, shown: Range, window: Range): Finding[] {
  const isWithin = plays.end <= window.end + EDGE
  const sentences = [
    strayDuration(node, span.end - span.start),
    isWithin ? defaultLength(node, span, window.end - plays.end < 1 / frameRateOf(node)) : null,
    clipTimeKeyframes(node, span),
  ]
  return [
    ...unplayed(node, span, plays, shown),
    ...sentences.flatMap((sentence) => (sentence ? warning("timing-warning", sentence, node) : [])),
  ]
}

/** What has no time to play in. */
function unplayed(node: SceneNode, span: Span, plays: Range, shown: Range): Finding[] {
  const frame = 1 / frameRateOf(node)
  const length = plays.end - plays.start
  if (node.tag === "audio" && length <= EDGE) {
    const sentence = `<audio> is shorter than half a frame, so it is dropped and nobody hears it. Give it an end of at least a frame (${round(frame)} s) after its start`
    return [warning("zero-duration", sentence, node)]
  }
  // A container plays from its first child on: one that starts behind the container's end is told of by itself.
  if (CONTAINER_TAGS.has(node.tag) && length <= 0 && span.end > span.origin) return []
  if (node.tag !== "audio" && length < frame - 1e-9) {
    return [warning("zero-duration", `<${node.tag}> spans no frames`, node)]
  }
  if (shown.end > shown.start) return []
  const sentence = `<${node.tag}> is scheduled entirely outside the window its parents play`
  return [{ ...warning("never-visible", sentence, node), ranges: [rounded(plays)] }]
}

/** Transitions between clips that don't meet. One behind the last clip may wait for the next. */
function idleTransitions(clips: readonly SceneNode[], spans: Spans): Finding[] {
  const shown = clips.filter(({ tag, props }) => !props.hidden && (VISUAL_TAGS.has(tag) || CONTAINER_TAGS.has(tag)))
  return shown.flatMap((clip) => {
    const { start, end } = spans.get(clip) ?? { start: 0, end: 0 }
    const later = shown.map((other) => spans.get(other)?.start ?? start).filter((other) => other > start)
    if (!isRecord(clip.props.transition) || later.length === 0 || clipBehind(clip, clips, spans)) return []
    const places = `the next clip starts at ${round(Math.min(...later))} s, and this one ends at ${round(end)} s`
    return warning("timing-warning", `The transition of this <${clip.tag}> never plays: ${places}`, clip)
  })
}

function lookFindings(node: SceneNode, isTransparent: boolean): Finding[] {
  if (!TAGS.has(node.tag) && node.parent && TAGS.has(node.parent.tag)) {
    const meant = nearest(node.tag, COMPOSITION_TAGS)
    const help = meant ? `Did you mean <${meant}>?` : "Markup such as <svg> goes inside an <html>"
    return [warning("never-visible", `There is no element <${node.tag}>, so it draws nothing. ${help}`, node)]
  }
  if (lacksColor(node)) {
    return [warning("transparent", "<text> has no color, so nobody sees its words. Give it one, or a paint", node)]
  }
  return isTransparent ? [warning("transparent", `<${node.tag}> has opacity 0`, node)] : []
}

/** Whether a text's words have nothing to be drawn with. */
function lacksColor(node: SceneNode): boolean {
  const isColored = ({ props, children }: SceneNode) =>
    Boolean(props.color || props.fill) ||
    children.some(({ tag, props }) => INK_TAGS.has(tag) || props.property === "color" || props.property === "fill")
  return (
    node.tag === "text" && /\S/.test(node.textContent()) && ![node, ...node.childrenOf("textRange")].some(isColored)
  )
}

const INK_TAGS: ReadonlySet<string> = new Set([...PAINT_TAGS, "stroke", "shadow"])

/** Whether an element can't be seen, and no keyframe changes that. */
export function isFaded(node: SceneNode): boolean {
  return node.props.opacity === 0 && !tracksOf(node).some(({ props }) => props.property === "opacity")
}

function sourceFindings(node: SceneNode, media: SurveyedMedia): Finding[] {
  const { errors, warnings, generations } = media
  const { src } = node.props
  const findings = filesOf(node).flatMap((src) => {
    const failure = errors.get(src)
    return failure === undefined ? [] : [error("source-error", `${src}: ${failure}`, node)]
  })
  for (const sentence of (typeof src === "string" && warnings.get(src)) || []) {
    findings.push(warning("source-warning", `${src}: ${sentence}`, node))
  }
  for (const { kind, reason } of media.lacksOf(node)) {
    if (kind !== "captions") findings.push(error("source-error", reason, node))
  }
  const generation = node.tag === "captions" ? generations.find(({ element }) => element === node.source) : undefined
  if (generation?.state === "failed") {
    findings.push(error("source-error", generation.error ?? "The captions could not be made.", node))
  }
  return findings
}

const tracksOf = (node: SceneNode) => node.childrenOf("keyframeTrack")
