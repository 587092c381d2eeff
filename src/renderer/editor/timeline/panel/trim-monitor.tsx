import { createEffect, For, onCleanup, Show } from "solid-js"
import { LATE_FRAME_S } from "../../../../shared/time"
import { timeText } from "../gestures/texts"
import type { TrimFrame } from "../state/marks"
import type { Timeline } from "../timeline"
import styles from "./trim-monitor.module.css"

const SAME_S = 0.001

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
    <Show when={timeline.trimView()}>
      {(view) => (
        <div class={styles.monitor} style={place()}>
          <p>{view().title}</p>
          <div class={styles.frames}>
            <For each={[0, 1, 2, 3]}>
              {(i) => <Show when={view().frames[i]}>{(frame) => <Frame timeline={timeline} frame={frame()} />}</Show>}
            </For>
          </div>
        </div>
      )}
    </Show>
  )
}

function Frame(props: { timeline: Timeline; frame: TrimFrame }) {
  return (
    <figure class={styles.frame}>
      <Show when={props.frame.url} fallback={<div class={styles.none}>No clip</div>}>
        {(url) => <Still url={url()} time={props.frame.time} />}
      </Show>
      <figcaption>
        {props.frame.label}
        <Show when={props.frame.url}>
          <time>{timeText(props.timeline, props.frame.time)}</time>
        </Show>
      </figcaption>
    </figure>
  )
}

/** Plain media seeks much faster than the composition renders. */
function Still(props: { url: string; time: number }) {
  let video!: HTMLVideoElement
  const seek = () => {
    // Read in any case, so that each change of it is followed once the file has opened.
    const time = props.time + LATE_FRAME_S
    if (video.readyState > 0 && Math.abs(video.currentTime - time) > SAME_S) video.currentTime = time
  }
  createEffect(seek)
  onCleanup(() => {
    video.removeAttribute("src")
    video.load()
  })
  return <video ref={video} src={props.url} muted preload="auto" onLoadedMetadata={seek} />
}
