import { createMemo, createSignal, For, type JSX, onCleanup, onMount } from "solid-js"
import styles from "./long-list.module.css"

/** Rows above and below those in view, so that a turn of the wheel never shows an empty one. */
const SPARE_ROWS = 8

interface LongListProps<Row> {
  rows: readonly Row[]
  /** All rows are equally high. */
  rowPx: number
  label: string
  role?: "list" | "tree" | "listbox"
  onKeyDown?: (event: KeyboardEvent) => void
  /** Gives the operation that scrolls a row into view, by the least movement. */
  ref?: (scrollTo: (row: number) => void) => void
  /** Below the rows. */
  footer?: JSX.Element
  children: (row: Row) => JSX.Element
}

/** A list of any length, of which only the rows in view are drawn. A row stays drawn as long as it is the same object. */
export function LongList<Row>(props: LongListProps<Row>) {
  const [top, setTop] = createSignal(0)
  const [height, setHeight] = createSignal(0)
  let list!: HTMLDivElement

  onMount(() => {
    const observer = new ResizeObserver(() => setHeight(list.clientHeight))
    observer.observe(list)
    onCleanup(() => observer.disconnect())
    props.ref?.((row) => {
      const above = row * props.rowPx
      const below = above + props.rowPx - list.clientHeight
      if (above < list.scrollTop) list.scrollTop = above
      else if (below > list.scrollTop) list.scrollTop = below
    })
  })

  const first = createMemo(() => Math.max(0, Math.floor(top() / props.rowPx) - SPARE_ROWS))
  const end = createMemo(() => Math.ceil((top() + height()) / props.rowPx) + SPARE_ROWS)
  const shown = createMemo(() => props.rows.slice(first(), end()))

  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: every role that it takes has a name.
    <div
      ref={list}
      class={styles.list}
      role={props.role ?? "list"}
      aria-label={props.label}
      onScroll={() => setTop(list.scrollTop)}
      on:keydown={(event) => props.onKeyDown?.(event)}
    >
      <div style={{ height: `${props.rows.length * props.rowPx}px` }}>
        <div style={{ transform: `translateY(${first() * props.rowPx}px)` }}>
          <For each={shown()}>{props.children}</For>
        </div>
      </div>
      {props.footer}
    </div>
  )
}
