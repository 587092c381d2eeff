/*
 * Works out from the tool, the modifiers and the clip under the pointer what a press would do, and
 * marks it: a cut line for the razor, otherwise the end of a clip.
 */
import { trimKind } from "../../lanes/tools"
import type { Lane } from "../../lanes/tracks"
import type { Timeline } from "../timeline"
import { usedTool } from "../tools/used-tool"
import { hitAt } from "./hit"
import { hasMod, pointerTime } from "./pointer"
import { razorTime } from "./razor"

/** Marks what a press here would cut or take hold of. */
export function hoverLane(timeline: Timeline, event: PointerEvent, lane: Lane): void {
  // With a button down a drag may be running, and dragPlan has cleared this mark for it.
  if (event.buttons !== 0) return
  const tool = usedTool(timeline.project.tools)
  const hit = hitAt(lane, pointerTime(timeline, event), timeline.viewport.zoom())
  if (hit && tool === "razor") {
    timeline.marks.setHover({ lane: lane.id, tool, time: razorTime(timeline, event) })
    return
  }
  const { clip, edge } = hit ?? {}
  const kind = edge && trimKind(tool, hasMod(event), event.shiftKey)
  // Away from an end there is no kind, so the mark is cleared, as it is for a locked clip.
  const isFree = clip && kind && !timeline.lanes.isLocked(clip.node)
  timeline.marks.setHover(isFree ? { lane: lane.id, tool, clip, edge, kind } : null)
}
