/*
 * Renders the current scene once, at its own frame size and a scale of 1, and leaves the saving to
 * savePicture.
 */
import { newCanvas } from "../../../../runtime/draw/canvas"
import { drawFilm } from "../../../../runtime/draw/draw-film"
import { frameSize } from "../../../../runtime/scene/frame-size"
import { savePicture } from "../../monitor/save-picture"
import type { EditorProject } from "../../project/editor-project"

/** Saves the picture at the playhead, as large as the scene. */
export async function saveFrame(project: EditorProject): Promise<void> {
  const [shown, frame] = [project.picture.mount(), project.picture.scene()]
  if (!shown || !frame) return
  // An empty scene name falls back to the id, because || is used. The drawing is passed as a
  // function, so savePicture decides when it runs.
  await savePicture(project, `${project.info()?.name ?? "project"}-${frame.props.name || frame.id}`, () => {
    const { width, height } = frameSize(frame)
    const ctx = newCanvas(width, height)
    drawFilm(ctx, frame, project.playhead.time(), { media: shown.media, spans: shown.spans(), scale: 1 })
    return ctx.canvas
  })
}
