import { type JSX, Show, splitProps } from "solid-js"
import { Icon, type IconName } from "../icon"
import styles from "./button.module.css"

interface ButtonProps extends JSX.ButtonHTMLAttributes<HTMLButtonElement> {
  /**
   * `primary` is what people come for, `danger` destroys something, `quiet` shows its ground under the pointer only, and
   * a `link` stands within a text.
   */
  kind?: "plain" | "primary" | "danger" | "quiet" | "link"
  icon?: IconName
  /** Says more than the button's own words, beside the pointer. */
  tip?: string
}

export function Button(props: ButtonProps) {
  const [own, rest] = splitProps(props, ["kind", "icon", "tip", "class", "children"])
  return (
    <button
      type="button"
      {...rest}
      class={`${styles.button} ${styles[own.kind ?? "plain"]} ${own.class ?? ""}`}
      data-tip={own.tip}
    >
      <Show when={own.icon}>{(icon) => <Icon name={icon()} />}</Show>
      {own.children}
    </button>
  )
}

interface IconButtonProps extends JSX.ButtonHTMLAttributes<HTMLButtonElement> {
  icon: IconName
  /** What it does: its name for who can't see it, and its tip unless that says more. */
  label: string
  tip?: string
  /** The shortcut that does the same. */
  keys?: string
  /** Given for what can be on or off. */
  pressed?: boolean
  iconSize?: number
  fill?: boolean
}

export function IconButton(props: IconButtonProps) {
  const [own, rest] = splitProps(props, ["icon", "label", "tip", "keys", "pressed", "iconSize", "fill", "class"])
  return (
    <button
      type="button"
      {...rest}
      class={`${styles.button} ${styles.quiet} ${styles.icon} ${own.class ?? ""}`}
      aria-label={own.label}
      aria-pressed={own.pressed}
      data-tip={own.tip ?? own.label}
      data-keys={own.keys}
    >
      <Icon name={own.icon} size={own.iconSize} fill={own.fill} />
    </button>
  )
}
