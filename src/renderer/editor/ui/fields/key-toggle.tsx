import { Show } from "solid-js"
import { Icon } from "../icon"
import styles from "./key-toggle.module.css"

/** The keyframes of one property at the playhead. */
export interface KeyCtl {
  /** `track`: it has some, but none right here. */
  state: "none" | "track" | "key"
  toggle: () => void
}

/**
 * Sets or takes off a keyframe; nothing where the property can't have any. Tab passes it by: whoever types one value after
 * the other means the next field.
 */
export function KeyToggle(props: { keyCtl?: KeyCtl }) {
  return (
    <Show when={props.keyCtl}>
      {(key) => {
        const title = () => (key().state === "key" ? "Remove keyframe" : "Add keyframe")
        return (
          <button
            type="button"
            tabIndex={-1}
            class={styles.key}
            data-state={key().state}
            data-tip={title()}
            aria-label={title()}
            on:click={(event) => {
              event.preventDefault()
              event.stopPropagation()
              key().toggle()
            }}
          >
            <Icon name="diamond" size={11} fill={key().state === "key"} />
          </button>
        )
      }}
    </Show>
  )
}
