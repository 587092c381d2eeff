import type { SceneNode } from "../../../runtime/scene/node"
import type { OfflineMedia } from "../../../shared/export/offline"
import { type ExportRange, exportSpan } from "../../../shared/export/plan"
import { invalidInput } from "../../../shared/failure"
import { lostData, offlineMedia } from "../../plan/offline-media"
import type { Window } from "../../plan/scene-clips"
import { type ExactMount, lengthOf, rateOf, requireSynced, workAreaOf } from "../exact-frame"

/** The part of the scene that an export covers: the range asked for, whose frames are the scene's own, or its work area. */
export function coveredSpan(mount: ExactMount, scene: SceneNode, range?: ExportRange): Window {
  const spans = mount.spans()
  return exportSpan(workAreaOf(scene, spans), lengthOf(scene, spans), range, rateOf(mount, scene, spans))
}

/** All that an export of that part would lack, as far as it was waited for. */
export function missingIn(mount: ExactMount, scene: SceneNode, window: Window): OfflineMedia[] {
  const data = mount.lostData === undefined ? [] : [lostData(mount.lostData, scene)]
  return [...offlineMedia(mount.media, scene, mount.spans(), window), ...data]
}

/** As `coveredSpan`, for what can only be made of a scene in which everything has its place and that lasts. */
export function requiredSpan(mount: ExactMount, scene: SceneNode, id: string, range?: ExportRange): Window {
  requireSynced(scene, mount.spans())
  const span = coveredSpan(mount, scene, range)
  if (span[1] > span[0]) return span
  throw invalidInput(
    `Scene ${id} has no length: nothing in it has a duration yet. Add a clip, or give its children an end, then export.`,
  )
}
