/*
 * Previews and carries out drops of library assets and files on the lanes. Hovering and dropping
 * share landing for the time and laneAsked for the lane, so the ghost and the edit start from the
 * same answers. The marks are cleared when the drag leaves and at the start of a drop.
 */
import { addAsset, addAssets, landingOf } from "../../../actions/add-assets"
import { addFiles, droppedPaths, hasFiles } from "../../../actions/library/drop-files"
import { droppedAssets, hasAssets, heldAssets } from "../../../elements/asset-drag"
import type { Asked } from "../../../lanes/landing/paste-lanes"
import { isSwitchedOn } from "../../../lanes/state/lane-state"
import { laneId } from "../../../lanes/tracks"
import type { Timeline } from "../../timeline"
import { pointerTime } from "../pointer"
import { isSnapping, type Snapped, snapTargets, snapTimes } from "../snapping"

/** Where files land that are let go here. */
function landing(timeline: Timeline, event: DragEvent): Snapped & { time: number } {
  const { project, viewport } = timeline
  const time = Math.max(0, pointerTime(timeline, event))
  const snapped = isSnapping(event) ? snapTimes([time], snapTargets(timeline), viewport.zoom()) : { by: 0, line: null }
  // The snap may move the time below 0, so it is held there again before the picture's snap has
  // the last word.
  return { ...snapped, time: project.picture.snap(Math.max(0, time + snapped.by)) }
}

/** The lane under the pointer; none that is locked. */
function laneAsked({ project, refs, layout }: Timeline, { clientY }: DragEvent): Asked | undefined {
  for (const side of ["video", "audio"] as const) {
    const pane = refs[side]?.getBoundingClientRect()
    // The bottom edge is not part of a pane, so where two panes touch, the pointer is in just one
    // of them.
    if (!pane || clientY < pane.top || clientY >= pane.bottom) continue
    const lane = layout.laneUnder(side, clientY - pane.top)
    // A locked lane ends the search with no lane asked, and the landing is then left to the code
    // that adds the clips.
    return isSwitchedOn(project.view.tracks(), laneId(side, lane), "locked") ? undefined : { [side]: lane }
  }
  return undefined
}

export function dragAssetsOver(timeline: Timeline, event: DragEvent): void {
  if (!hasAssets(event) && !hasFiles(event)) return
  event.preventDefault()
  event.dataTransfer!.dropEffect = "copy"
  const { line, time } = landing(timeline, event)
  timeline.marks.setSnapLine(line)
  // Browsers hide the dragged data until the drop, so the preview works from heldAssets, not from
  // the event.
  timeline.marks.setGhost(landingOf(timeline.project, heldAssets(), time, laneAsked(timeline, event)))
}

/** Files are no longer over the lanes. */
export function dragAssetsOut({ marks }: Timeline): void {
  marks.setSnapLine(null)
  marks.setGhost(null)
}

export async function dropAssets(timeline: Timeline, event: DragEvent): Promise<void> {
  // Comes before the checks, so the line and the ghost go away even if nothing usable was dropped.
  dragAssetsOut(timeline)
  const dropped = droppedAssets(event)
  if (!dropped && !hasFiles(event)) return
  event.preventDefault()
  const { project } = timeline
  // Whoever drops something here goes on here.
  project.workplace.workAt("timeline")
  const { time } = landing(timeline, event)
  // Like the time, the lane is read before the first await, so later changes of the layout or the
  // scroll position don't matter.
  const lane = laneAsked(timeline, event)
  if (!dropped) await addFiles(project, await droppedPaths(event), { time, lane })
  else if (dropped.paths.length > 1) await addAssets(project, dropped.paths, time, lane)
  else await addAsset(project, dropped.path, dropped.kind, { time, lane })
  await timeline.layout.showSelected()
}
