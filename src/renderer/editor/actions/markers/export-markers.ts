/*
 * Turns the open scene's markers into CSV text and hands it to the main process to save under a
 * name made from the scene's.
 */
import { sceneMarkers } from "../../../../runtime/timing/markers"
import { srcFileName } from "../../../../shared/media/src-name"
import { displayName } from "../../elements/names"
import { markerCsv } from "../../lanes/markers/markers-report"
import type { EditorProject } from "../../project/editor-project"
import { errText, notify } from "../../ui/toast"

/** Saves the scene's markers as a table, where the person says. */
export async function exportMarkers({ id, main, picture }: EditorProject): Promise<void> {
  const shown = picture.scene()
  // Without an open scene nothing happens and nothing is said.
  if (!shown) return
  const name = displayName(shown)
  try {
    const text = markerCsv(name, sceneMarkers(shown), picture.fps())
    const path = await main.invoke("project:save-report", id, `${name}-markers`, "csv", text)
    // No path back means that no file was saved, so there is no message.
    if (path) notify(`Saved ${srcFileName(path)}`)
  } catch (error) {
    notify(`Failed to export markers: ${errText(error)}`, "error")
  }
}
