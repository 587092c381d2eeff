/*
 * Lays out the panel for the clip at work: rows for video and audio, the head of the lane, the
 * playhead, the divider and the time. A ResizeObserver feeds the panel's width into the shared
 * state, from which the widths of list and lane follow and return to the styles as CSS variables.
 * Dragging the divider stores a new split, which takes the same way back. Without a clip, only a
 * notice is shown, but the outer box stays and goes on being measured.
 */
import { onCleanup, onMount, Show } from "solid-js"
import { clipTitle } from "../../actions/selection/clip-at-work"
import { setEffectSplit } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { timeFormat } from "../../project/playback/preferences"
import { Empty } from "../../ui/notices/empty"
import { Sash } from "../../ui/sash"
import { formatTime } from "../../ui/times/time-format"
import { createEffectControls, type EffectControls } from "./effect-controls"
import styles from "./effect-controls-panel.module.css"
import { LaneHead } from "./lane/lane-head"
import { MIN_LIST, widestList } from "./lane/lane-widths"
import { SideRows } from "./rows/side-rows"
import type { ShownClip } from "./shown-clip"

/** All that can be set of a clip over time, with the keyframes in line with it. */
export function EffectControlsPanel(props: { project: EditorProject }) {
  // A component's body runs once, so the panel stays with the project that it was created with.
  const { project } = props
  const panel = createEffectControls(project)
  let box!: HTMLDivElement
  // The box exists only once the elements are made, so it is measured from here on. Until the
  // first report the width is 0, and the lane counts as 1 pixel wide.
  onMount(() => {
    const observer = new ResizeObserver(() => panel.setWidth(box.clientWidth))
    observer.observe(box)
    // Without this the observer would go on setting the width of a panel that is gone.
    onCleanup(() => observer.disconnect())
  })

  return (
    <div
      ref={box}
      class={styles.panel}
      style={{ "--list": `${panel.listWidth()}px`, "--lane": `${panel.laneWidth()}px` }}
      // The arrow keys step through frames, and Space plays, as on the timeline.
      data-place="timeline"
    >
      <Show when={panel.shown()} fallback={<Empty>(no clip selected)</Empty>}>
        {(shown) => (
          <div class={styles.clip}>
            <h3 class={styles.title}>{clipTitle(project.picture, shown().clip)}</h3>
            <div class={styles.rows}>
              <SideRows panel={panel} side="video" title="Video" />
              <SideRows panel={panel} side="audio" title="Audio" />
            </div>
            <div class={styles.head}>
              <LaneHead panel={panel} shown={shown()} />
            </div>
            <Playhead panel={panel} span={shown().span} />
            <div class={styles.divider}>
              <Sash
                axis="x"
                label="Width of the list"
                size={panel.listWidth()}
                min={MIN_LIST}
                max={widestList(panel.width())}
                onResize={setEffectSplit}
                onReset={() => setEffectSplit(0)}
              />
            </div>
            <footer class={styles.foot}>
              {formatTime(project.playhead.time(), timeFormat(), project.picture.fps())}
            </footer>
          </div>
        )}
      </Show>
    </div>
  )
}

function Playhead(props: { panel: EffectControls; span: ShownClip["span"] }) {
  const { project, laneWidth } = props.panel
  // Where the playhead is within the clip's span: at 2 s in a span from 1 to 3 it is 0.5, which is
  // 200 pixels on a lane of 400. The lower bound keeps a span of no length from dividing by zero.
  const share = () => {
    const [start, end] = props.span
    return (project.playhead.time() - start) / Math.max(1e-9, end - start)
  }
  // Both ends count as inside. Beyond them the line is taken away, not held at the edge.
  return (
    <Show when={share() >= 0 && share() <= 1}>
      <div class={styles.playhead} style={{ transform: `translateX(${share() * laneWidth()}px)` }} />
    </Show>
  )
}
