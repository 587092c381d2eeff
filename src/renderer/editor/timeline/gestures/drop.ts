/*
 * Handles library assets and files dragged over the timeline. While they hover, landing yields
 * only the snap line; on the drop it yields the time at which they are added, and the selection is
 * then brought into view.
 */
import { addAsset, addAssets } from "../../actions/add-assets"
import { addFiles, droppedPaths, hasFiles } from "../../actions/library/drop-files"
import { droppedAssets, hasAssets } from "../../elements/asset-drag"
import type { Timeline } from "../timeline"
import { pointerTime } from "./pointer"
import { showSelected } from "./selecting"
import { isSnapping, type Snapped, snapTargets, snapTimes } from "./snapping"

/** Where files land that are let go here. */
function landing(timeline: Timeline, event: DragEvent): Snapped & { time: number } {
  const { project, zoom } = timeline
  const time = Math.max(0, pointerTime(timeline, event))
  const snapped = isSnapping(event) ? snapTimes([time], snapTargets(timeline), zoom()) : { by: 0, line: null }
  // Held at 0 again, since snapping can move the time back, and only then passed to the project's
  // own snap.
  return { ...snapped, time: project.snap(Math.max(0, time + snapped.by)) }
}

export function dragAssetsOver(timeline: Timeline, event: DragEvent): void {
  if (!hasAssets(event) && !hasFiles(event)) return
  // Without this the browser would not allow a drop here.
  event.preventDefault()
  event.dataTransfer!.dropEffect = "copy"
  timeline.setSnapLine(landing(timeline, event).line)
}

export async function dropAssets(timeline: Timeline, event: DragEvent): Promise<void> {
  timeline.setSnapLine(null)
  const dropped = droppedAssets(event)
  if (!dropped && !hasFiles(event)) return
  event.preventDefault()
  const { project } = timeline
  // Whoever drops something here goes on here.
  project.setTimelineFocus(true)
  const { time } = landing(timeline, event)
  // droppedPaths is called before anything is awaited, while the event's data can still be read.
  if (!dropped) await addFiles(project, await droppedPaths(event), { time })
  else if (dropped.paths.length > 1) await addAssets(project, dropped.paths, time)
  else await addAsset(project, dropped.path, dropped.kind, { time })
  await showSelected(timeline)
}
