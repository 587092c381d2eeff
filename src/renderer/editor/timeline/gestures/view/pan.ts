import { track } from "../../../ui/pointer-drag"
import type { Timeline } from "../../timeline"
import { laneX } from "../pointer"

/** The lanes follow the pointer. */
export function pan({ refs, viewport, layout }: Timeline, press: PointerEvent): void {
  const side = press.target instanceof Node && refs.audio?.contains(press.target) ? "audio" : "video"
  const scroll = viewport.scroll()
  const paneScroll = layout.pane(side).scroll
  track(
    ({ clientX, clientY }) => {
      viewport.setScroll(scroll - (clientX - press.clientX) / viewport.zoom())
      const down = clientY - press.clientY
      layout.setPaneScroll(side, paneScroll + (side === "video" ? down : -down))
    },
    () => {},
  )
}

/** Twice as near, or with Alt half. The time under the pointer stays there. */
export function zoomAtPointer(timeline: Timeline, press: PointerEvent): void {
  timeline.viewport.zoomAt(Math.max(0, laneX(timeline, press)), timeline.viewport.zoom() * (press.altKey ? 0.5 : 2))
}
