/*
 * Lets library assets and files from the computer be dropped on the picture. `allowAssets` answers
 * while they are dragged over it, and `dropAssets` adds them, with `placeOf` turning the pointer's
 * place into scene pixels.
 */
import { inverse, mapPoint, type Point } from "../../../../runtime/draw/matrix"
import { addAsset, addAssets } from "../../actions/add-assets"
import { addFiles, droppedPaths, hasFiles } from "../../actions/library/drop-files"
import { droppedAssets, hasAssets } from "../../elements/asset-drag"
import { contains } from "./drawn"
import type { ProgramMonitor } from "./program-monitor"

export function allowAssets(event: DragEvent): void {
  if (!hasAssets(event) && !hasFiles(event)) return
  // The browser permits a drop only where the default is prevented.
  event.preventDefault()
  event.dataTransfer!.dropEffect = "copy"
}

/** Adds files of a library or of the computer to the scene, a single one where it was dropped. */
export async function dropAssets(monitor: ProgramMonitor, event: DragEvent): Promise<void> {
  const { project } = monitor
  const dropped = droppedAssets(event)
  if (!dropped && !hasFiles(event)) return
  event.preventDefault()
  // Taken before anything is awaited, so the place is measured against the picture that was
  // dropped on.
  const at = placeOf(monitor, event)
  if (!dropped) await addFiles(project, await droppedPaths(event), { at })
  else if (dropped.paths.length > 1)
    await addAssets(project, dropped.paths, project.picture.snap(project.playhead.time()))
  else await addAsset(project, dropped.path, dropped.kind, { at })
}

/** In pixels of the scene; nothing beside its picture. */
function placeOf({ drawn }: ProgramMonitor, { offsetX: x, offsetY: y }: DragEvent): Point | undefined {
  const frame = drawn().scene
  // Undefined when no scene was drawn, the pointer is outside its frame or the matrix has no
  // inverse; the assets are then added without a place.
  const toScene = frame && contains(frame, { x, y }) ? inverse(frame.matrix) : undefined
  const at = toScene && mapPoint(toScene, { x, y })
  return at && { x: Math.round(at.x), y: Math.round(at.y) }
}
