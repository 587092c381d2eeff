/*
 * Draws the scene at the playhead onto a canvas of its own and returns it as JPEG bytes with a
 * name. The picture is first shrunk to the longest side allowed here, then encoded at falling
 * quality until it fits the size limit.
 */
import { newCanvas } from "../../../../../runtime/draw/canvas"
import { drawFilm } from "../../../../../runtime/draw/draw-film"
import { frameSize } from "../../../../../runtime/scene/frame-size"
import { YOUTUBE } from "../../../../../shared/publish/checks"
import type { EditorProject } from "../../../project/editor-project"
import { encoded } from "../../../project/picture/encoded"

const LONG_SIDE = 1280
const QUALITIES = [0.92, 0.85, 0.7, 0.5]

/** The frame at the playhead as a picture that the service takes, with a name that tells which it is. */
export function thumbnailOfFrame({ picture, playhead }: EditorProject): { name: string; image: Uint8Array } | null {
  const [shown, frame] = [picture.mount(), picture.scene()]
  // Null means that there is nothing to draw: no mounted picture or no scene.
  if (!shown || !frame) return null
  const { width, height } = frameSize(frame)
  // A 1920 × 1080 scene gives 1280 / 1920 ≈ 0.667 and so a canvas of 1280 × 720. One of 640 × 360
  // would give 2 and is held at 1: small scenes aren't blown up.
  const scale = Math.min(1, LONG_SIDE / Math.max(width, height))
  const ctx = newCanvas(Math.round(width * scale), Math.round(height * scale))
  drawFilm(ctx, frame, playhead.time(), { media: shown.media, spans: shown.spans(), scale })
  let image = encoded(ctx.canvas, "image/jpeg", QUALITIES[0])
  // Stops at the first quality that fits. If 0.5 is still too large, that image is returned all
  // the same, so the caller can't take the limit as kept.
  for (const quality of QUALITIES.slice(1)) {
    if (image.length <= YOUTUBE.thumbnailMaxBytes) break
    image = encoded(ctx.canvas, "image/jpeg", quality)
  }
  // The scene "Main" at 3.5 seconds becomes "Main-3_50s".
  const at = playhead.time().toFixed(2).replace(".", "_")
  const name = `${frame.props.name || frame.id || "scene"}-${at}s`
  return { name, image }
}
