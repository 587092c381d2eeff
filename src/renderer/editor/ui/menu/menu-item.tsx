/*
 * Draws one row of a menu from its MenuRow and hands clicks and the entering pointer to the
 * callbacks of whoever renders it. It keeps no state, and a disabled row is only marked as such:
 * nothing here holds its click back.
 */
import { Show } from "solid-js"
import { Icon } from "../icon"
import type { MenuRow } from "./entries"
import styles from "./popup.module.css"

interface MenuItemProps {
  /**
   * Read through props in the markup, so a `checked` getter is followed while the menu is open.
   * False still makes a checkbox row; only undefined makes a plain one.
   */
  item: MenuRow
  /** Its submenu shows. */
  isOpen: boolean
  ref: (row: HTMLElement) => void
  onClick: () => void
  onPointerEnter: () => void
}

export function MenuItem(props: MenuItemProps) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: only rows with a check mark have it.
    <div
      ref={props.ref}
      role={props.item.checked === undefined ? "menuitem" : "menuitemcheckbox"}
      tabIndex={-1}
      aria-checked={props.item.checked}
      aria-disabled={props.item.disabled}
      aria-haspopup={props.item.items && "menu"}
      aria-expanded={props.item.items && props.isOpen}
      on:click={() => props.onClick()}
      onPointerEnter={() => props.onPointerEnter()}
    >
      <span class={styles.check}>
        <Show when={props.item.checked}>
          <Icon name="check" size={14} />
        </Show>
      </span>
      <RowIcon icon={props.item.icon} />
      <span class={styles.label}>{props.item.label}</span>
      <span class={styles.hint}>{props.item.hint}</span>
      <Show when={props.item.color}>{(color) => <i class={styles.color} style={{ background: color() }} />}</Show>
      <Show when={props.item.items}>
        <Icon name="chevronRight" size={14} />
      </Show>
    </div>
  )
}

/**
 * Taking `icon` out of the props reads it once, so a later change of it isn't drawn. A function is
 * called for its picture.
 */
function RowIcon({ icon }: Pick<MenuRow, "icon">) {
  return typeof icon === "string" ? <Icon name={icon} size={14} /> : icon?.()
}
