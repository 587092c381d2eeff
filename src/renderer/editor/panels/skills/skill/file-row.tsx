import { type JSX, Show } from "solid-js"
import { Icon, type IconName } from "../../../ui/icon"
import type { MenuEntry } from "../../../ui/menu/entries"
import { MenuButton } from "../../../ui/menu/menu-button"
import styles from "./file-row.module.css"

/** Something that lies in a skill: what it looks like, its name, and what can be done with it. */
export function FileRow(props: {
  title: string
  detail?: string
  icon: IconName
  /** In place of the icon. */
  picture?: JSX.Element
  open: () => void
  menu?: () => MenuEntry[]
}) {
  return (
    <div class={styles.row}>
      <button type="button" data-tip={props.title} onClick={props.open}>
        <span class={props.picture ? styles.picture : styles.icon}>
          <Show when={props.picture} fallback={<Icon name={props.icon} size={16} />}>
            {props.picture}
          </Show>
        </span>
        <span>{props.title}</span>
        <Show when={props.detail}>
          <small>{props.detail}</small>
        </Show>
      </button>
      <Show when={props.menu}>
        {(menu) => <MenuButton icon="more" iconSize={15} title={`More of ${props.title}`} atEnd items={menu()} />}
      </Show>
    </div>
  )
}
