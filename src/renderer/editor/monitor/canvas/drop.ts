import { inverse, mapPoint } from "../../../../runtime/draw/matrix"
import { addAsset, addAssets } from "../../actions/add-assets"
import { droppedAssets, hasAssets } from "../../elements/asset-drag"
import { contains } from "./drawn"
import type { ProgramMonitor } from "./program-monitor"

export function allowAssets(event: DragEvent): void {
  if (!hasAssets(event)) return
  event.preventDefault()
  event.dataTransfer!.dropEffect = "copy"
}

/** Adds library files to the scene, a single one where it was dropped. */
export function dropAssets({ project, drawn }: ProgramMonitor, event: DragEvent): void {
  const dropped = droppedAssets(event)
  if (!dropped) return
  event.preventDefault()
  if (dropped.paths.length > 1) {
    void addAssets(project, dropped.paths, project.snap(project.time()))
    return
  }
  const frame = drawn().scene
  const point = { x: event.offsetX, y: event.offsetY }
  const toScene = frame && contains(frame, point) ? inverse(frame.matrix) : undefined
  const at = toScene && mapPoint(toScene, point)
  void addAsset(project, dropped.path, dropped.kind, { at: at && { x: Math.round(at.x), y: Math.round(at.y) } })
}
