// Timing that is valid but seldom meant, as sentences that say what happens and what to write instead.

import { round } from "../../shared/numbers"
import { DEFAULT_DURATION, timeProp } from "../../shared/time"
import { keepRanges } from "../scene/keep"
import { CutPart, frameRateOf, isClipPath, isCut, type SceneNode } from "../scene/node"
import type { Span } from "./spans"

/** How far beside a stretch of source a key still belongs to it. */
const NEAR = 1 / 60

/** An element with a `duration`, which only animations and markers have. `length` is how long it really lasts. */
export function strayDuration({ tag, props: { duration } }: SceneNode, length: number): string | null {
  if (duration === undefined || duration === null || tag === "animation" || tag === "marker") return null
  const said = typeof duration === "number" || typeof duration === "string" ? `duration={${duration}}` : "duration"
  const opening = `<${tag}> has no duration prop, so ${said} does nothing`
  if (tag !== "scene") return `${opening}. Set end (start + length) instead.`
  const lasts = `a scene lasts until its last child ends (${round(length)} s here)`
  return `${opening}: ${lasts}. Give the children an end, or set workarea={[start, end]} to capture and export part of it.`
}

/** An element that nothing ended. `sets` says whether what holds it ends with it, and so grew with it. */
export function defaultLength({ tag }: SceneNode, span: Span, sets: boolean): string | null {
  if (!span.defaulted) return null
  const effect = sets ? "and lengthens what holds it" : "and stops there, before what holds it ends"
  const runs = `it runs the default ${DEFAULT_DURATION} s (to ${round(span.end)} s)`
  return `<${tag}> has no end, so ${runs} ${effect}. Give it end={…}.`
}

/** Keyframes of a trimmed or retimed clip that are counted on the wrong one of its two clocks. */
export function clipTimeKeyframes(node: SceneNode, span: Span): string | null {
  return node instanceof CutPart ? cutKeyframes(node) : (trimmedKeyframes(node, span) ?? clipPathKeyframes(node, span))
}

function trimmedKeyframes(node: SceneNode, { start, end, sourceIn: from, rate }: Span): string | null {
  if (from === 0 && rate === 1) return null
  const to = from + (end - start) * rate
  const isPlayed = (time: number) => time >= from - NEAR && time <= to + NEAR
  const fromClip = (time: number) => from + time * rate
  const found = keyTimes(node).find(({ times }) => !times.every(isPlayed) && times.every((t) => isPlayed(fromClip(t))))
  if (!found) return null
  return (
    `Keyframes on ${found.property} of this <${node.tag}> sit at ${list(found.times)} s, but keyframe times are source ` +
    `time and this clip plays source ${round(from)} to ${round(to)} s, so part of the animation never shows. Counted ` +
    `from the clip's start they would be ${list(found.times.map(fromClip))}: add sourceIn` +
    `${rate === 1 ? "" : " and scale by playbackRate"}.`
  )
}

/** What clips a clip counts from the clip's start, whatever the clip plays of its file. */
function clipPathKeyframes(node: SceneNode, { start, end, sourceIn: from, rate }: Span): string | null {
  if (from === 0 && rate === 1) return null
  const isPlayed = (time: number) => time >= -NEAR && time <= end - start + NEAR
  const fromSource = (time: number) => (time - from) / rate
  // Who counts by the file begins with the clip's first moment in it, or comes out behind the clip's end.
  const isOfSource = (times: readonly number[]) =>
    (from > 0 && Math.abs(Math.min(...times) - from) <= NEAR) || !times.every(isPlayed)
  const found = node.children
    .filter(isClipPath)
    .flatMap(keyTimes)
    .find(({ times }) => isOfSource(times) && times.every((time) => isPlayed(fromSource(time))))
  if (!found) return null
  return (
    `Keyframes on ${found.property} of the clipPath in this <${node.tag}> sit at ${list(found.times)} s, counted from ` +
    `the clip's start. If these are times of its file, which the clip plays from ${round(from)} s, write ` +
    `${list(found.times.map(fromSource))}.`
  )
}

/** A cut clip's keyframes play in whichever range holds them, so only keys that no range holds are a mistake. */
function cutKeyframes(part: CutPart): string | null {
  const { ranges } = keepRanges(part.cut.props.keep, frameRateOf(part))
  // Said once, on the first part.
  if (part.index !== ranges[0]?.index) return null
  const isPlayed = (time: number) =>
    ranges.some(({ sourceIn, sourceOut }) => time >= sourceIn - NEAR && time <= sourceOut + NEAR)
  const found = keyTimes(part).find(({ times }) => !times.some(isPlayed))
  if (!found) return null
  return (
    `Keyframes on ${found.property} of this cut clip sit at ${list(found.times)} s of its file, which the cut never ` +
    "plays, so the animation never shows. Keyframe times are the file's seconds: put them inside a kept range."
  )
}

/** The key times of each track that runs on the node's clock: its own, and those of its paints and styles. */
function keyTimes(node: SceneNode): { property: string; times: number[] }[] {
  const found: { property: string; times: number[] }[] = []
  const fps = frameRateOf(node)
  const ownClocks = new Set(node.nodeChildren())
  const visit = (child: SceneNode) => {
    if (child.isText || child.tag === "keyframe" || ownClocks.has(child) || isCut(child) || isClipPath(child)) return
    if (child.tag !== "keyframeTrack") {
      child.children.forEach(visit)
      return
    }
    const { property } = child.props
    const times = child.childrenOf("keyframe").map((key) => timeProp(key.props.time, fps))
    if (times.length === 0 || !times.every((time) => time !== undefined)) return
    found.push({ property: typeof property === "string" && property ? property : "a prop", times })
  }
  node.children.forEach(visit)
  return found
}

const list = (times: readonly number[]) => times.map((time) => round(time)).join(", ")
