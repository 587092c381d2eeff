import { createEffect, For, onCleanup, Show } from "solid-js"
import { Films } from "../../../host/media/exact/film/films"
import { LiveVideo } from "../../../host/media/live/live-video"
import type { SourceFile } from "../../../host/media/sources"
import type { Picture } from "../../project/picture/picture"
import { timeText } from "../gestures/texts"
import type { TrimFrame } from "../state/marks"
import type { Timeline } from "../timeline"
import styles from "./trim-monitor.module.css"

/** The frames on both sides of the cuts that a slip or a slide moves, over the Program monitor's picture. */
export function TrimMonitor(props: { timeline: Timeline }) {
  const { timeline } = props
  const { canvas } = timeline.project
  const place = () => {
    const picture = canvas()?.frame() ?? document.querySelector<HTMLElement>('[aria-label="Program"] canvas')
    const { left, top, width, height } = picture?.getBoundingClientRect() ?? new DOMRect()
    return { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` }
  }
  return (
    <Show when={timeline.marks.trimView()}>
      {(view) => (
        <div class={styles.monitor} style={place()}>
          <p>{view().title}</p>
          <div class={styles.frames}>
            <For each={[0, 1, 2, 3]}>
              {(i) => (
                <Show when={view().frames[i]}>
                  {(frame) => <Frame picture={timeline.project.picture} frame={frame()} />}
                </Show>
              )}
            </For>
          </div>
        </div>
      )}
    </Show>
  )
}

function Frame(props: { picture: Picture; frame: TrimFrame }) {
  return (
    <figure class={styles.frame}>
      <Show when={props.frame.file} fallback={<div class={styles.none}>No clip</div>} keyed>
        {(file) => <Still file={file} time={props.frame.time} />}
      </Show>
      <figcaption>
        {props.frame.label}
        <Show when={props.frame.file}>
          <time>{timeText(props.picture, props.frame.time)}</time>
        </Show>
      </figcaption>
    </figure>
  )
}

/** Wide enough for a quarter of the monitor. */
const WIDTH = 640

/** A film by itself is there much sooner than the composition. */
function Still(props: { file: SourceFile; time: number }) {
  let canvas!: HTMLCanvasElement
  const { width = 16, height = 9 } = props.file.info
  const draw = () => {
    const picture = video.picture()
    if (picture) canvas.getContext("2d")!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  }
  const video = new LiveVideo(props.file, { films: new Films(), onFrame: draw, onUnload() {} })
  createEffect(() => {
    video.stand(props.time)
    draw()
  })
  onCleanup(() => video.close())
  return <canvas ref={canvas} width={WIDTH} height={Math.round((WIDTH * height) / width)} />
}
