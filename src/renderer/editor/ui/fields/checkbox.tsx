import type { JSX } from "solid-js"
import styles from "./checkbox.module.css"

export function Checkbox(props: {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  children: JSX.Element
}) {
  return (
    <label class={styles.checkbox}>
      <input
        type="checkbox"
        checked={props.checked}
        disabled={props.disabled}
        onChange={({ currentTarget }) => {
          props.onChange(currentTarget.checked)
          currentTarget.checked = props.checked
        }}
      />
      {props.children}
    </label>
  )
}
