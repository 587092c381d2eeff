/*
 * Draws the open scene into a canvas fitted to the space around it, in the shape that the export
 * settings give the file. An effect follows the playhead, the picture, the settings and the
 * measured space, and asks for one animation frame when any of them changes. The drawing nests two
 * fits: the file within the canvas, then the scene within the file.
 */
import { createEffect, createSignal, onCleanup, onMount } from "solid-js"
import { drawFilm } from "../../../../runtime/draw/draw-film"
import { frameSize } from "../../../../runtime/scene/frame-size"
import { outputSize, placement } from "../../../../shared/export/picture"
import type { ExportVideo } from "../../../../shared/export/settings"
import type { EditorProject } from "../../project/editor-project"
import styles from "./export-preview.module.css"
import { PreviewTransport } from "./preview-transport"

/** The open scene as the file will show it, with bars where their shapes differ. */
export function ExportPreview(props: { project: EditorProject; video: ExportVideo }) {
  const { project } = props
  const [room, setRoom] = createSignal({ width: 0, height: 0 })
  let canvas!: HTMLCanvasElement
  // The handle of the frame that was asked for last; cancelling 0, before there is one, does
  // nothing.
  let drawing = 0

  onMount(() => {
    // The parent is measured rather than the canvas, whose own width and height are set from this
    // result.
    const observer = new ResizeObserver(([entry]) => setRoom(entry!.contentRect))
    observer.observe(canvas.parentElement!)
    onCleanup(() => observer.disconnect())
  })

  // These reads subscribe the effect. What draw reads inside the animation frame is not tracked,
  // so a new input of the picture has to be read here as well.
  createEffect(() => {
    project.playhead.tick()
    project.picture.mount()
    project.playhead.time()
    project.picture.scene()
    room()
    const { video } = props
    // Several changes before the next frame end in a single drawing, with the latest values.
    cancelAnimationFrame(drawing)
    drawing = requestAnimationFrame(() => draw(canvas, project, video, room()))
  })
  onCleanup(() => cancelAnimationFrame(drawing))

  return (
    <section class={styles.preview} aria-label="Preview">
      <div>
        <canvas ref={canvas} />
      </div>
      <PreviewTransport project={project} />
    </section>
  )
}

function draw(
  canvas: HTMLCanvasElement,
  { picture, playhead }: EditorProject,
  video: ExportVideo,
  room: { width: number; height: number },
): void {
  // Setting the size also clears the canvas and resets its transform and clip, so nothing adds up
  // between drawings. The minimum of 1 keeps a collapsed room from giving a canvas without pixels.
  canvas.width = Math.max(1, Math.round(room.width * devicePixelRatio))
  canvas.height = Math.max(1, Math.round(room.height * devicePixelRatio))
  const [mount, scene, spans] = [picture.mount(), picture.scene(), picture.spans()]
  if (!mount || !scene || !spans || room.width <= 0 || room.height <= 0) return
  const frame = frameSize(scene)
  const file = outputSize(frame.width, frame.height, video)
  // The smaller ratio lets the whole file fit: 1920x1080 in a canvas of 800x600 gives min(0.417,
  // 0.556), so it is drawn as 800x450 and moved down by 75.
  const scale = Math.min(canvas.width / file.width, canvas.height / file.height)
  const [width, height] = [file.width * scale, file.height * scale]
  const ctx = canvas.getContext("2d")!
  ctx.translate(Math.round((canvas.width - width) / 2), Math.round((canvas.height - height) / 2))
  ctx.beginPath()
  ctx.rect(0, 0, Math.round(width), Math.round(height))
  ctx.clip()
  const place = placement(frame.width, frame.height, file.width, file.height)
  ctx.translate(place.x * scale, place.y * scale)
  drawFilm(ctx, scene, playhead.time(), { media: mount.media, spans, scale: place.scale * scale })
  // Behind what is drawn: nothing in a file blends with it.
  ctx.resetTransform()
  // The clip outlives the reset of the transform, so the fill stays within the file's rectangle:
  // it covers the bars inside the file, not the space around it.
  ctx.globalCompositeOperation = "destination-over"
  ctx.fillRect(0, 0, canvas.width, canvas.height)
}
