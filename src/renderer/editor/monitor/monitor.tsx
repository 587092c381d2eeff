import { createEffect, createSignal, onCleanup, onMount } from "solid-js"
import { drawScene } from "../../../runtime/draw/draw-scene"
import { frameSize } from "../../../runtime/scene/frame-size"
import type { EditorProject } from "../project/editor-project"
import styles from "./monitor.module.css"

/** The frame at the playhead, as large as there is room. */
export function Monitor(props: { project: EditorProject }) {
  const { project } = props
  const [room, setRoom] = createSignal({ width: 0, height: 0 })
  let holder!: HTMLDivElement
  let canvas!: HTMLCanvasElement
  let drawing = 0

  onMount(() => {
    const observer = new ResizeObserver(([entry]) => setRoom(entry!.contentRect))
    observer.observe(holder)
    onCleanup(() => observer.disconnect())
  })
  // However much changed, a frame is drawn once for each that the display shows. The request stands through later
  // changes: while the project plays there is always another one before its turn comes.
  createEffect(() => {
    project.tick()
    room()
    drawing ||= requestAnimationFrame(draw)
  })
  onCleanup(() => cancelAnimationFrame(drawing))

  function draw(): void {
    drawing = 0
    const mount = project.mount()
    const scene = project.scene()
    if (!mount || !scene) {
      // Nothing stands there, not the last scene either.
      canvas.width = 0
      return
    }
    const { width, height } = frameSize(scene)
    const fit = Math.min(room().width / width, room().height / height)
    const scale = fit * devicePixelRatio
    canvas.style.width = `${width * fit}px`
    canvas.style.height = `${height * fit}px`
    const [deviceWidth, deviceHeight] = [Math.round(width * scale), Math.round(height * scale)]
    if (canvas.width !== deviceWidth) canvas.width = deviceWidth
    if (canvas.height !== deviceHeight) canvas.height = deviceHeight
    const context = canvas.getContext("2d")!
    context.clearRect(0, 0, deviceWidth, deviceHeight)
    drawScene(context, scene, project.time(), { media: mount.media, spans: mount.spans(), scale })
  }

  return (
    <div class={styles.monitor} ref={holder}>
      <canvas ref={canvas} width={0} height={0} />
    </div>
  )
}
