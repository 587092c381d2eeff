import { wheelZoom } from "../../../ui/wheel-zoom"
import type { PaneSide } from "../../state/lane-layout"
import type { Timeline } from "../../timeline"
import { hasMod, laneX } from "../pointer"

/** With the modifier the wheel zooms at the pointer, sideways it goes through time, and else through the lanes. */
export function turnWheel(timeline: Timeline, event: WheelEvent): void {
  const { deltaX, deltaY, shiftKey } = event
  timeline.viewport.holdView()
  if (hasMod(event)) {
    event.preventDefault()
    timeline.viewport.zoomAt(Math.max(0, laneX(timeline, event)), timeline.viewport.zoom() * wheelZoom(event))
    return
  }
  if (Math.abs(deltaX) > Math.abs(deltaY) || shiftKey) {
    event.preventDefault()
    timeline.viewport.setScroll(
      timeline.viewport.scroll() + (shiftKey ? deltaY || deltaX : deltaX) / timeline.viewport.zoom(),
    )
    return
  }
  for (const side of ["video", "audio"] as const) {
    if (isOver(timeline, event, side)) {
      // Pictures are counted from their foot.
      timeline.layout.setPaneScroll(side, timeline.layout.pane(side).scroll + (side === "video" ? -deltaY : deltaY))
    }
  }
}

const isOver = ({ refs }: Timeline, { target }: Event, side: PaneSide) =>
  target instanceof Node && refs[side]?.contains(target) === true
