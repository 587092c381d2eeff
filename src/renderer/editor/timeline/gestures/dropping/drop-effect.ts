import { applyOnto, dropRefusal } from "../../../actions/effects/apply-effect"
import { carriedEffect, droppedEffect, refuseEffect } from "../../../elements/effect-drag"
import type { Lane } from "../../../lanes/tracks"
import type { Marks } from "../../state/marks"
import type { Timeline } from "../../timeline"
import { hitAt } from "../hit"
import { pointerTime } from "../pointer"

const clipUnder = (timeline: Timeline, event: DragEvent, lane: Lane | undefined) =>
  lane && hitAt(lane, pointerTime(timeline, event), timeline.viewport.zoom())?.clip

/** Shows what an effect would go on. Where there is no lane, it can't be let go. */
export function dragEffectOver(timeline: Timeline, event: DragEvent, lane?: Lane): void {
  const entry = carriedEffect()
  if (!entry || event.defaultPrevented) return
  event.preventDefault()
  const clip = clipUnder(timeline, event, lane)
  const refusal = dropRefusal(timeline.project, entry, clip)
  refuseEffect(refusal)
  event.dataTransfer!.dropEffect = refusal === undefined ? "copy" : "none"
  timeline.marks.setAimed(refusal === undefined && clip ? clip : null)
}

export function dragEffectOut(marks: Marks, { relatedTarget }: DragEvent): void {
  marks.setAimed(null)
  // Without a next element the drag ends here, and is to say why it came to nothing.
  if (relatedTarget) refuseEffect(undefined)
}

export function dropEffect(timeline: Timeline, event: DragEvent, lane: Lane): void {
  const entry = droppedEffect(event)
  const clip = clipUnder(timeline, event, lane)
  if (!entry || !clip) return
  event.preventDefault()
  refuseEffect(undefined)
  timeline.marks.setAimed(null)
  void applyOnto(timeline.project, entry, clip.node, clip.side)
}
