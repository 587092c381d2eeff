// What panels change of a parameter and its keyframes, as edits. A plan that has nothing to do has no edits.

import type { SceneNode } from "../../../../runtime/scene/node"
import { clamp, round } from "../../../../shared/numbers"
import type { Edit, Props } from "../../../../shared/source/edits"
import type { ParamDef } from "../../elements/params/param"
import { writtenProps } from "../../elements/params/prop-rules"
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
  source === undefined || Object.keys(props).length === 0 ? [] : [{ kind: "set", source, props, keyed }]

const remove = ({ source }: SceneNode): Edit[] => (source === undefined ? [] : [{ kind: "remove", source }])

/** New values go to the keys at the playhead, which come up if need be, or to an element without keys. */
export function planProps(owner: SceneNode, at: At, props: Props): Edit[] {
  const tracked = (name: string) => paramOf(owner, { prop: name }).track?.source !== undefined
  const { keyed, own } = divided(props, tracked)
  return [...keyed.flatMap(([prop, value]) => planTrackValue(paramOf(owner, { prop }), at, value)), ...set(owner, own)]
}

/** The values that go to keys, and the props that go on the element. */
function divided(props: Props, isKeyed: (name: string) => boolean): { keyed: [string, unknown][]; own: Props } {
  const all = Object.entries(props)
  const keyed = all.filter(([name, value]) => value != null && isKeyed(name))
  return { keyed, own: Object.fromEntries(all.filter((entry) => !keyed.includes(entry))) }
}

function planTrackValue(param: Param<Pick<ParamDef, "prop">>, at: At, value: unknown): Edit[] {
  const key = keyAt(param, at)
  if (key) return set(key, { value })
  return [{ kind: "insert", parent: param.track!.source!, tag: "keyframe", props: { time: round(at.local), value } }]
}

type KeyedDef = Pick<ParamDef, "prop" | "read" | "write">

/** The first key of a parameter that has none: for the props that make the picture what it is now. */
function planFirstKey(owner: SceneNode, def: KeyedDef, at: At, value: unknown): Edit[] {
  const props = writtenProps(def, def.prop, value, owner.props)
  const { keyed, own } = divided(props, (name) => !(def.prop in props) || name === def.prop)
  const keys = keyed.flatMap(([prop, value]) => {
    const param = paramOf(owner, { prop })
    if (param.track?.source !== undefined) return planTrackValue(param, at, value)
    return planPenKey({ owner: owner.source! }, prop, { time: round(at.local), value })
  })
  return [...keys, ...set(owner, own)]
}

/** Starts to animate with a key of the value as it is, or leaves that value on the element and drops all keys. */
export function planStopwatch({ owner, def, track }: Param, at: At, value: unknown): Edit[] {
  if (owner.source === undefined) return []
  if (track?.source === undefined) return planFirstKey(owner, def, at, value)
  const isUsual = def.reset === undefined && value === def.fallback
  return [...remove(track), ...set(owner, writtenProps(def, def.prop, isUsual ? undefined : value, owner.props))]
}

/** Adds a key at the playhead, and the track with the first one, or removes the key that is there. */
export function planKeyAt({ owner, def, track, keys }: Param<KeyedDef>, at: At, value: unknown) {
  if (!track && owner.source !== undefined) {
    return { edits: planFirstKey(owner, def, at, value), label: "Add keyframe" }
  }
  const listed = keys.map((key) => ({ source: key.source, time: keyTime(key) }))
  return planKeyToggle({ ...at, track: track?.source, keys: listed, local: round(at.local), value })
}

/** Back to what counts anyway. Of an animated parameter, the key at the playhead goes back. */
export function planResetParam({ owner, def, track }: Param, at: At): Edit[] {
  if (track?.source !== undefined) return planProps(owner, at, { [def.prop]: def.reset ?? def.fallback })
  const usual = Object.entries(writtenProps(def, def.prop, def.reset, owner.props))
  const changed = usual.filter(([name, value]) => (owner.props[name] ?? undefined) !== value)
  return planProps(owner, at, Object.fromEntries(changed))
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
