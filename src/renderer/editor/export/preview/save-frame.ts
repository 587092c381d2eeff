import { drawScene } from "../../../../runtime/draw/draw-scene"
import { newCanvas } from "../../../../runtime/draw/drawing"
import { frameSize } from "../../../../runtime/scene/frame-size"
import type { EditorProject } from "../../project/editor-project"
import { errText, notify } from "../../ui/toast"
import { fileName } from "../file-path"

/** Saves the picture at the playhead, as large as the scene. */
export async function saveFrame({ id, main, info, mount, scene, time }: EditorProject): Promise<void> {
  const [shown, frame] = [mount(), scene()]
  if (!shown || !frame) return
  try {
    const { width, height } = frameSize(frame)
    const ctx = newCanvas(width, height)
    drawScene(ctx, frame, time(), { media: shown.media, spans: shown.spans(), scale: 1 })
    const png = await new Promise<Blob | null>((encoded) => ctx.canvas.toBlob(encoded, "image/png"))
    if (!png) throw new Error("The picture could not be encoded.")
    const name = `${info()?.name ?? "project"}-${frame.props.name || frame.id}`
    const path = await main.invoke("project:save-frame", id, name, new Uint8Array(await png.arrayBuffer()))
    if (path) notify(`Saved ${fileName(path)}`)
  } catch (error) {
    notify(`Failed to capture frame: ${errText(error)}`, "error")
  }
}
