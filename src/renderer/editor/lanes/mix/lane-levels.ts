// A lane has no volume or pan of its own: its fader moves those of all its clips by the same amount, and their keyframes
// where they have some, so that a fade keeps its shape.

import type { SceneNode } from "../../../../runtime/scene/node"
import { PAN_MAX, PAN_MIN } from "../../../../shared/export/pan"
import { clamp, round } from "../../../../shared/numbers"
import type { SetEdit } from "../../../../shared/source/edits"
import { elementsOf } from "../state/lane-elements"
import { FADER_MAX_DB, FADER_MIN_DB } from "./fader"

export type LevelProp = "volume" | "pan"

const RANGE: Record<LevelProp, readonly [low: number, high: number]> = {
  volume: [FADER_MIN_DB, FADER_MAX_DB],
  pan: [PAN_MIN, PAN_MAX],
}

/** One place where a level is written, as it was when somebody took hold of the control. */
export interface HeldLevel {
  /** A clip's element or one of its keyframes. */
  node: SceneNode
  prop: LevelProp | "value"
  /** What it moves from. */
  value: number
}

/** Where the levels of a lane's clips are written. */
export function snapshot(nodes: readonly SceneNode[], prop: LevelProp): HeldLevel[] {
  const elements = elementsOf(nodes).filter(({ source }) => source !== undefined)
  return elements.flatMap((node) => {
    const track = node.childrenOf("keyframeTrack").find(({ props }) => props.property === prop)
    const keys = track?.childrenOf("keyframe").filter(({ props }) => typeof props.value === "number") ?? []
    // A written level means nothing beside keyframes.
    if (keys.length === 0) return held(node, prop)
    return keys.filter(({ source }) => source !== undefined).map((key) => held(key, "value"))
  })
}

/** What the control takes hold of. */
export function held(node: SceneNode, prop: HeldLevel["prop"]): HeldLevel {
  const value = node.props[prop]
  return { node, prop, value: typeof value === "number" ? value : 0 }
}

/** From silence a shift has no size: only silent levels then come up from the foot of the fader. */
export function raiseSilence(levels: readonly HeldLevel[]): HeldLevel[] {
  return levels.filter(({ value }) => value <= FADER_MIN_DB).map((level) => ({ ...level, value: FADER_MIN_DB }))
}

/** Silence stays silence. */
function shifted(value: number, by: number, prop: LevelProp): number {
  return Number.isFinite(value) ? round(clamp(value + by, ...RANGE[prop]), 2) : value
}

export function shiftEdits(levels: readonly HeldLevel[], by: number, prop: LevelProp): SetEdit[] {
  return levels.flatMap(({ node, prop: name, value }): SetEdit[] => {
    const moved = shifted(value, by, prop)
    if (moved === value) return []
    return [{ kind: "set", source: node.source!, props: { [name]: moved }, keyed: node.keyed }]
  })
}

/** The clip that a lane's control speaks for: the one at the playhead, else the first. */
export function clipAt<Clip extends { start: number; end: number }>(clips: readonly Clip[], time: number) {
  return clips.find(({ start, end }) => start <= time && time < end) ?? clips[0]
}
