import type { Timeline } from "../timeline"

/** Where a stretch of time lies on the strip of a lane. However short, it can be seen. */
export function placeOf({ onStrip }: Timeline, start: number, end: number) {
  return { left: `${onStrip(start)}%`, width: `max(2px, ${end - start}%)` }
}
