// When an element moves, in seconds of its scene.

import { cutWindows, frameRateOf, isCut, type SceneNode, timeOf } from "../../../runtime/scene/node"
import { clockAround, holdersOf, type SceneClock, sceneTime } from "../../../runtime/timing/scene-clock"
import type { Span, Spans } from "../../../runtime/timing/spans"
import { invalidInput } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import { timeProp } from "../../../shared/time"
import type { MotionWindow } from "../../../shared/worker/pictures"

/** An element on its scene's timeline. */
interface Placed {
  node: SceneNode
  /**
   * The span is in the time of whatever holds the element, while start and end below are already
   * in scene seconds. Mixing them goes wrong inside a group with a playback rate.
   */
  span: Span
  clock: SceneClock
  start: number
  end: number
}

/** When the element plays, and the stretches in which it moves, by their start; the first second of one that stays. */
export function motionOf(node: SceneNode, spans: Spans): { start: number; end: number; windows: MotionWindow[] } {
  const placed = place(node, spans)
  const { start, end } = placed
  // Drops windows without length, such as those of keys that share one time or of an animation
  // with duration 0.
  const lasts = (window: MotionWindow) => window.end > window.start
  const moves = [...node.children.flatMap((child) => moveOf(child, placed)), ...transitionOf(placed)].filter(lasts)
  const still = { what: "first second", start, end: Math.min(end, start + 1) }
  // The first second stands in only when nothing moves. An element without any length yields no
  // window at all.
  const windows = moves.length > 0 ? moves : [still].filter(lasts)
  return { start, end, windows: windows.sort((a, b) => a.start - b.start) }
}

function place(node: SceneNode, spans: Spans): Placed {
  const name = node.id ?? node.source
  // Holders are looked at before the element itself, so that the error names the one that is off
  // the timeline.
  const lost = holdersOf(node).find((holder) => !spans.get(holder))
  const data = { advice: "Pass an element that plays in a scene." }
  if (lost) throw invalidInput(`"${name}" is inside a <${lost.tag}> that is not on a timeline`, data)
  const span = spans.get(node)
  if (!span) throw invalidInput(`"${name}" is not on a timeline`, data)
  const clock = clockAround(spans, node)
  return { node, span, clock, start: sceneTime(clock, span.start), end: sceneTime(clock, span.end) }
}

function moveOf(child: SceneNode, placed: Placed): MotionWindow[] {
  const { tag, props } = child
  if (tag === "animation" && !props.hidden) return [animationWindow(child, placed)]
  if (tag !== "keyframeTrack") return []
  const times = child.childrenOf("keyframe").map((key) => sceneTimeOfKey(placed, timeOf(key, "time") ?? 0))
  // A single key has nothing to move to, so it makes no window.
  if (times.length < 2) return []
  return [{ what: `${props.property} keyframes`, start: Math.min(...times), end: Math.max(...times) }]
}

function animationWindow(animation: SceneNode, { clock, start, end }: Placed): MotionWindow {
  const { props } = animation
  // Durations and delays are written in the element's own time; the scale turns them into scene
  // seconds. Unset, they count as 1 and 0.
  const length = (timeOf(animation, "duration") ?? 1) * clock.scale
  const delay = (timeOf(animation, "delay") ?? 0) * clock.scale
  // Ways out are counted back from the end: with end 9, delay 1 and length 1 the window is 7 to 8.
  return props.phase === "out"
    ? { what: `${props.type} out`, start: end - delay - length, end: end - delay }
    : { what: `${props.type} in`, start: start + delay, end: start + delay + length }
}

function transitionOf({ node, clock, end }: Placed): MotionWindow[] {
  const { transition } = node.props
  if (!isRecord(transition)) return []
  // A transition lies half before the element's end and half after it, so its window outlasts the
  // element: 2 s around 9 give 8 to 10.
  const half = ((timeProp(transition.duration, frameRateOf(node)) ?? 1) * clock.scale) / 2
  return [{ what: `${transition.type ?? "dissolve"} transition out`, start: end - half, end: end + half }]
}

/** A key's time is one of the file; of a cut clip the part that plays it says when that is. */
function sceneTimeOfKey({ node, span, clock }: Placed, time: number): number {
  if (!isCut(node)) return sceneTime(clock, span.start + (time - span.sourceIn) / span.rate)
  const parts = cutWindows(node)
  // A key in a stretch that was cut away belongs to the next part and is held at its start; one
  // behind the last part is held at that part's end. With 10 to 12 and 20 to 24 kept and played
  // from 1, a key at 15 lands at 3 and one at 30 at 7.
  const part = parts.find(({ sourceOut }) => sourceOut > time) ?? parts.at(-1)
  if (!part) return sceneTime(clock, span.start)
  return sceneTime(clock, Math.min(part.end, part.start + Math.max(0, time - part.sourceIn) / span.rate))
}
