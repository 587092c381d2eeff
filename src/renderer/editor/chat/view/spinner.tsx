/*
 * Draws the loading icon, at 14 unless a size is given, as an image named by its label.
 */
import { Icon } from "../../ui/icon"
import styles from "./spinner.module.css"

/** Something goes on. */
export function Spinner(props: { label: string; size?: number }) {
  return (
    <span class={styles.spinner} role="img" aria-label={props.label}>
      <Icon name="loading" size={props.size ?? 14} />
    </span>
  )
}
