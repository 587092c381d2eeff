/*
 * Encodes a drawn canvas as PNG, has the main process save it and tells the outcome in a toast.
 */
import { srcFileName } from "../../../shared/media/src-name"
import type { EditorProject } from "../project/editor-project"
import { encoded } from "../project/picture/encoded"
import { errText, notify } from "../ui/toast"

/** Saves what is drawn as a PNG, where the person says. */
export async function savePicture(
  { id, main }: EditorProject,
  name: string,
  draw: () => HTMLCanvasElement,
): Promise<void> {
  // The drawing runs in here too, so its failure is told like a failed save.
  try {
    const path = await main.invoke("project:save-frame", id, name, encoded(draw(), "image/png"))
    if (path) notify(`Saved ${srcFileName(path)}`)
  } catch (error) {
    notify(`Failed to capture frame: ${errText(error)}`, "error")
  }
}
