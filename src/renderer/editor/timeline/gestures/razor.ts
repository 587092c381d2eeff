import type { Timeline } from "../timeline"
import { pointerTime } from "./pointer"
import { isSnapping, snapTargets, snapTimes } from "./snapping"

/** Where the razor cuts: on a frame, and on what the pointer comes near to. */
export function razorTime(timeline: Timeline, event: MouseEvent): number {
  const time = pointerTime(timeline, event)
  const by = isSnapping(event) ? snapTimes([time], snapTargets(timeline), timeline.viewport.zoom()).by : 0
  return timeline.project.picture.snap(time + by)
}
