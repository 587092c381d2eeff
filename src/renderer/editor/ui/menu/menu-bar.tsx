import { createSignal, For, Show, untrack } from "solid-js"
import type { MenuEntry } from "./entries"
import { MENU_BAR } from "./focus-menu-bar"
import styles from "./menu-bar.module.css"
import { MenuButton } from "./menu-button"
import { Popup } from "./popup"

interface BarMenu {
  name: string
  /** Asked each time it opens. */
  entries: () => MenuEntry[]
}

interface OpenMenu {
  at: number
  /** The pointer passed over its title while another was open. */
  byHover?: boolean
  focus: "first" | "list"
}

/** The application menu; folded it is one button. */
export function MenuBar(props: { menus: readonly BarMenu[]; folded?: boolean }) {
  const all = () => props.menus.map(({ name, entries }) => ({ label: name, items: entries() }))
  return (
    <div {...{ [MENU_BAR]: "" }}>
      {/* Both stay built: whoever finds out whether the titles fit unfolds them for a moment, and an open menu stays. */}
      <Titles menus={props.menus} hidden={props.folded} />
      <div hidden={!props.folded}>
        <MenuButton class={styles.folded} icon="menu" title="Application Menu" items={() => untrack(all)} />
      </div>
    </div>
  )
}

function Titles(props: { menus: readonly BarMenu[]; hidden?: boolean }) {
  const [open, setOpen] = createSignal<OpenMenu | null>(null)
  /** The title that the Tab key leads to; the arrow keys go on from there. */
  const [reached, setReached] = createSignal(0)
  const titles: HTMLElement[] = []
  let bar!: HTMLDivElement

  function press(event: PointerEvent, at: number): void {
    if (event.button !== 0) return
    // The press keeps the focus where it is, and is no press on the bar beside the titles.
    event.preventDefault()
    event.stopPropagation()
    const now = open()
    if (now?.at !== at) setOpen({ at, focus: "list" })
    // A click meant for the title of a menu that has just opened under the pointer leaves it open.
    else setOpen(now.byHover ? { ...now, byHover: false } : null)
  }

  function key(event: KeyboardEvent, at: number): void {
    const open = () => setOpen({ at, focus: "first" })
    const goTo = (title: number) => titles.at(title % titles.length)!.focus()
    const answers: Record<string, () => void> = {
      Enter: open,
      " ": open,
      ArrowDown: open,
      ArrowRight: () => goTo(at + 1),
      ArrowLeft: () => goTo(at - 1),
      // Space is the page's own again.
      Escape: () => titles[at]!.blur(),
    }
    const answer = answers[event.key]
    if (!answer) return
    event.preventDefault()
    event.stopPropagation()
    answer()
  }

  const shown = () => open()?.at
  return (
    <div
      ref={bar}
      class={styles.bar}
      role="menubar"
      aria-label="Application menu"
      hidden={props.hidden}
      on:pointerdown={() => setOpen(null)}
    >
      <For each={props.menus}>
        {({ name }, at) => (
          <button
            ref={(title) => {
              titles[at()] = title
            }}
            type="button"
            role="menuitem"
            aria-haspopup="menu"
            aria-expanded={shown() === at()}
            tabIndex={reached() === at() ? 0 : -1}
            onFocus={() => setReached(at())}
            on:pointerdown={(event) => press(event, at())}
            // A press that keeps the focus ends before the mouse's own event.
            on:mousedown={(event) => event.preventDefault()}
            on:keydown={(event) => key(event, at())}
            onPointerEnter={() => open() && shown() !== at() && setOpen({ at: at(), byHover: true, focus: "list" })}
          >
            {name}
          </button>
        )}
      </For>
      <Show when={shown() !== undefined && props.menus[shown()!]} keyed>
        {(menu) => {
          const { left, bottom } = titles[open()!.at]!.getBoundingClientRect()
          // What can be done changes with each frame that plays.
          const entries = menu.entries()
          return (
            <Popup
              items={entries}
              label={menu.name}
              x={left}
              y={bottom}
              minTop={bottom}
              minWidth={220}
              focus={open()!.focus}
              owner={bar}
              onClose={() => setOpen(null)}
              onSwitch={(by) => {
                const { length } = props.menus
                setOpen({ at: (open()!.at + by + length) % length, focus: "first" })
              }}
            />
          )
        }}
      </Show>
    </div>
  )
}
