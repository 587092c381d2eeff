import { type JSX, Show, splitProps } from "solid-js"
import { Icon, type IconName } from "../../icon"
import styles from "./text-box.module.css"

interface TextBoxProps extends JSX.InputHTMLAttributes<HTMLInputElement> {
  label?: string
  icon?: IconName
  /** Stands behind the text. */
  unit?: string
  /** What is typed can't be taken as it is. */
  wrong?: boolean
}

/** A line of text. `onInput` hears each letter, `onChange` what is left at the end. */
export function TextBox(props: TextBoxProps) {
  const [own, rest] = splitProps(props, ["label", "icon", "unit", "wrong", "class"])
  return (
    <span class={`${styles.box} ${own.class ?? ""}`} data-wrong={own.wrong ? "" : undefined}>
      <Show when={own.icon}>{(icon) => <Icon name={icon()} size={14} />}</Show>
      <input
        type="text"
        spellcheck={false}
        autocomplete="off"
        {...rest}
        aria-label={own.label}
        aria-invalid={own.wrong || undefined}
      />
      <Show when={own.unit}>
        <small>{own.unit}</small>
      </Show>
    </span>
  )
}
