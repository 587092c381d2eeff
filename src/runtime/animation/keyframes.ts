// Keyframe tracks: values written at moments of a clip's source, and what they are in between.

import { timeProp } from "../../shared/time"
import { mixColors } from "../color"
import { copyProps, frameRateOf, type Props, type SceneNode } from "../scene/node"
import { type Easing, easing } from "./easing"

/** The props that a project's types offer to `keyframeTrack`. A track drives whatever prop it names. */
export const ANIMATABLE: ReadonlySet<string> = new Set([
  "x",
  "y",
  "offsetX",
  "offsetY",
  "width",
  "height",
  "rotation",
  "scale",
  "scaleX",
  "scaleY",
  "opacity",
  "cornerRadius",
  "cornerRadiusTopLeft",
  "cornerRadiusTopRight",
  "cornerRadiusBottomRight",
  "cornerRadiusBottomLeft",
  "volume",
  "pan",
  "color",
  "offset",
  "blur",
  "value",
])

/** The holder's props with each of its tracks applied; the props themselves when no track has a value. */
export function keyframed(holder: SceneNode, time: number): Readonly<Props> {
  let props: Props | undefined
  sampleTracks(holder, time, (property, value) => {
    props ??= copyProps(holder.props)
    props[property] = value
  })
  return props ?? holder.props
}

/** Tells what the holder's tracks make of the props that they drive, in order: the last one wins. */
export function sampleTracks(holder: SceneNode, time: number, set: (property: string, value: unknown) => void): void {
  for (const track of holder.children) {
    const { property } = track.props
    if (track.tag !== "keyframeTrack" || typeof property !== "string" || !property) continue
    const value = sample(track, time)
    if (value !== undefined) set(property, value)
  }
}

/** The track's value at a second of its clip's source; nothing for a track without keys. */
export function sample(track: SceneNode, time: number): unknown {
  return track.held ? track.held.value : sampleKeys(track, time)
}

/** The same by its keys alone, whatever a drag has the track say. */
export function sampleKeys(track: SceneNode, time: number): unknown {
  const keys = keysOf(track)
  const first = keys[0]
  const last = keys[keys.length - 1]
  if (!first || !last) return undefined
  if (time <= first.time) return first.value
  if (time >= last.time) return last.value
  let low = 0
  let high = keys.length - 1
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (keys[middle]!.time <= time) low = middle
    else high = middle
  }
  const a = keys[low]!
  const b = keys[high]!
  const progress = a.ease((time - a.time) / Math.max(1e-9, b.time - a.time))
  if (typeof a.value === "number" && typeof b.value === "number") return a.value + (b.value - a.value) * progress
  if (typeof a.value === "string" && typeof b.value === "string") return mixColors(a.value, b.value, progress)
  return progress < 1 ? a.value : b.value
}

/** `written` is what the key was made from, to tell whether it still holds. */
type Key = { time: number; value: unknown; ease: Easing }
type Written = { node: SceneNode; time: unknown; value: unknown; easing: unknown }
type Track = { timing: number | undefined; fps: number; written: Written[]; keys: Key[] }

const tracks = new WeakMap<SceneNode, Track>()

/**
 * The track's keys by time. Tracks run to thousands of keys and are sampled several times a frame, so the sorted list
 * is taken as it is while the world says that nothing moved, and else compared before it is made again.
 */
function keysOf(track: SceneNode): readonly Key[] {
  const known = tracks.get(track)
  const timing = track.world?.timing
  const fps = frameRateOf(track)
  const isOnFrames = known?.fps === fps
  if (isOnFrames && timing !== undefined && known.timing === timing) return known.keys
  if (isOnFrames && holds(known.written, track.children)) {
    known.timing = timing
    return known.keys
  }
  const written = track
    .childrenOf("keyframe")
    .map((node) => ({ node, time: node.props.time, value: node.props.value, easing: node.props.easing }))
  const keys = written
    .map((key) => ({ time: timeProp(key.time, fps) ?? 0, value: key.value, ease: easing(key.easing) }))
    .sort((a, b) => a.time - b.time)
  tracks.set(track, { timing, fps, written, keys })
  return keys
}

function holds(written: readonly Written[], children: readonly SceneNode[]): boolean {
  let seen = 0
  for (const node of children) {
    if (node.tag !== "keyframe") continue
    const key = written[seen++]
    const { props } = node
    if (key?.node !== node || key.time !== props.time || key.value !== props.value || key.easing !== props.easing) {
      return false
    }
  }
  return seen === written.length
}
