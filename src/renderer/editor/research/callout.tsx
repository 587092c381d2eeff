import { type JSX, Show } from "solid-js"
import { Icon, type IconName } from "../ui/icon"
import styles from "./callout.module.css"

/** Something that is worth knowing before one goes on, and what can be done about it. */
export function Callout(props: {
  icon: IconName
  title: JSX.Element
  children?: JSX.Element
  actions?: JSX.Element
  isAlert?: boolean
}) {
  return (
    <section class={styles.callout} role={props.isAlert ? "alert" : undefined}>
      <Icon name={props.icon} />
      <div>
        <h3>{props.title}</h3>
        <Show when={props.children}>
          <p>{props.children}</p>
        </Show>
      </div>
      <Show when={props.actions}>
        <footer>{props.actions}</footer>
      </Show>
    </section>
  )
}
