/*
 * Draws the ruler and the bar above the keyframe lane, and turns a press or drag on them into
 * playhead times. The ticks follow the clip's span, the lane's width and the frame rate.
 */
import { createMemo, For, Show } from "solid-js"
import { clamp } from "../../../../../shared/numbers"
import { displayName } from "../../../elements/names"
import { timeFormat } from "../../../project/playback/preferences"
import { track } from "../../../ui/pointer-drag"
import { formatTime } from "../../../ui/times/time-format"
import type { EffectControls } from "../effect-controls"
import type { ShownClip } from "../shown-clip"
import styles from "./lane-head.module.css"
import { fitsLabel, laneTicks } from "./lane-ticks"

/** The clip's time as a ruler, and the clip itself as a bar. A press goes there. */
export function LaneHead(props: { panel: EffectControls; shown: ShownClip }) {
  const { project, laneWidth } = props.panel
  const ticks = createMemo(() => laneTicks(...props.shown.span, laneWidth(), project.picture.fps()))

  // The press itself seeks once, and track then hands later pointer moves to the same function.
  function seek(press: PointerEvent & { currentTarget: Element }): void {
    if (press.button !== 0) return
    press.preventDefault()
    // Measured now, since the browser clears currentTarget once the press has been dispatched.
    const { left, width } = press.currentTarget.getBoundingClientRect()
    if (project.playhead.playing()) project.playback.pause()
    const go = ({ clientX }: PointerEvent) => {
      // The span is read again on each move. With left 100, width 400 and a span of 10 to 18 s, a
      // pointer at 200 gives a share of 0.25 and so 12 s, before snapping. Beyond the ends the
      // clamp holds it to the clip, and the minimum of 1 prevents division by zero.
      const [start, end] = props.shown.span
      const share = clamp((clientX - left) / Math.max(1, width), 0, 1)
      project.playback.setTime(project.picture.snap(start + share * (end - start)))
    }
    go(press)
    track(go, () => {})
  }

  return (
    <div class={styles.head} style={{ width: `${laneWidth()}px` }} on:pointerdown={seek}>
      <div class={styles.ruler}>
        <For each={ticks()}>
          {({ time, x, isMajor }) => (
            <i data-major={isMajor ? "" : undefined} style={{ left: `${x}px` }}>
              <Show when={isMajor && fitsLabel(x, laneWidth())}>
                <span>{formatTime(time, timeFormat(), project.picture.fps())}</span>
              </Show>
            </i>
          )}
        </For>
      </div>
      <div class={styles.clip}>{displayName(props.shown.clip)}</div>
    </div>
  )
}
