import type { JSX } from "solid-js"
import { run } from "../../../commands/command"
import styles from "./row-button.module.css"

/** A small button in a row. Its press has made the row the current one, which its command then works on. */
export function RowButton(props: {
  label: string
  tip?: string
  command?: string
  onClick?: () => void
  pressed?: boolean
  expanded?: boolean
  disabled?: boolean
  class?: string
  children: JSX.Element
}) {
  return (
    <button
      type="button"
      class={`${styles.button} ${props.class ?? ""}`}
      aria-label={props.label}
      aria-pressed={props.pressed}
      aria-expanded={props.expanded}
      data-tip={props.tip ?? props.label}
      disabled={props.disabled}
      on:click={() => (props.command ? run(props.command) : props.onClick?.())}
    >
      {props.children}
    </button>
  )
}
