import { srcFileName } from "../../../shared/media/src-name"
import type { EditorProject } from "../project/editor-project"
import { errText, notify } from "../ui/toast"

/** Saves what is drawn as a PNG, where the person says. */
export async function savePicture(
  { id, main }: EditorProject,
  name: string,
  draw: () => HTMLCanvasElement,
): Promise<void> {
  try {
    const png = await new Promise<Blob | null>((encoded) => draw().toBlob(encoded, "image/png"))
    if (!png) throw new Error("The picture could not be encoded.")
    const path = await main.invoke("project:save-frame", id, name, new Uint8Array(await png.arrayBuffer()))
    if (path) notify(`Saved ${srcFileName(path)}`)
  } catch (error) {
    notify(`Failed to capture frame: ${errText(error)}`, "error")
  }
}
