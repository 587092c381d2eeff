import { createUniqueId, For } from "solid-js"
import styles from "./checkbox.module.css"
import own from "./radios.module.css"

/** A choice whose few answers are all in view. */
export function Radios<Value extends string>(props: {
  label: string
  value: Value
  options: readonly { value: Value; label: string; tip?: string }[]
  /** What was pressed is marked at once; where the answer turns out to be another, that one is marked again. */
  onChange: (value: Value) => unknown
}) {
  const name = createUniqueId()
  let group!: HTMLFieldSetElement

  async function choose(value: Value): Promise<void> {
    await props.onChange(value)
    for (const input of group.querySelectorAll("input")) input.checked = input.value === props.value
  }

  return (
    <fieldset ref={group} class={own.group} aria-label={props.label}>
      <For each={props.options}>
        {({ value, label, tip }) => (
          <label class={styles.checkbox} data-tip={tip}>
            <input
              type="radio"
              name={name}
              value={value}
              checked={value === props.value}
              onChange={() => choose(value)}
            />
            {label}
          </label>
        )}
      </For>
    </fieldset>
  )
}
