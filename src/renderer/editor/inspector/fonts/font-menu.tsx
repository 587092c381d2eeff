/*
 * A searchable popover list of fonts, of which only the rows near the visible part are drawn. The
 * focus stays in the search box, and the keys move an active row from there. Making a family or
 * default row active previews it, and the preview is put back before a pick, a cancel or a new
 * search takes effect. The list is placed once at its starting row, when the families are known.
 */
import { createEffect, createMemo, createSignal, For, onCleanup, onMount, Show } from "solid-js"
import { Portal } from "solid-js/web"
import { TextBox } from "../../ui/fields/text/text-box"
import { topLayer } from "../../ui/top-layer"
import { fontFamilies, inItsFace, recentFonts } from "./font-families"
import styles from "./font-menu.module.css"
import { type FontRow, fontRows, pickable, rowOf, stepRow } from "./font-rows"

/**
 * Rows are positioned and scrolled to by this height, so they have to be drawn at exactly that.
 */
const ROW_PX = 26
/** Rows that are drawn beyond those in view. */
const SPARE_ROWS = 4
const PAGE_ROWS = 10

interface FontMenuProps {
  /** The field's place on the screen. */
  box: DOMRect
  /** The field: a press there is its own. */
  owner: Element
  query: string
  /** The written family; absent for the default, null where several elements differ. */
  family: string | null | undefined
  defaultFamily?: string
  /** Shows a family without writing it; null puts back what is written. */
  onPreview: (family: string | null) => void
  /** Absent goes back to the default. */
  onPick: (family: string | undefined) => void
  onCancel: () => void
}

/** Every family there is, each in its own face. */
export function FontMenu(props: FontMenuProps) {
  return (
    <Portal mount={topLayer()}>
      <Menu {...props} />
    </Portal>
  )
}

function Menu(props: FontMenuProps) {
  // Read once, so the recent rows don't move while the menu is open.
  const recent = recentFonts()
  const place = placeMenu(props.box)
  const [query, setQuery] = createSignal(props.query)
  // Index into rows() of the row that the keys or the pointer are on, or -1 for none.
  const [active, setActive] = createSignal(-1)
  const [top, setTop] = createSignal(0)
  const rows = createMemo(() => fontRows(fontFamilies() ?? [], query(), recent, props.defaultFamily))
  // Counts at least one row, so the list doesn't collapse when nothing matches.
  const height = () => Math.min(place.room, ROW_PX * Math.max(1, rows().length))
  // Null means that several elements differ, so no row is marked. Undefined is a real case, the
  // default, and is looked up.
  const current = createMemo(() => (props.family === null ? -1 : rowOf(rows(), props.family)))
  let menu!: HTMLDivElement
  let list!: HTMLDivElement
  let input!: HTMLInputElement
  let isPlaced = false

  const first = createMemo(() => Math.max(0, Math.floor(top() / ROW_PX) - SPARE_ROWS))
  // At a height of 420 this is 17 rows in view and 8 spare ones. Scrolled to 1040, the first is 40
  // - 4 = 36, so rows 36 to 60 are drawn.
  const shown = () => rows().slice(first(), first() + Math.ceil(height() / ROW_PX) + 2 * SPARE_ROWS)

  const preview = createPreview(props.onPreview)

  onMount(() => {
    menu.showPopover()
    input.focus()
    input.setSelectionRange(input.value.length, input.value.length)
    onLeave([menu, props.owner], cancel)
  })

  // Once, as soon as the families are known.
  createEffect(() => {
    if (isPlaced || !fontFamilies()) return
    isPlaced = true
    // With a typed query or differing elements it starts at the first row that can be picked,
    // otherwise at the written family. setActive is used and not activate, so that opening the
    // menu previews nothing.
    const at = props.query || props.family === null ? stepRow(rows(), -1, 1) : current()
    setActive(at)
    // Centers the row: row 20 in a list 420 high gives 520 - 210 + 13 = 323.
    list.scrollTop = at * ROW_PX - height() / 2 + ROW_PX / 2
  })

  function activate(at: number): void {
    setActive(at)
    const row = rows()[at]
    // A family that isn't installed has nothing to show, so its row ends the preview.
    if (row?.kind === "family" || row?.kind === "default") preview.show(row.family)
    else preview.putBack()
  }

  function cancel(): void {
    preview.putBack()
    props.onCancel()
  }

  function pick(row: FontRow | undefined): void {
    if (!pickable(row)) return
    // The preview is gone before the commit, so the owner writes over the written state.
    preview.putBack()
    props.onPick(row.kind === "default" ? undefined : row.family)
  }

  function search(text: string): void {
    setQuery(text)
    preview.putBack()
    // setQuery came first, so rows() is already the filtered list.
    setActive(stepRow(rows(), -1, 1))
    list.scrollTop = 0
  }

  function step(by: number): void {
    const at = Math.abs(by) === 1 ? stepRow(rows(), active(), by) : page(by)
    if (at < 0) return
    if (at * ROW_PX < list.scrollTop) list.scrollTop = at * ROW_PX
    // The least scroll that shows the whole row: for row 20 at a height of 420 it is 21 * 26 - 420
    // = 126.
    const below = (at + 1) * ROW_PX - height()
    if (below > list.scrollTop) list.scrollTop = below
    activate(at)
  }

  function page(by: number): number {
    // Starts from 0 where no row is active and stays within the list: from -1, ten rows down is
    // row 10, or row 5 in a list of six.
    const at = Math.min(rows().length - 1, Math.max(0, Math.max(0, active()) + by))
    // Where the page ends on a heading, the search for a row goes on in the same direction.
    return pickable(rows()[at]) ? at : stepRow(rows(), at, Math.sign(by))
  }

  function press(event: KeyboardEvent): void {
    // Comes before the lookup, so that typed letters don't reach key handlers further out either.
    event.stopPropagation()
    const answers: Record<string, () => void> = {
      ArrowDown: () => step(1),
      ArrowUp: () => step(-1),
      PageDown: () => step(PAGE_ROWS),
      PageUp: () => step(-PAGE_ROWS),
      Enter: () => pick(rows()[active()]),
      Escape: cancel,
      // Does nothing itself, but being listed here stops the browser from moving the focus away.
      Tab: () => {},
    }
    const answer = answers[event.key]
    if (!answer) return
    event.preventDefault()
    answer()
  }

  return (
    <div
      ref={menu}
      popover="manual"
      role="dialog"
      aria-label="Fonts"
      class={styles.menu}
      style={place.style}
      on:keydown={press}
    >
      <TextBox
        ref={input}
        icon="search"
        label="Search fonts"
        placeholder="Search fonts"
        value={query()}
        onInput={({ currentTarget }) => search(currentTarget.value)}
      />
      <div
        ref={list}
        class={styles.list}
        style={{ height: `${height()}px` }}
        onScroll={({ currentTarget }) => setTop(currentTarget.scrollTop)}
        onPointerLeave={preview.putBack}
        // The focus stays in the search box.
        on:mousedown={(event) => event.preventDefault()}
      >
        <Show when={fontFamilies()} fallback={<p>Loading fonts…</p>}>
          <div style={{ height: `${rows().length * ROW_PX}px` }} role="listbox" aria-label="Fonts">
            <For each={shown()}>
              {(row, i) => {
                // The index within the drawn slice turned into one within all rows, which active
                // and current use.
                const at = () => first() + i()
                return (
                  <Row
                    row={row}
                    top={at() * ROW_PX}
                    isActive={active() === at()}
                    isCurrent={current() === at()}
                    onEnter={() => active() !== at() && pickable(row) && activate(at())}
                    onPick={() => pick(row)}
                  />
                )
              }}
            </For>
          </div>
        </Show>
      </div>
    </div>
  )
}

/** The family that shows without being written, until it is put back. */
function createPreview(show: FontMenuProps["onPreview"]) {
  // Makes putBack harmless to repeat: picking calls it, and so does the cleanup after the menu
  // closes.
  let isOn = false
  function putBack(): void {
    if (isOn) show(null)
    isOn = false
  }
  // The field may close the menu, too.
  onCleanup(putBack)
  return {
    putBack,
    show(family: string): void {
      isOn = true
      show(family)
    },
  }
}

/** Hears of a press beside these elements, and of another window that comes to the front. */
function onLeave(own: readonly Element[], leave: () => void): void {
  const listening = new AbortController()
  // Capturing hears a press even where an element further in stops the event, and one signal
  // removes both listeners.
  const options = { signal: listening.signal, capture: true }
  const press = ({ target }: Event) => {
    if (!own.some((element) => element.contains(target as Node))) leave()
  }
  addEventListener("pointerdown", press, options)
  // Capturing also brings the blur of elements inside the page, so only that of the window itself
  // counts.
  addEventListener("blur", ({ target }) => target === window && leave(), options)
  onCleanup(() => listening.abort())
}

function Row(props: {
  row: FontRow
  top: number
  isActive: boolean
  isCurrent: boolean
  onEnter: () => void
  onPick: () => void
}) {
  const { row } = props
  const place = () => ({ top: `${props.top}px` })
  if (row.kind === "heading") {
    return (
      <div class={styles.heading} style={place()} role="presentation">
        {row.label}
      </div>
    )
  }
  // A custom family isn't installed, so its name is drawn in the menu's own face.
  const isOwnFace = row.kind !== "custom"
  const note = { family: undefined, default: "Default", custom: "Not installed" }[row.kind]
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the keys go through the list from its search box.
    <div
      class={styles.row}
      style={place()}
      role="option"
      aria-selected={props.isCurrent}
      data-active={props.isActive ? "" : undefined}
      onPointerMove={() => props.onEnter()}
      on:click={() => props.onPick()}
    >
      <span style={isOwnFace ? inItsFace(row.family) : undefined}>
        {isOwnFace ? row.family : `Use “${row.family}”`}
      </span>
      <Show when={note}>
        <small>{note}</small>
      </Show>
    </div>
  )
}

const GAP_PX = 2
const MARGIN_PX = 4

/** Below the field, or above it where there is far more room. `room` is what the list may take. */
function placeMenu(field: DOMRect) {
  // In a window 800 high, a field from 672 to 700 leaves 70 below, so the menu goes above and room
  // is capped at 420.
  const below = innerHeight - field.bottom - 30
  const isAbove = below < 260 && field.top > below
  const width = Math.max(280, field.width)
  // The right edge is kept inside the window first. In a window too narrow for the menu, the left
  // margin wins.
  const left = Math.max(MARGIN_PX, Math.min(field.left, innerWidth - width - MARGIN_PX))
  return {
    room: Math.min(420, Math.max(160, (isAbove ? field.top : below) - 44)),
    style: {
      left: `${left}px`,
      width: `${width}px`,
      ...(isAbove ? { bottom: `${innerHeight - field.top + GAP_PX}px` } : { top: `${field.bottom + GAP_PX}px` }),
    },
  }
}
