/*
 * Drags one half of a linked clip through time. Moving only draws a ghost and a readout, and the
 * project's clips stay untouched until the drop hands the last shift to `detach`. That is why
 * cancelling needs no more than clearing the marks.
 */
import { detach } from "../../../actions/cutting/link"
import { displayName } from "../../../elements/names"
import type { Clip, Lane } from "../../../lanes/tracks"
import { dragOrClick } from "../../../ui/pointer-drag"
import type { Timeline } from "../../timeline"
import { offsetText } from "../texts"

/** Moves the sound of a video away from its picture, or the picture from its sound. A click selects the clip alone. */
export function dragApart({ project, marks, viewport }: Timeline, press: PointerEvent, clip: Clip, lane: Lane): void {
  const { node, start, end, side } = clip
  project.selection.select(node.source)
  let by = 0

  function clear(): void {
    marks.setGhost(null)
    marks.setReadout(null)
  }

  const drag = {
    move({ clientX, clientY }: PointerEvent) {
      // The shift is snapped first and then kept from going before zero: a clip that starts at 1.5
      // goes back by 1.5 at most.
      by = Math.max(-start, project.picture.snap((clientX - press.clientX) / viewport.zoom()))
      const label = displayName(node)
      marks.setGhost({ side, clips: [{ lane: lane.n, start: start + by, end: end + by, label }] })
      marks.setReadout({ x: clientX, y: clientY, lines: [offsetText(project.picture, by)] })
    },
    drop() {
      clear()
      if (by !== 0) void detach(project, clip, by)
    },
    cancel: clear,
  }
  dragOrClick(press, () => drag, undefined, "x")
}
