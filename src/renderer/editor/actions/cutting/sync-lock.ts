import { lanesOf } from "../../cuts/trim/edit-points"
import { isSwitchedOn, switched, withLanes } from "../../lanes/state/lane-state"
import type { EditorProject } from "../../project/editor-project"
import { selectedClips } from "../selection/selected"

/** Has ripples leave the lanes of the selected clips alone, or all lanes; when one of them is left already, none is. */
export function toggleSyncLock(project: EditorProject): void {
  const timeline = project.timeline.view()
  if (!timeline) return
  const { video, audio } = timeline.tracks()
  const selected = lanesOf(selectedClips(project.selection, timeline.model()))
  const all = [...timeline.captionLanes(), ...video, ...audio].map(({ id }) => id)
  const lanes = selected.size > 0 ? [...selected] : all
  const view = project.view.tracks()
  const isOn = lanes.every((id) => isSwitchedOn(view, id, "syncLock"))
  project.view.setTracks({ lanes: withLanes(view, lanes, switched("syncLock", !isOn)) })
}
