import { For, Show } from "solid-js"
import { Icon, type IconName } from "../icon"
import styles from "./tabs.module.css"

export interface Tab<Id extends string> {
  id: Id
  label: string
  icon?: IconName
  tip?: string
  /** How much is there, where that is worth saying. */
  count?: number
  /** The shortcut that leads there. */
  keys?: string
}

interface TabsProps<Id extends string> {
  label: string
  tabs: readonly Tab<Id>[]
  chosen: Id | undefined
  onChoose: (id: Id) => void
}

/** In a narrow place longer names give way first, and these stay whole. */
const SHORT_NAME = 8

/** Pages of one place, one of them shown. The arrow keys go from one to the next. */
export function Tabs<Id extends string>(props: TabsProps<Id>) {
  function press(event: KeyboardEvent & { currentTarget: HTMLElement }): void {
    const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    if (!by) return
    event.preventDefault()
    event.stopPropagation()
    const { length } = props.tabs
    const next = (props.tabs.findIndex(({ id }) => id === props.chosen) + by + length) % length
    props.onChoose(props.tabs[next]!.id)
    ;(event.currentTarget.children[next] as HTMLElement).focus()
  }

  return (
    <div class={styles.tabs} role="tablist" aria-label={props.label} onKeyDown={press}>
      <For each={props.tabs}>
        {(tab) => (
          <button
            type="button"
            role="tab"
            aria-selected={tab.id === props.chosen}
            tabIndex={tab.id === props.chosen ? 0 : -1}
            style={{ "flex-shrink": tab.label.length > SHORT_NAME ? 1 : 0 }}
            data-tip={tab.tip}
            data-keys={tab.keys}
            onClick={() => props.onChoose(tab.id)}
          >
            <Show when={tab.icon}>{(icon) => <Icon name={icon()} size={14} />}</Show>
            <span>{tab.label}</span>
            <Show when={tab.count}>
              <small>{tab.count}</small>
            </Show>
          </button>
        )}
      </For>
    </div>
  )
}
