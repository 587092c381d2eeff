import type { Timeline } from "../timeline"

/** Where a stretch of time lies on the strip of a lane. However short, it can be seen. */
export function placeOf({ onStrip, zoom }: Timeline, start: number, end: number) {
  return { left: `${onStrip(start)}px`, width: `${Math.max(2, (end - start) * zoom())}px` }
}
