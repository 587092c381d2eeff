import { track } from "../../../ui/pointer-drag"
import type { Timeline } from "../../timeline"
import { pointerTime } from "../pointer"

/** The playhead goes to the pointer and follows it. */
export function scrub(timeline: Timeline, press: PointerEvent): void {
  const { project } = timeline
  const go = (event: PointerEvent) =>
    project.playback.setTime(Math.max(0, project.picture.snap(pointerTime(timeline, event))))
  go(press)
  track(go, () => {})
}
