import { wheelZoom } from "../../ui/wheel-zoom"
import type { PaneSide } from "../state/lane-layout"
import type { Timeline } from "../timeline"
import { hasMod, laneX } from "./pointer"

/** With the modifier the wheel zooms at the pointer, sideways it goes through time, and else through the lanes. */
export function turnWheel(timeline: Timeline, event: WheelEvent): void {
  const { deltaX, deltaY, shiftKey } = event
  timeline.holdView()
  if (hasMod(event)) {
    event.preventDefault()
    timeline.zoomAt(Math.max(0, laneX(timeline, event)), timeline.zoom() * wheelZoom(event))
    return
  }
  if (Math.abs(deltaX) > Math.abs(deltaY) || shiftKey) {
    event.preventDefault()
    timeline.setScroll(timeline.scroll() + (shiftKey ? deltaY || deltaX : deltaX) / timeline.zoom())
    return
  }
  for (const side of ["video", "audio"] as const) {
    if (isOver(timeline, event, side)) {
      // Pictures are counted from their foot.
      timeline.setPaneScroll(side, timeline.pane(side).scroll + (side === "video" ? -deltaY : deltaY))
    }
  }
}

const isOver = ({ refs }: Timeline, { target }: Event, side: PaneSide) =>
  target instanceof Node && refs[side]?.contains(target) === true
