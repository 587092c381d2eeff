// Keyframes are moved, added and removed by the same rules wherever they show.

import { type SceneNode, timeOf } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { pendingAddress } from "../../../../shared/source/address"
import type { Address, Edit, RemoveEdit } from "../../../../shared/source/edits"

/** The second of its clip's source that a key is at. */
export const keyTime = (key: SceneNode) => timeOf(key, "time") ?? 0

/** When a key is and what it says, as people read it. */
export const keyTexts = (key: SceneNode) => {
  const { value } = key.props
  return { time: `${round(keyTime(key))}s`, value: JSON.stringify(typeof value === "number" ? round(value) : value) }
}

/** A key on its way to another time, and to another value if it is given one. */
export interface MovedKey {
  key: SceneNode
  time: number
  value?: unknown
}

/** Moves keys. A track never holds two at one time, so a key that another one lands on makes way. */
export function planKeyLanding(moved: readonly MovedKey[], fps: number): Edit[] {
  const written = moved.filter(({ key }) => key.source !== undefined)
  const sets = written.map(({ key, time, value }): Edit => {
    const props = { time: round(time), ...(value !== undefined && { value }) }
    return { kind: "set", source: key.source!, props, keyed: key.keyed }
  })
  const landedOn = keysLandedOn(written, 0.5 / fps)
  return [...sets, ...landedOn.flatMap(({ source }): Edit[] => (source ? [{ kind: "remove", source }] : []))]
}

/** Keys that move together keep their distance and never land on each other. */
function keysLandedOn(moved: readonly MovedKey[], tolerance: number): SceneNode[] {
  const moving = new Set(moved.map(({ key }) => key))
  const isHit = (other: SceneNode, time: number) => !moving.has(other) && Math.abs(keyTime(other) - time) <= tolerance
  const hits = moved.flatMap(({ key, time }) => {
    return key.parent?.childrenOf("keyframe").filter((other) => isHit(other, time)) ?? []
  })
  return [...new Set(hits)]
}

/** Removes keys. A track goes with its last one. */
export function planClearKeys(keys: readonly SceneNode[]): RemoveEdit[] {
  const going = new Set(keys)
  const isEmptied = (track: SceneNode | undefined) =>
    track?.source !== undefined && track.childrenOf("keyframe").every((key) => going.has(key))
  const tracks = new Set(keys.flatMap(({ parent }) => (isEmptied(parent) ? parent! : [])))
  const left = keys.filter(({ parent }) => !parent || !tracks.has(parent))
  return [...tracks, ...left].flatMap(({ source }): RemoveEdit[] => (source ? [{ kind: "remove", source }] : []))
}

/** A track of keys as it stands at the playhead. */
export interface TrackAtPlayhead {
  /** A lock holds its clip. */
  isLocked?: boolean
  /** A prop that has no keys yet has no track. */
  track?: Address | undefined
  keys: readonly { source?: Address | undefined; time: number }[]
  /** The playhead, on the clock of the keys. */
  local: number
  /** Half a frame of that clock. */
  tolerance: number
  /** What a new key takes: the prop's value as it shows. */
  value?: unknown
}

/** Removes the key at the playhead, or else adds one. A track goes with its last key. */
export function planKeyToggle(at: TrackAtPlayhead): { edits: Edit[]; label: string } | undefined {
  const { track, keys, local, value } = at
  if (at.isLocked) return undefined
  const hit = keys.find(({ time }) => Math.abs(time - local) <= at.tolerance)
  if (hit) {
    const source = keys.length === 1 ? (track ?? hit.source) : hit.source
    return source === undefined ? undefined : { edits: [{ kind: "remove", source }], label: "Remove keyframe" }
  }
  if (track === undefined || value === undefined) return undefined
  return {
    edits: [{ kind: "insert", parent: track, tag: "keyframe", props: { time: local, value } }],
    label: "Add keyframe",
  }
}

/** Adds a key to a prop of an element, and the track first when there is none. */
export function planPenKey(
  { owner, track }: { owner: Address; track?: Address | undefined },
  property: string,
  key: { time: number; value: unknown },
): Edit[] {
  const { parent, edits } = trackFor({ owner, track }, property)
  return [...edits, { kind: "insert", parent, tag: "keyframe", props: key }]
}

/** Where new keys of a prop go, and the edit that adds the track when there is none. */
export function trackFor(
  { owner, track }: { owner: Address; track?: Address | undefined },
  property: string,
): { parent: Address; edits: Edit[] } {
  if (track !== undefined) return { parent: track, edits: [] }
  const parent = pendingAddress()
  return {
    parent,
    edits: [{ kind: "insert", parent: owner, tag: "keyframeTrack", props: { property }, source: parent }],
  }
}
