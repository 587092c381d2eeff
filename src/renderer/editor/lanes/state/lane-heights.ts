import { clamp } from "../../../../shared/numbers"
import type { LaneState, Side, TracksView } from "../tracks"
import { withLanes } from "./lane-state"

/** All heights are those of the row of clips, in pixels. */
export const CAPTION_H = 28
export const MIN_LANE_H = 22
export const MAX_LANE_H = 220
/** A lane at its full height, and one that is made small to see more of the others. */
export const FULL_H = 64
export const MINI_H = 26
const COMPACT_H = 30
const TALL_FROM = 50

export const LANE_HEIGHTS = {
  Tight: { video: 28, audio: 28 },
  Snug: { video: 36, audio: 36 },
  Medium: { video: 46, audio: 46 },
  Normal: { video: 60, audio: 56 },
  Loose: { video: 116, audio: 116 },
} as const

export type HeightPreset = keyof typeof LANE_HEIGHTS

/** As high as lets two lanes show whole, but never so low that they couldn't be told apart. */
export const heightThatFits = (paneH: number): HeightPreset =>
  (["Normal", "Medium"] as const).find((preset) => 2 * LANE_HEIGHTS[preset].video <= paneH) ?? "Snug"

export const isHeightPreset = (name: unknown): name is HeightPreset =>
  typeof name === "string" && Object.hasOwn(LANE_HEIGHTS, name)

export function laneHeight(side: Side, { collapsed, height }: LaneState, preset: HeightPreset): number {
  if (side === "caption") return CAPTION_H
  if (collapsed) return MIN_LANE_H
  return clamp(height ?? LANE_HEIGHTS[preset][side], MIN_LANE_H, MAX_LANE_H)
}

/** A double click goes back and forth between two heights. */
export const nextHeight = (height: number) => (height < TALL_FROM ? FULL_H : COMPACT_H)

export const withHeight = (view: TracksView, lanes: Iterable<string>, height: number) =>
  withLanes(view, lanes, { height, collapsed: undefined })

/** A preset reaches every lane, so none keeps a height of its own. */
export const withoutHeights = (view: TracksView) =>
  withLanes(view, Object.keys(view.lanes ?? {}), { height: undefined })
