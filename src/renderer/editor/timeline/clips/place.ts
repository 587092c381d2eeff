import type { Viewport } from "../state/viewport"

/** Where a stretch of time lies on the strip of a lane. However short, it can be seen. */
export function placeOf(viewport: Viewport, start: number, end: number) {
  return { left: `${viewport.onStrip(start)}%`, width: `max(2px, ${end - start}%)` }
}
