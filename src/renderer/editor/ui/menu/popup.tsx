import { createSignal, For, type JSX, onCleanup, onMount, Show, untrack } from "solid-js"
import { Portal } from "solid-js/web"
import { Icon } from "../icon"
import { topLayer } from "../top-layer"
import type { MenuEntry, MenuRow } from "./entries"
import { type PopupPlace, placePopup, pressedAway } from "./place-popup"
import styles from "./popup.module.css"

/** How long the pointer rests on a row before its submenu opens, or before another row's submenu closes. */
const SUBMENU_DELAY = 150

/** Letters that follow each other closer than that are one word. */
const SAME_WORD_MS = 700

interface PopupProps extends PopupPlace {
  items: MenuEntry[]
  minWidth?: number
  class?: string
  label?: string
  /** What has the focus at first. "row" is the checked one, else the first. */
  focus?: "row" | "first" | "list" | "none"
  /** The control that opened it: a press there is that control's own. */
  owner?: Element
  /** Closes everything. */
  onClose: () => void
  /** Closes this submenu alone. */
  onBack?: () => void
  /** Goes on to the neighbouring menu of a bar. */
  onSwitch?: (by: 1 | -1) => void
  onEnter?: () => void
  /** It lives inside its parent's element. */
  nested?: boolean
}

function RowIcon({ icon }: Pick<MenuRow, "icon">) {
  return typeof icon === "string" ? <Icon name={icon} size={14} /> : icon?.()
}

/** A list of things to do or to choose from, above the page. */
export function Popup(props: PopupProps) {
  return untrack(() => props.nested) ? (
    <PopupList {...props} />
  ) : (
    <Portal mount={topLayer()}>
      <PopupList {...props} />
    </Portal>
  )
}

function PopupList(props: PopupProps) {
  // The rows stay the same while it is open.
  const items = untrack(() => props.items)
  const before = document.activeElement
  const [place, setPlace] = createSignal<JSX.CSSProperties>(
    untrack(() => ({ left: `${props.x}px`, top: `${props.y}px` })),
  )
  const [submenu, setSubmenu] = createSignal<{ row: number; hasFocus: boolean } | null>(null)
  const rows = new Map<number, HTMLElement>()
  let list!: HTMLDivElement
  let waiting: ReturnType<typeof setTimeout> | undefined
  let sought = { word: "", at: Number.NEGATIVE_INFINITY }

  const enabled = () => [...rows].filter(([i]) => !(items[i] as MenuRow).disabled)
  const focused = () => enabled().findIndex(([, row]) => row === document.activeElement)
  const close = () => (props.onBack ?? props.onClose)()

  onMount(() => {
    list.showPopover()
    const { width, height } = list.getBoundingClientRect()
    const { x, y, maxHeight } = placePopup({ width, height }, props, { width: innerWidth, height: innerHeight })
    setPlace({
      left: `${x}px`,
      top: `${y}px`,
      // As wide as before, and the scroll bar besides.
      ...(maxHeight !== undefined && { "max-height": `${maxHeight}px`, width: `${Math.ceil(width) + 10}px` }),
    })
    const focus = props.focus ?? "row"
    const checked = enabled().find(([i]) => (items[i] as MenuRow).checked)
    if (focus === "list") list.focus()
    else if (focus !== "none") {
      const [, row] = (focus === "row" && checked) || enabled()[0] || []
      row?.focus()
      // A long list gets its height, and so something to scroll, only after this.
      queueMicrotask(() => row?.scrollIntoView({ block: "nearest" }))
    }

    const listening = new AbortController()
    const options = { signal: listening.signal, capture: true }
    const press = ({ target }: Event) => {
      if (pressedAway(target as Node | null, list, props.owner)) close()
    }
    addEventListener("pointerdown", press, options)
    addEventListener("resize", () => props.onClose(), options)
    onCleanup(() => listening.abort())
  })

  onCleanup(() => {
    clearTimeout(waiting)
    const now = document.activeElement
    const isLost = !now || now === document.body || list.contains(now)
    if (isLost && before instanceof HTMLElement && before.isConnected) before.focus()
  })

  function later(work: () => void): void {
    clearTimeout(waiting)
    waiting = setTimeout(work, SUBMENU_DELAY)
  }

  function openSubmenu(row: number, hasFocus: boolean): void {
    clearTimeout(waiting)
    const open = submenu()
    if (open?.row !== row || (hasFocus && !open.hasFocus)) setSubmenu({ row, hasFocus })
  }

  function enter(i: number, row: MenuRow): void {
    if (row.disabled) return
    rows.get(i)!.focus()
    if (row.items) later(() => openSubmenu(i, false))
    else if (submenu()) later(() => setSubmenu(null))
    else clearTimeout(waiting)
  }

  function click(i: number, row: MenuRow): void {
    if (row.disabled) return
    if (row.items) {
      openSubmenu(i, true)
      return
    }
    if (!row.keepOpen) props.onClose()
    row.run?.()
    // The row may be drawn anew, and Escape must still reach the menu.
    if (row.keepOpen) list.focus()
  }

  /** A shortcut that works everywhere may open something above it. */
  function leave({ relatedTarget }: FocusEvent): void {
    const isAway = relatedTarget !== null && pressedAway(relatedTarget as Node, list, props.owner)
    if (isAway && !props.nested) props.onClose()
  }

  function press(event: KeyboardEvent): void {
    event.stopPropagation()
    const order = enabled()
    const at = focused()
    const focusRow = (i: number) => order.at(i % order.length)?.[1].focus()
    const [index, row] = order[at] ? [order[at][0], items[order[at][0]] as MenuRow] : []
    const answers: Record<string, () => void> = {
      Escape: close,
      ArrowDown: () => focusRow(at + 1),
      ArrowUp: () => focusRow(at < 0 ? -1 : at - 1),
      Home: () => focusRow(0),
      End: () => focusRow(-1),
      ArrowRight: () => (row?.items ? openSubmenu(index!, true) : props.onSwitch?.(1)),
      ArrowLeft: () => (props.onBack ? props.onBack() : props.onSwitch?.(-1)),
      Enter: () => row && !event.repeat && click(index!, row),
      " ": () => row && !event.repeat && click(index!, row),
      Tab: () => {},
    }
    const isWord = event.timeStamp - sought.at < SAME_WORD_MS
    const answer = event.key === " " && isWord ? undefined : answers[event.key]
    if (answer) {
      event.preventDefault()
      answer()
    } else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey) {
      event.preventDefault()
      seek(isWord ? sought.word + event.key : event.key, event)
    }
  }

  /** A word leads to the row that begins with it, a letter alone to the next such row. */
  function seek(word: string, event: KeyboardEvent): void {
    const [order, from] = [enabled(), Math.max(0, focused() + (word.length > 1 ? 0 : 1))]
    const names = new Intl.Collator(undefined, { sensitivity: "base" })
    const begins = ([i]: [number, HTMLElement]) =>
      names.compare((items[i] as MenuRow).label.slice(0, word.length), word) === 0
    const found = [...order.slice(from), ...order.slice(0, from)].find(begins)
    if (found || word.length === 1) {
      sought = { word, at: event.timeStamp }
      found?.[1].focus()
    } else seek(event.key, event)
  }

  return (
    <div
      ref={list}
      popover="manual"
      role="menu"
      aria-label={props.label}
      tabIndex={-1}
      class={`${styles.popup} ${props.class ?? ""}`}
      style={{ "min-width": `${props.minWidth ?? 180}px`, ...place() }}
      on:keydown={press}
      on:focusout={leave}
      on:click={(event) => event.stopPropagation()}
      on:contextmenu={(event) => event.preventDefault()}
      onPointerEnter={() => props.onEnter?.()}
      onScroll={() => setSubmenu(null)}
    >
      <For each={items}>
        {(item, i) =>
          item.separator ? (
            <hr />
          ) : (
            <>
              {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: only rows with a check mark have it. */}
              <div
                ref={(row) => rows.set(i(), row)}
                role={item.checked === undefined ? "menuitem" : "menuitemcheckbox"}
                tabIndex={-1}
                aria-checked={item.checked}
                aria-disabled={item.disabled}
                aria-haspopup={item.items && "menu"}
                aria-expanded={item.items && submenu()?.row === i()}
                on:click={() => click(i(), item)}
                onPointerEnter={() => enter(i(), item)}
              >
                <span class={styles.check}>
                  <Show when={item.checked}>
                    <Icon name="check" size={14} />
                  </Show>
                </span>
                <RowIcon icon={item.icon} />
                <span class={styles.label}>{item.label}</span>
                <span class={styles.hint}>{item.hint}</span>
                <Show when={item.items}>
                  <Icon name="chevronRight" size={14} />
                </Show>
              </div>
              <Show when={submenu()?.row === i() && submenu()} keyed>
                {({ hasFocus }) => {
                  const [own, parent] = [rows.get(i())!.getBoundingClientRect(), list.getBoundingClientRect()]
                  return (
                    <Popup
                      nested
                      items={item.items!}
                      x={parent.right - 2}
                      y={own.top - 5}
                      leftOf={parent.left + 2}
                      focus={hasFocus ? "first" : "none"}
                      onClose={props.onClose}
                      onBack={() => setSubmenu(null)}
                      onSwitch={props.onSwitch}
                      onEnter={() => clearTimeout(waiting)}
                    />
                  )
                }}
              </Show>
            </>
          )
        }
      </For>
    </div>
  )
}
