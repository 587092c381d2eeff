import { createSignal, Show } from "solid-js"
import { Icon } from "../icon"
import { Popup } from "./popup"
import styles from "./select.module.css"

export interface SelectOption<Value extends string = string> {
  value: Value
  label: string
  disabled?: boolean
}

interface SelectProps<Value extends string> {
  value: Value | undefined
  options: readonly SelectOption<Value>[]
  onChange: (value: Value) => void
  /** Its tip, and its name where no label stands beside it. */
  title?: string
  class?: string
  disabled?: boolean
  placeholder?: string
  /** Its list opens upward. */
  above?: boolean
}

/** One choice out of a list, alike on every system. */
export function Select<Value extends string>(props: SelectProps<Value>) {
  const [isOpen, setIsOpen] = createSignal(false)
  const chosen = () => props.options.find(({ value }) => value === props.value)
  const shown = () => chosen()?.label ?? props.placeholder ?? props.value ?? ""
  let button!: HTMLButtonElement

  function items() {
    return props.options.map(({ value, label, disabled }) => ({
      label,
      disabled,
      checked: value === props.value,
      run: () => props.onChange(value),
    }))
  }

  /** In a dialog Enter means its main button, as it does in a system's own lists. Space opens this one. */
  function submit(event: KeyboardEvent): void {
    if (event.key !== "Enter" || isOpen() || !button.form) return
    event.preventDefault()
    button.form.requestSubmit()
  }

  function list() {
    const { left, top, bottom, width } = button.getBoundingClientRect()
    return (
      <Popup
        class="select-list"
        items={items()}
        label={props.title}
        x={left}
        y={props.above ? top - 1 : bottom + 1}
        above={props.above}
        minWidth={width}
        owner={button}
        onClose={() => setIsOpen(false)}
      />
    )
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        class={`${styles.select} ${props.class ?? ""}`}
        disabled={props.disabled}
        aria-label={props.title && `${props.title}: ${shown()}`}
        aria-haspopup="listbox"
        aria-expanded={isOpen()}
        data-tip={props.title}
        data-empty={chosen() ? undefined : ""}
        onClick={() => setIsOpen(!isOpen())}
        on:keydown={submit}
      >
        <span>{shown()}</span>
        <Icon name="chevronDown" size={13} />
      </button>
      <Show when={isOpen()}>{list()}</Show>
    </>
  )
}
