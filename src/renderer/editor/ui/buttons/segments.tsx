import { For, Show } from "solid-js"
import { Icon, type IconName } from "../icon"
import styles from "./segments.module.css"

export interface Segment<Value> {
  value: Value
  label: string
  /** Drawn in place of the label, which stays its tip and name. */
  icon?: IconName
}

interface SegmentsProps<Value> {
  label: string
  options: readonly Segment<Value>[]
  /** None is marked where it matches none. */
  value: Value | undefined
  /** Also called for the option that is marked already. */
  onPick: (value: Value) => void
}

/** A few options side by side. */
export function Segments<Value>(props: SegmentsProps<Value>) {
  return (
    <fieldset class={styles.segments} aria-label={props.label}>
      <For each={props.options}>
        {(option) => (
          <button
            type="button"
            aria-pressed={option.value === props.value}
            aria-label={option.icon && option.label}
            data-tip={option.icon && option.label}
            onClick={() => props.onPick(option.value)}
          >
            <Show when={option.icon} fallback={option.label}>
              {(icon) => <Icon name={icon()} />}
            </Show>
          </button>
        )}
      </For>
    </fieldset>
  )
}
