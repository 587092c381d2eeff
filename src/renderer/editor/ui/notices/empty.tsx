/*
 * Builds a placeholder out of optional parts; icon, title and text are each wrapped in a
 * condition, so that one left out leaves no empty element behind.
 */
import { type JSX, Show } from "solid-js"
import { Icon, type IconName } from "../icon"
import styles from "./empty.module.css"

/** Stands where something would be, and says how it gets there. */
export function Empty(props: { icon?: IconName; title?: string; children?: JSX.Element; action?: JSX.Element }) {
  return (
    <div class={styles.empty}>
      <Show when={props.icon}>{(icon) => <Icon name={icon()} size={24} />}</Show>
      <Show when={props.title}>
        <h3>{props.title}</h3>
      </Show>
      <Show when={props.children}>
        <p>{props.children}</p>
      </Show>
      {props.action}
    </div>
  )
}
