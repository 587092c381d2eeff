/*
 * Filters the full list down to one field and to what the form agrees to show yet; errors are
 * announced as alerts, while other levels appear quietly.
 */
import { For } from "solid-js"
import type { Problem } from "../../../../../shared/publish/checks"
import type { YouTubeForm } from "./youtube-form"
import styles from "./youtube-panel.module.css"

/** What speaks against a field, once it may be blamed. */
export function Problems(props: { of: Problem["field"]; form: YouTubeForm; all: readonly Problem[] }) {
  return (
    <For each={props.all.filter((problem) => problem.field === props.of && props.form.shows(problem))}>
      {({ level, message }) => (
        <p class={styles.note} data-level={level} role={level === "error" ? "alert" : undefined}>
          {message}
        </p>
      )}
    </For>
  )
}
