import { Show } from "solid-js"
import styles from "./progress.module.css"

/** How far something has come, from 0 to 1; without a value only that it goes on. */
export function Progress(props: {
  label: string
  value?: number
  /** The work itself is yet to come, and fills the bar once more. */
  isPreparing?: boolean
}) {
  return (
    <Show when={props.value !== undefined} fallback={<progress class={styles.progress} aria-label={props.label} />}>
      <progress
        class={styles.progress}
        data-preparing={props.isPreparing ? "" : undefined}
        aria-label={props.label}
        value={props.value}
      />
    </Show>
  )
}
