import { clamp } from "../../../../shared/numbers"
import { DIVIDER_H, SPLIT, SPLIT_MAX, SPLIT_MIN } from "../../lanes/panes"
import { track } from "../../ui/pointer-drag"
import type { Timeline } from "../timeline"

/** Shares the height between pictures and sounds. */
export function dragDivider({ project, tracksH, setSplit }: Timeline, press: PointerEvent): void {
  if (press.button !== 0) return
  const first = project.tracksView().split ?? SPLIT
  const room = Math.max(1, tracksH() - DIVIDER_H)
  let split = first
  track(
    ({ clientY }) => {
      split = clamp(first + (clientY - press.clientY) / room, SPLIT_MIN, SPLIT_MAX)
      setSplit(split)
    },
    () => {
      if (split !== first) project.setTracks({ split })
      setSplit(null)
    },
  )
}
