// The line across a clip that shows how loud it is, and what dragging it does.

import { decibels, fadeLevel, type GainFade } from "../../../../runtime/animation/gain"
import { sampleTracks } from "../../../../runtime/animation/keyframes"
import type { SceneNode } from "../../../../runtime/scene/node"
import { clamp } from "../../../../shared/numbers"
import type { SetEdit } from "../../../../shared/source/edits"
import { keyTime } from "../../lanes/keyframes/key-edits"
import { dbShifted, dbToPos } from "../../lanes/mix/fader"
import { type HeldLevel, held } from "../../lanes/mix/lane-levels"
import { elementsOf } from "../../lanes/state/lane-elements"

/** The heights between which the line runs in a clip that is so many pixels high. Its name stands above. */
export const volumeBand = (bodyH: number) => ({ top: 17, bottom: bodyH - 3 })

export function yOfDb(bodyH: number, db: number): number {
  const { top, bottom } = volumeBand(bodyH)
  return bottom - dbToPos(db) * (bottom - top)
}

/** The clip's level in dB at a second of its source, without its fades. */
export function volumeAt(clip: SceneNode, local: number): number {
  let volume = clip.props.volume
  sampleTracks(clip, local, (property, value) => {
    if (property === "volume") volume = value
  })
  return decibels(volume)
}

/** A clip as it is drawn. */
export interface DrawnClip {
  node: SceneNode
  /** In pixels. */
  bodyH: number
  width: number
  /** Pixels for a second of the scene, which its fades go by. */
  zoom: number
  fades: readonly GainFade[]
  /** The second of the clip's source at a place in it. */
  localAt(x: number): number
}

/** How high the line stands at a place in the clip. */
export function lineY({ node, bodyH, zoom, fades, localAt }: DrawnClip, x: number): number {
  const { top, bottom } = volumeBand(bodyH)
  const level = fades.reduce((level, fade) => level * fadeLevel(fade, x / zoom), 1)
  return clamp(yOfDb(bodyH, volumeAt(node, localAt(x)) + 20 * Math.log10(level)), top, bottom)
}

/** A clip whose lane is too low shows no level. */
export function hasLevelLine(bodyH: number): boolean {
  const { top, bottom } = volumeBand(bodyH)
  return bottom - top >= 6
}

/** Whether the clip is as loud from its first frame to its last. */
export const isLevel = ({ node, fades }: DrawnClip): boolean => !volumeTrack(node) && fades.length === 0

export type Point = readonly [x: number, y: number]

/** The part of the line between two places in the clip: a point for every other pixel. */
export function linePoints(clip: DrawnClip, from: number, to: number): Point[] {
  if (to <= from) return []
  const steps = clamp(Math.ceil((to - from) / 2), 1, 4096)
  return Array.from({ length: steps + 1 }, (_, i) => {
    const x = from + ((to - from) * i) / steps
    return [x, lineY(clip, x)]
  })
}

export function volumeTrack(clip: SceneNode): SceneNode | undefined {
  return clip.children.find(({ tag, props }) => tag === "keyframeTrack" && props.property === "volume")
}

/** What a drag of the line moves: the keys on both sides of that second of the source, or else the clip's own level. */
export function heldVolumes(clip: SceneNode, local: number): HeldLevel[] {
  const keys = volumeTrack(clip)?.childrenOf("keyframe") ?? []
  if (keys.length === 0) return elementsOf([clip]).map((element) => held(element, "volume"))
  const inOrder = keys.toSorted((a, b) => keyTime(a) - keyTime(b))
  const around = [inOrder.findLast((key) => keyTime(key) <= local), inOrder.find((key) => keyTime(key) > local)]
  return around.flatMap((key) => (key ? held(key, "value") : []))
}

/** Makes them so many dB louder than they were. */
export function volumeEdits(levels: readonly HeldLevel[], by: number): SetEdit[] {
  if (by === 0) return []
  return levels.flatMap(({ node: { source, keyed }, prop, value }): SetEdit[] => {
    const db = dbShifted(value, by)
    // 0 dB is what a clip has anyway; a key has to say it.
    const props = { [prop]: prop === "volume" && db === 0 ? undefined : db }
    return source === undefined ? [] : [{ kind: "set", source, props, keyed }]
  })
}
