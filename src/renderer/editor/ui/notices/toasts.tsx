import { Show } from "solid-js"
import { Portal } from "solid-js/web"
import { Icon } from "../icon"
import { toast } from "../toast"
import { raise, topLayer } from "../top-layer"
import styles from "./toasts.module.css"

/** What the editor has to say for a moment. Stands once in the page. */
export function Toasts() {
  return (
    <Show when={toast()} keyed>
      {({ text, kind }) => (
        <Portal mount={topLayer()}>
          <p ref={raise} popover="manual" class={styles.toast} role={kind === "error" ? "alert" : "status"}>
            <Icon name={kind} />
            {text}
          </p>
        </Portal>
      )}
    </Show>
  )
}
