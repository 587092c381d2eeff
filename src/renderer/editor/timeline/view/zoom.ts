// How much of a scene the timeline shows. Zoom is in pixels a second, and scroll is the second at the left edge.

import { clamp } from "../../../../shared/numbers"

/** Zooming out ends here, unless the scene is longer than that shows. */
const MIN_ZOOM = 4
const MAX_ZOOM = 600

/** The share of the width that a fitted scene fills. */
const FILLS = 0.98

/** The zoom at which the whole scene shows; nothing while there is no scene or no room. */
export function fittedZoom(duration: number, width: number): number | undefined {
  return duration > 0 && width > 0 ? Math.min((FILLS * width) / duration, MAX_ZOOM) : undefined
}

export const zoomWithin = (zoom: number, fitted = MIN_ZOOM) => clamp(zoom, Math.min(MIN_ZOOM, fitted), MAX_ZOOM)

/**
 * Where to scroll as the film plays: the view turns over like a page when the playhead leaves it. Who has scrolled
 * elsewhere meanwhile stays there.
 */
export function scrollWith(time: number, before: number, scroll: number, seen: number): number {
  const isInView = (time: number) => time >= scroll && time <= scroll + seen
  if (isInView(time) || !isInView(before)) return scroll
  return time > before ? time : Math.max(0, time - seen)
}

/** Where to scroll so that a time shows: to have it in the middle, unless it is in view. */
export function scrollTo(time: number, scroll: number, seen: number): number {
  return time < scroll || time > scroll + seen ? Math.max(0, time - seen / 2) : scroll
}
