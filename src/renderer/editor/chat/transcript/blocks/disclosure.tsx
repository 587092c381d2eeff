import { type JSX, Show } from "solid-js"
import { Icon } from "../../../ui/icon"
import { useChatView } from "../../view/chat-view"
import styles from "./disclosure.module.css"

interface DisclosureProps {
  /** By which the view remembers that it is open. */
  id: string
  icon: JSX.Element
  label: JSX.Element
  canOpen: boolean
  status?: "running" | "failed"
  /** Beside the label, under the pointer and the focus. */
  tools?: JSX.Element
  /** Shows below, open or not. */
  footer?: JSX.Element
  children: JSX.Element
}

/** A quiet line that opens to all that is behind it. */
export function Disclosure(props: DisclosureProps) {
  const view = useChatView()
  const isOpen = () => props.canOpen && view.isOpen(props.id)
  let row!: HTMLDivElement

  function toggle(): void {
    const opens = !isOpen()
    view.setOpen(props.id, opens)
    if (opens) view.onExpand(row)
  }

  return (
    <div ref={row} class={styles.row} data-status={props.status}>
      <div class={styles.head}>
        <button
          type="button"
          disabled={!props.canOpen}
          aria-expanded={props.canOpen ? isOpen() : undefined}
          aria-controls={isOpen() ? `${props.id}-body` : undefined}
          onClick={toggle}
        >
          {props.icon}
          <span>{props.label}</span>
          <Show when={props.status === "failed"}>
            <em>failed</em>
          </Show>
          <Show when={props.canOpen}>
            <Icon name={isOpen() ? "chevronDown" : "chevronRight"} size={12} />
          </Show>
        </button>
        <div class={styles.tools}>{props.tools}</div>
      </div>
      <Show when={isOpen()}>
        <div id={`${props.id}-body`} class={styles.body}>
          {props.children}
        </div>
      </Show>
      {props.footer}
    </div>
  )
}
