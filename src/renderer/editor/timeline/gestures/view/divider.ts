/*
 * Turns a drag into the video's share of the height, shown through the layout on each move and
 * stored in the view once, at the end.
 */
import { clamp } from "../../../../../shared/numbers"
import { DIVIDER_H, SPLIT_MAX, SPLIT_MIN } from "../../../lanes/panes"
import { track } from "../../../ui/pointer-drag"
import type { Timeline } from "../../timeline"

/** Shares the height between pictures and sounds. */
export function dragDivider({ project, layout }: Timeline, press: PointerEvent): void {
  if (press.button !== 0) return
  // At least 1, since shares are found by dividing by it.
  const room = Math.max(1, layout.tracksH() - DIVIDER_H)
  const first = project.view.tracks().split ?? layout.sizes().video / room
  let split = first
  track(
    ({ clientY }) => {
      split = clamp(first + (clientY - press.clientY) / room, SPLIT_MIN, SPLIT_MAX)
      layout.setSplit(split)
    },
    () => {
      // Stored before the passing split is cleared.
      if (split !== first) project.view.setTracks({ split })
      layout.setSplit(null)
    },
  )
}
