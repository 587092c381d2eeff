// The lanes of the timeline. They are no part of a project: its source says when an element plays and what paints over
// what, and the lanes are read from that after every change.

import type { SceneNode } from "../../../runtime/scene/node"
import { unnumbered } from "../../../shared/source/address"

export const SIDES = ["video", "audio", "caption"] as const

export type Side = (typeof SIDES)[number]

/** An element as it lies on a lane. A video with sound lies on two. */
export interface Clip {
  node: SceneNode
  /** The child of the scene that holds the lane: the node itself, or the `<sequence>` that it plays in. */
  owner: SceneNode
  /** Both in seconds of the scene. */
  start: number
  end: number
  side: Side
  /** The node has a clip on a video lane and one on an audio lane. */
  linked: boolean
}

export interface Lane {
  /** "V1", "A2", "C1". */
  id: string
  side: Side
  /** Counted from the line between pictures and sounds, from 1. */
  n: number
  /** By start, then by end. */
  clips: readonly Clip[]
}

/** What an owner takes of one side's lanes: from its first clip there to its last. */
export interface Stacked {
  key: string
  /** The owner's address. */
  source?: string
  start: number
  end: number
  lane: number
}

/** The number of the lane that each owner lies on, by its key. */
export type LaneHints = Partial<Record<Side, Record<string, number>>>

export interface Hints {
  /** The lanes of the last derivation, which keep clips still while something else changes. */
  prev?: LaneHints
  /** Where somebody put clips by hand. */
  placed?: LaneHints
  /** The lanes that sounds had before they made way for others. */
  homes?: Readonly<Record<string, number>>
}

export interface SceneReader {
  /** Where a node lies in its scene, in seconds; nothing for one without a place in time. */
  span(node: SceneNode): readonly [start: number, end: number] | undefined
  /** What of that is no guess. Clips that make way for a guess would stay where they went. */
  sureSpan?(node: SceneNode): readonly [start: number, end: number] | undefined
  /** Whether the node's file has sound. */
  hasAudio(node: SceneNode): boolean
}

export interface Tracks {
  /** Lane 1 comes first on each side. */
  captions: readonly Lane[]
  video: readonly Lane[]
  audio: readonly Lane[]
  /** The owners of each side's clips: what paints first comes first, and sounds go by the source. */
  stacks: Record<Side, readonly Stacked[]>
  /** The lane of each owner, for the next derivation to start from. */
  lanes: Record<Side, Record<string, number>>
  /** The lane that each sound goes back to which made way for another. */
  homes: Readonly<Record<string, number>>
  /** The key of each owner. */
  keys: ReadonlyMap<SceneNode, string>
}

/** What is set of one lane. It lies beside the project and reaches neither its source nor an export. */
export interface LaneState {
  name?: string
  /** Of the row of clips, in pixels. */
  height?: number
  locked?: boolean
  collapsed?: boolean
  tint?: string
  /** Ripples move the lane unless this is false. */
  syncLock?: boolean
  /** Pastes and other additions land here unless this is false. */
  target?: boolean
  /** Only soloed lanes are heard while editing. */
  solo?: boolean
  /** An audio lane shows its clips' volume as a line. */
  automation?: boolean
}

/** What is set of a scene's lanes, kept whole under `tracks` beside the project. */
export interface TracksView {
  lanes?: Record<string, LaneState>
  placed?: LaneHints
  /** The share of the height that the video lanes take from the audio lanes. */
  split?: number
  /** Elements, by address, that are selected together. */
  links?: readonly (readonly string[])[]
  /** Frames that two clips both show are marked. */
  duplicates?: boolean
  /** The lanes that a source's picture and sound land on: the first ones when absent, none when null. */
  patch?: { video?: string | null; audio?: string | null }
}

const LETTERS: Record<Side, string> = { video: "V", audio: "A", caption: "C" }
const NAMES: Record<Side, string> = { video: "Video", audio: "Audio", caption: "Captions" }

export const laneId = (side: Side, n: number) => `${LETTERS[side]}${n}`

export const defaultLaneName = ({ side, n }: Pick<Lane, "side" | "n">) => `${NAMES[side]} ${n}`

/** Lanes that were written down by addresses. */
export const byKey = (lanes: Readonly<Record<string, number>> | undefined): [key: string, lane: number][] =>
  Object.entries(lanes ?? {}).map(([source, lane]) => [unnumbered(source), lane])

/** What an element is remembered by. The renders of a loop share an address, and `Tracks.keys` tells them apart. */
export const keyOf = ({ source, uid }: SceneNode) => (source === undefined ? String(uid) : unnumbered(source))

/** Names one clip of an element, so that renaming it opens one field and not that of its sound too. */
export const renameKey = ({ side, node }: Pick<Clip, "side" | "node">) => `${side}:${node.source}`
