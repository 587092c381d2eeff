import { Show } from "solid-js"
import { timeFormat } from "../../project/playback/preferences"
import { TimecodeField } from "../../ui/fields/numbers/timecode-field"
import { type Drag, dragOrClick } from "../../ui/pointer-drag"
import { formatTime } from "../../ui/times/time-format"
import type { Timeline } from "../timeline"
import styles from "./time-field.module.css"

/** The playhead's time: a drag moves it by frames, a click lets it be typed. */
export function TimeField(props: { timeline: Timeline }) {
  const { timeline } = props
  const { project } = timeline

  function press(event: PointerEvent): void {
    if (event.button !== 0) return
    const { fps } = project.picture
    const first = Math.round(project.playhead.time() * fps())
    const goTo = (frame: number) => project.playback.setTime(Math.max(0, frame) / fps())
    const drag: Drag = {
      move: ({ clientX, shiftKey }) => goTo(first + Math.trunc((clientX - event.clientX) * (shiftKey ? 10 : 1))),
      drop() {},
      cancel: () => goTo(first),
    }
    dragOrClick(
      event,
      () => drag,
      () => timeline.marks.setEditingTime(true),
      "x",
    )
  }

  return (
    <Show
      when={timeline.marks.editingTime()}
      fallback={
        <time class={styles.time} data-tip="Drag to scrub, or click to type a time" on:pointerdown={press}>
          {formatTime(project.playhead.time(), timeFormat(), project.picture.fps())}
        </time>
      }
    >
      <TimecodeField
        class={styles.time}
        label="Timecode"
        time={project.playhead.time()}
        fps={project.picture.fps()}
        format={timeFormat()}
        onSeek={(time) => project.playback.setTime(time)}
        onClose={() => timeline.marks.setEditingTime(false)}
      />
    </Show>
  )
}
