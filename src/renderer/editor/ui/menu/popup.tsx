import {
  type Accessor,
  createEffect,
  createMemo,
  createSignal,
  For,
  type JSX,
  on,
  onCleanup,
  onMount,
  Show,
  untrack,
} from "solid-js"
import { Portal } from "solid-js/web"
import { topLayer } from "../top-layer"
import type { MenuEntry, MenuRow } from "./entries"
import { MenuItem } from "./menu-item"
import { type PopupPlace, placePopup, pressedAway } from "./place-popup"
import styles from "./popup.module.css"
import { createSubmenu } from "./submenu"
import { TypeAhead } from "./type-ahead"

interface PopupProps extends PopupPlace {
  /** What changes of them shows while it is open. */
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
  const items = createMemo(() => byName(props.items))
  const count = createMemo(() => items().size)
  const rows = new Map<string, HTMLElement>()
  const submenu = createSubmenu()
  const typed = new TypeAhead()
  let list!: HTMLDivElement
  const place = createPlace(() => list, count, props)
  giveFocusBack(() => list)
  // A row that has gone may have had the focus, and the keys are still the menu's.
  createEffect(on(count, () => document.activeElement === document.body && list.focus(), { defer: true }))

  const enabled = () =>
    [...items()].flatMap(([name, item]) =>
      item.separator || item.disabled ? [] : { name, item, row: rows.get(name)! },
    )
  const focused = () => enabled().findIndex(({ row }) => row === document.activeElement)
  const close = () => (props.onBack ?? props.onClose)()

  onMount(() => {
    focusAtFirst()
    const listening = new AbortController()
    const options = { signal: listening.signal, capture: true }
    const press = ({ target }: Event) => {
      if (pressedAway(target as Node | null, list, props.owner)) close()
    }
    addEventListener("pointerdown", press, options)
    addEventListener("resize", () => props.onClose(), options)
    onCleanup(() => listening.abort())
  })

  function focusAtFirst(): void {
    const focus = props.focus ?? "row"
    if (focus === "list") list.focus()
    if (focus === "list" || focus === "none") return
    const checked = enabled().find(({ item }) => item.checked)
    const { row } = (focus === "row" && checked) || enabled()[0] || {}
    // Escape must reach the menu also where nothing in it can be done now.
    ;(row ?? list).focus()
    // A long list gets its height, and so something to scroll, only after this.
    queueMicrotask(() => row?.scrollIntoView({ block: "nearest" }))
  }

  function enter(name: string, row: MenuRow): void {
    if (row.disabled) return
    rows.get(name)!.focus()
    submenu.pointAt(name, row.items !== undefined)
  }

  function click(name: string, row: MenuRow): void {
    if (row.disabled) return
    if (row.items) {
      submenu.show(name, true)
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
    const focusRow = (i: number) => order.at(i % order.length)?.row.focus()
    const { name, item } = order[at] ?? {}
    const answers: Record<string, () => void> = {
      Escape: close,
      ArrowDown: () => focusRow(at + 1),
      ArrowUp: () => focusRow(at < 0 ? -1 : at - 1),
      Home: () => focusRow(0),
      End: () => focusRow(-1),
      ArrowRight: () => (item?.items ? submenu.show(name!, true) : props.onSwitch?.(1)),
      ArrowLeft: () => (props.onBack ? props.onBack() : props.onSwitch?.(-1)),
      Enter: () => item && !event.repeat && click(name!, item),
      " ": () => item && !event.repeat && click(name!, item),
      Tab: () => {},
    }
    const answer = event.key === " " && typed.isInWord(event.timeStamp) ? undefined : answers[event.key]
    if (answer) {
      event.preventDefault()
      answer()
    } else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey) {
      event.preventDefault()
      const labels = order.map(({ item }) => item.label)
      const found = typed.type(event.key, event.timeStamp, labels, at)
      if (found !== undefined) focusRow(found)
    }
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
      onScroll={submenu.close}
    >
      <For each={[...items().keys()]}>
        {(name) => {
          const item = createMemo((last: MenuEntry) => items().get(name) ?? last, items().get(name)!)
          if (item().separator) return <hr />
          const row = item as Accessor<MenuRow>
          return (
            <>
              <MenuItem
                item={row()}
                isOpen={submenu.open()?.row === name}
                ref={(element) => rows.set(name, element)}
                onClick={() => click(name, row())}
                onPointerEnter={() => enter(name, row())}
              />
              <Show when={submenu.open()?.row === name && submenu.open()} keyed>
                {({ hasFocus }) => {
                  const [own, parent] = [rows.get(name)!.getBoundingClientRect(), list.getBoundingClientRect()]
                  return (
                    <Popup
                      nested
                      items={row().items ?? []}
                      x={parent.right - 2}
                      y={own.top - 5}
                      leftOf={parent.left + 2}
                      focus={hasFocus ? "first" : "none"}
                      onClose={props.onClose}
                      onBack={submenu.close}
                      onSwitch={props.onSwitch}
                      onEnter={submenu.stay}
                    />
                  )
                }}
              </Show>
            </>
          )
        }}
      </For>
    </div>
  )
}

/** Rows are known by their names, so that each stays what it is when others come or go. */
function byName(items: readonly MenuEntry[]): Map<string, MenuEntry> {
  const named = new Map<string, MenuEntry>()
  for (const item of items) {
    let name = item.separator ? "" : item.label
    while (named.has(name)) name += " "
    named.set(name, item)
  }
  return named
}

/** Shows the list, and says where it stands once it is known how much room its rows take. */
function createPlace(list: Accessor<HTMLElement>, rows: Accessor<number>, at: PopupPlace): Accessor<JSX.CSSProperties> {
  const [place, setPlace] = createSignal<JSX.CSSProperties>(untrack(() => ({ left: `${at.x}px`, top: `${at.y}px` })))
  onMount(() => list().showPopover())
  createEffect(
    on(rows, () => {
      const [{ width }, height] = [list().getBoundingClientRect(), list().scrollHeight]
      const { x, y, maxHeight } = placePopup({ width, height }, at, { width: innerWidth, height: innerHeight })
      setPlace({
        left: `${x}px`,
        top: `${y}px`,
        // As wide as before, and the scroll bar besides.
        ...(maxHeight !== undefined && { "max-height": `${maxHeight}px`, width: `${Math.ceil(width) + 10}px` }),
      })
    }),
  )
  return place
}

/** Whoever had the focus gets it back, unless it has gone elsewhere. */
function giveFocusBack(list: Accessor<HTMLElement>): void {
  const before = document.activeElement
  onCleanup(() => {
    const now = document.activeElement
    const isLost = !now || now === document.body || list().contains(now)
    if (isLost && before instanceof HTMLElement && before.isConnected) before.focus()
  })
}
