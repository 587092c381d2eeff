// The thumb of the bar below the lanes: where it is shows what is in view, and how wide it is how much.

import { clamp } from "../../../../shared/numbers"
import { MIN_THUMB_W } from "../view/sizes"

export interface ZoomThumb {
  left: number
  width: number
  /** Seconds of scroll for each pixel that it moves; 0 when it can't. */
  perPx: number
}

/** All widths are in pixels, all times in seconds. Even a thumb of the least width reaches both ends. */
export function zoomThumb(barW: number, whole: number, seen: number, scroll: number): ZoomThumb {
  const total = Math.max(whole, seen)
  const width = clamp((seen / total) * barW, Math.min(MIN_THUMB_W, barW), barW)
  const travel = Math.max(0, barW - width)
  const range = Math.max(0, total - seen)
  return {
    left: range > 0 ? travel * clamp(scroll / range, 0, 1) : 0,
    width,
    perPx: travel > 0.5 ? range / travel : 0,
  }
}

/** Where to scroll so that the middle of the thumb comes under the pointer. */
export const jumpTo = ({ width, perPx }: ZoomThumb, x: number, range: number) =>
  clamp((x - width / 2) * perPx, 0, range)
