// How the panel is divided between its list and the lane with the keyframes.

export const MIN_LIST = 260
const MIN_LANE = 60
/** Of the panel, until somebody drags the divider. */
const LIST_SHARE = 0.58

/** Beside the lane: 4 px at its left, and at its right room for half a key and the scroll bar. */
export const LANE_MARGIN = 16

/** The list as wide as somebody has dragged it; 0 is never dragged. */
export function listWidth(split: number, panel: number): number {
  return Math.max(MIN_LIST, Math.min(split > 0 ? split : panel * LIST_SHARE, widestList(panel)))
}

export const widestList = (panel: number) => Math.max(MIN_LIST, panel - MIN_LANE - LANE_MARGIN)
