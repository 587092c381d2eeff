/*
 * Turns a drag on a lane's edge into its height, written to the view on each move, so the end of
 * the drag has nothing left to do.
 */
import { clamp } from "../../../../../shared/numbers"
import { MAX_LANE_H, MIN_LANE_H } from "../../../lanes/state/lane-heights"
import type { Lane } from "../../../lanes/tracks"
import { track } from "../../../ui/pointer-drag"
import type { Timeline } from "../../timeline"

/** Video lanes grow upwards, away from the line between pictures and sounds. */
export function dragLaneEdge({ project, layout }: Timeline, press: PointerEvent, lane: Lane): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const height = layout.clipH(lane)
  // Moving up 10 px gives -10, which adds 10 to a video lane and takes 10 from an audio lane.
  const sign = lane.side === "video" ? -1 : 1
  track(
    ({ clientY }) => {
      const next = clamp(height + sign * (clientY - press.clientY), MIN_LANE_H, MAX_LANE_H)
      project.view.setLane(lane.id, { height: Math.round(next), collapsed: undefined })
    },
    () => {},
  )
}
