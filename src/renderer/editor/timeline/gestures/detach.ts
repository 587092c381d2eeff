import { detach } from "../../actions/cutting/link"
import { displayName } from "../../elements/names"
import type { Clip, Lane } from "../../lanes/tracks"
import { track } from "../../ui/pointer-drag"
import type { Timeline } from "../timeline"
import { selectIfOther } from "./selecting"
import { offsetText } from "./texts"

/** Moves the sound of a video away from its picture, or the picture from its sound. */
export function dragApart(timeline: Timeline, press: PointerEvent, clip: Clip, lane: Lane): void {
  const { project } = timeline
  const { start, end, side } = clip
  selectIfOther(timeline, clip)
  let by = 0

  function clear(): void {
    timeline.setGhost(null)
    timeline.setReadout(null)
  }

  track(
    ({ clientX, clientY }) => {
      by = Math.max(-start, project.snap((clientX - press.clientX) / timeline.zoom()))
      const label = displayName(clip.node)
      timeline.setGhost({ side, clips: [{ lane: lane.n, start: start + by, end: end + by, label }] })
      timeline.setReadout({ x: clientX, y: clientY, lines: [offsetText(timeline, by)] })
    },
    () => {
      clear()
      if (by !== 0) void detach(project, clip, by)
    },
    clear,
  )
}
