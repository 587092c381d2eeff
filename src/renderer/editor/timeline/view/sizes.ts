// The sizes of the timeline, in pixels. Those of its lanes and panes stand beside their rules.

import { clamp } from "../../../../shared/numbers"
import { DIVIDER_H, MIX_H } from "../../lanes/panes"
import { LANE_HEIGHTS } from "../../lanes/state/lane-heights"

/** The timecode and the tools on the left, and the ruler on the right. */
const TOP_H = 58
const SCROLLBAR_H = 17
const TABS_H = 28
/** The heads of the lanes. Time starts to their right. */
export const HEAD_W = 204
/** A lower head has no room for a name. */
export const NAME_LINE_H = 40
export const KEY_ROW_H = 22
/** How near to something a drag has to come to snap onto it. */
export const SNAP_PX = 9

/** The strip across the top of a clip that holds its name; its pictures or waveform stand below. */
export const NAME_H = 16
/** A lower clip shows no pictures, and no picture is narrower. */
export const THUMB_MIN_H = 28
export const MIN_THUMB_W = 34
export const MAX_THUMB_TILES = 256

/** The line that ticks stand on, counted from the top of the ruler. */
export const TICK_BASE = 41
export const TICK_MAJOR_H = 10
export const TICK_MINOR_H = 4
/** How far from an end of the work area a press still takes it. */
export const WORK_EDGE_PX = 7

export const TOOL_SIZE = 32
export const TOOL_GAP = 4
export const TOOLS_W = 42

export const BRACKET_W = 3
export const BRACKET_ARM = 6

/** What the monitors above always keep. */
export const MONITOR_ROOM = 340

/** The timeline is never lower, unless it is closed. */
export const LEAST_H = 90

const BARS_H = 57

/** What the timeline takes beside its lanes. */
export const AROUND_LANES_H = TABS_H + TOP_H + SCROLLBAR_H

/** Two lanes of each side, as low as still shows pictures on them. */
const TWO_LANES_H = AROUND_LANES_H + 2 * (LANE_HEIGHTS.Snug.video + LANE_HEIGHTS.Snug.audio) + DIVIDER_H + MIX_H

/**
 * How high the timeline is until somebody drags it, in a window of that height: a share of it, and in a small one enough
 * for two lanes where the monitors keep their room.
 */
export function defaultTimelineHeight(windowH: number): number {
  const share = Math.round(clamp((windowH - BARS_H) * 0.4, 180, 420))
  return windowH - MONITOR_ROOM < TWO_LANES_H ? share : Math.max(share, TWO_LANES_H)
}
