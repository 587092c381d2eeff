/*
 * A checkbox that shows its owner's value rather than its own click.
 */
import type { JSX } from "solid-js"
import styles from "./checkbox.module.css"

export function Checkbox(props: {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  /** Its name, where no words stand beside it. */
  label?: string
  children?: JSX.Element
}) {
  return (
    <label class={styles.checkbox}>
      <input
        type="checkbox"
        checked={props.checked}
        disabled={props.disabled}
        aria-label={props.label}
        onChange={({ currentTarget }) => {
          props.onChange(currentTarget.checked)
          // The browser has already flipped the box. Where the owner refuses the change, the prop
          // stays the same and nothing else would flip it back.
          currentTarget.checked = props.checked
        }}
      />
      {props.children}
    </label>
  )
}
