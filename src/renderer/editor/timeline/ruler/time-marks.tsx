/*
 * Turns two times into horizontal offsets by the viewport. The playhead is hidden once it is more
 * than a pixel outside the lane; the snap line exists only while its time isn't null, so a snap to
 * 0 still shows.
 */
import { Show } from "solid-js"
import type { Timeline } from "../timeline"
import styles from "./time-marks.module.css"

/** The playhead, and the time that a drag snapped to, across all lanes. */
export function TimeMarks(props: { timeline: Timeline }) {
  const { timeline } = props
  const x = () => timeline.viewport.x(timeline.project.playhead.time())
  const place = (x: number) => ({ transform: `translateX(${Math.round(x)}px)` })
  return (
    <>
      <div class={styles.playhead} hidden={x() < -1 || x() > timeline.viewport.laneW() + 1} style={place(x())} />
      <Show when={timeline.marks.snapLine() !== null}>
        <div class={styles.snap} style={place(timeline.viewport.x(timeline.marks.snapLine()!))} />
      </Show>
    </>
  )
}
