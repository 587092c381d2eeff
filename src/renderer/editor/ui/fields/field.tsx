import type { JSX } from "solid-js"
import styles from "./field.module.css"

/** A control with its short name before it, as the rows of Properties have them. */
export function Field(props: {
  label: string
  /** Belongs to the label, such as what a drag on it does. */
  labelProps?: JSX.HTMLAttributes<HTMLSpanElement>
  /** One small button at the end of the row, where each row has room for one. */
  after?: JSX.Element
  children: JSX.Element
}) {
  return (
    <div class={styles.field}>
      <span {...props.labelProps} class={`${styles.label} ${props.labelProps?.class ?? ""}`}>
        {props.label}
      </span>
      <span class={styles.control}>{props.children}</span>
      <span class={styles.after}>{props.after}</span>
    </div>
  )
}
