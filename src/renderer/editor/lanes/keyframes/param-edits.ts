// What panels change of a parameter and its keyframes, as edits. A plan that has nothing to do has no edits.

import type { SceneNode } from "../../../../runtime/scene/node"
import { clamp, round } from "../../../../shared/numbers"
import type { Edit, Props } from "../../../../shared/source/edits"
import type { ParamDef } from "../../elements/params/param"
import { clipOf, type Section } from "../../elements/params/sections"
import { keyTime, type MovedKey, planKeyToggle, planPenKey } from "./key-edits"

/** One parameter of one element. It is animated once it has a track. */
export interface Param<Def = ParamDef> {
  owner: SceneNode
  def: Def
  track?: SceneNode
  /** Earliest first. */
  keys: readonly SceneNode[]
}

/** Where the playhead is on the clock of a clip's keys. */
export interface At {
  local: number
  /** Half a frame. */
  tolerance: number
}

export function paramOf<Def extends Pick<ParamDef, "prop">>(owner: SceneNode, def: Def): Param<Def> {
  const track = owner.childrenOf("keyframeTrack").find(({ props }) => props.property === def.prop)
  const keys = track?.childrenOf("keyframe").toSorted((a, b) => keyTime(a) - keyTime(b)) ?? []
  return { owner, def, track, keys }
}

export const keyAt = ({ keys }: Pick<Param, "keys">, { local, tolerance }: At): SceneNode | undefined =>
  keys.find((key) => Math.abs(keyTime(key) - local) <= tolerance)

/** The keyframes among the nodes that sit on that clip. */
export const keysOn = (clip: SceneNode, nodes: readonly SceneNode[]): SceneNode[] =>
  nodes.filter((node) => node.tag === "keyframe" && clipOf(node) === clip)

const set = ({ source, keyed }: SceneNode, props: Props): Edit[] =>
  source === undefined ? [] : [{ kind: "set", source, props, keyed }]

const remove = ({ source }: SceneNode): Edit[] => (source === undefined ? [] : [{ kind: "remove", source }])

/** A new value goes to the key at the playhead, which comes up if need be, or to an element without keys. */
export function planValue(param: Param<Pick<ParamDef, "prop">>, at: At, value: unknown): Edit[] {
  const { owner, def, track } = param
  if (track?.source === undefined) return set(owner, { [def.prop]: value })
  const key = keyAt(param, at)
  if (key) return set(key, { value })
  return [{ kind: "insert", parent: track.source, tag: "keyframe", props: { time: round(at.local), value } }]
}

/** Starts to animate with a key of the value as it is, or leaves that value on the element and drops all keys. */
export function planStopwatch({ owner, def, track }: Param, at: At, value: unknown): Edit[] {
  if (owner.source === undefined) return []
  if (track?.source === undefined) {
    return planPenKey({ owner: owner.source }, def.prop, { time: round(at.local), value })
  }
  const isUsual = def.reset === undefined && value === def.fallback
  return [...remove(track), ...set(owner, { [def.prop]: isUsual ? undefined : value })]
}

/** Adds a key at the playhead, and the track with the first one, or removes the key that is there. */
export function planKeyAt({ owner, def, track, keys }: Param<Pick<ParamDef, "prop">>, at: At, value: unknown) {
  if (!track && owner.source !== undefined) {
    const edits = planPenKey({ owner: owner.source }, def.prop, { time: round(at.local), value })
    return { edits, label: "Add keyframe" }
  }
  const listed = keys.map((key) => ({ source: key.source, time: keyTime(key) }))
  return planKeyToggle({ ...at, track: track?.source, keys: listed, local: round(at.local), value })
}

/** Back to what counts anyway. Of an animated parameter, the key at the playhead goes back. */
export function planResetParam(param: Param, at: At): Edit[] {
  const { owner, def, track } = param
  if (track?.source !== undefined) return planValue(param, at, def.reset ?? def.fallback)
  return (owner.props[def.prop] ?? undefined) === def.reset ? [] : set(owner, { [def.prop]: def.reset })
}

export const planResetSection = ({ owner, params }: Section, at: At): Edit[] =>
  params.flatMap((def) => planResetParam(paramOf(owner, def), at))

export const isOn = ({ isFixed, owner }: Section): boolean => isFixed || !owner.props.hidden

/** Switches an effect off and on again. */
export const planToggleEffect = (section: Section): Edit[] =>
  section.isFixed ? [] : set(section.owner, { hidden: isOn(section) ? true : undefined })

export const planClearSection = ({ isFixed, owner }: Section): Edit[] => (isFixed ? [] : remove(owner))

export const planKeyValue = (key: SceneNode, value: unknown): Edit[] => set(key, { value })

/** Without an easing, the value changes evenly. */
export const planEasing = (keys: readonly SceneNode[], easing: string | undefined): Edit[] =>
  keys.flatMap((key) => set(key, { easing }))

/** The range of its clock that a clip's keys can be dragged in. */
export interface KeyRoom {
  low?: number
  high?: number
}

/**
 * Keys dragged together: they stop together at the clip's ends, so that they keep their distance. Those that are past an
 * end already can come back and go no further.
 */
export function keysMoved(
  keys: readonly { key: SceneNode; from: number }[],
  by: number,
  fps: number,
  { low = 0, high = Infinity }: KeyRoom = {},
): MovedKey[] {
  const times = keys.map(({ from }) => from)
  const least = Math.min(0, low - Math.min(...times))
  const most = Math.max(0, high - Math.max(...times))
  const allowed = clamp(by, least, most)
  return keys.map(({ key, from }) => ({ key, time: Math.round((from + allowed) * fps) / fps }))
}
