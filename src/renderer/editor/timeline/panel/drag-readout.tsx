import { Index, Show } from "solid-js"
import { windowHeight, windowWidth } from "../../ui/window-size"
import type { Marks } from "../state/marks"
import styles from "./drag-readout.module.css"

/** The room that it takes at most, in pixels. */
const ROOM_W = 330
const ROOM_H = 80

/** How far a drag has come, beside the pointer. */
export function DragReadout(props: { marks: Marks }) {
  return (
    <Show when={props.marks.readout()}>
      {(readout) => (
        <div
          class={styles.readout}
          role="status"
          style={{
            left: `${Math.min(readout().x + 14, windowWidth() - ROOM_W)}px`,
            top: `${Math.min(readout().y + 18, windowHeight() - ROOM_H)}px`,
          }}
        >
          <Index each={readout().lines}>{(line) => <div>{line()}</div>}</Index>
          <Show when={readout().error}>
            <p>{readout().error}</p>
          </Show>
        </div>
      )}
    </Show>
  )
}
