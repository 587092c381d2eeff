import type { ParentProps } from "solid-js"
import styles from "./head-actions.module.css"

/** Buttons at the right end of a side bar's head; a panel has them first. */
export function HeadActions(props: ParentProps) {
  return (
    <div class={styles.actions} data-head="">
      {props.children}
    </div>
  )
}
