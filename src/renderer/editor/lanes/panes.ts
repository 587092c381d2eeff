// Where lanes stand below the ruler: captions, pictures, sounds and the mix, from top to bottom. All in pixels.

import { clamp } from "../../../shared/numbers"
import { CAPTION_H } from "./state/lane-heights"

/** The line below the captions, and the one between pictures and sounds that is dragged. */
export const DIVIDER_H = 5
export const MIX_H = 34
/** The share of the height that pictures can take from sounds. */
export const SPLIT_MIN = 0.1
export const SPLIT_MAX = 0.9

export interface Panes {
  captions: number
  video: number
  audio: number
}

/** What caption lanes take above the others. */
export const captionsH = (lanes: number) => (lanes > 0 ? lanes * CAPTION_H + DIVIDER_H : 0)

/** Until somebody shares it out, pictures and sounds have as much of the height. */
export function panes(height: number, captionLanes: number, split?: number): Panes {
  const captions = captionLanes * CAPTION_H
  const tracks = Math.max(0, height - captionsH(captionLanes))
  const shared = Math.max(0, tracks - DIVIDER_H)
  const video = Math.round(
    split === undefined ? Math.max(0, shared - MIX_H) / 2 : shared * clamp(split, SPLIT_MIN, SPLIT_MAX),
  )
  return { captions, video, audio: Math.max(0, tracks - video - DIVIDER_H - MIX_H) }
}

/** The lanes of one side as they scroll within its pane. */
export interface Pane {
  /** Where each lane begins, lane 1 first, counted from the top of the pane. */
  tops: readonly number[]
  scroll: number
  /** The furthest that it scrolls. */
  max: number
  /** Lanes count upwards. */
  isUp: boolean
}

const sum = (heights: readonly number[]) => heights.reduce((total, height) => total + height, 0)

/** Lane 1 stands at the foot. Above the last lane there is room to drag a clip onto a new one. */
export function videoPane(heights: readonly number[], height: number, scrolled: number): Pane {
  const max = Math.max(0, sum(heights) + (heights.at(-1) ?? 0) - height)
  const scroll = clamp(scrolled, 0, max)
  let top = height + scroll
  return { tops: heights.map((lane) => (top -= lane)), scroll, max, isUp: true }
}

export function audioPane(heights: readonly number[], height: number, scrolled: number): Pane {
  const max = Math.max(0, sum(heights) - height)
  const scroll = clamp(scrolled, 0, max)
  let next = -scroll
  const tops = heights.map((lane) => {
    const top = next
    next += lane
    return top
  })
  return { tops, scroll, max, isUp: false }
}

/** The number of the lane at a height of the pane. Beyond the last lane it is a new one. */
export function laneAt({ tops, isUp }: Pane, heights: readonly number[], y: number): number {
  const at = tops.findIndex((top, i) => top <= y && y < top + heights[i]!)
  if (at !== -1) return at + 1
  const last = tops.at(-1)
  if (last === undefined) return 1
  const isBeyond = isUp ? y < last : y >= last + heights.at(-1)!
  return isBeyond ? tops.length + 1 : 1
}

/** Where to scroll so that a lane shows. Of one that is higher than its pane, the top matters most. */
export function scrollToLane({ tops, scroll, isUp }: Pane, n: number, laneHeight: number, paneHeight: number): number {
  const top = tops[n - 1]
  if (top === undefined) return scroll
  const down = Math.min(top, Math.max(0, top + laneHeight - paneHeight))
  return scroll + (isUp ? -down : down)
}

/** What a pane shows of a lane: controls stay within it. Counted from the top of the lane. */
export function shownPart(top: number, laneHeight: number, paneHeight: number): { top: number; height: number } {
  const hidden = Math.max(0, -top)
  return { top: Math.min(hidden, laneHeight), height: Math.max(0, Math.min(laneHeight, paneHeight - top) - hidden) }
}
