import {
  type Accessor,
  createComputed,
  createEffect,
  createMemo,
  createSignal,
  For,
  type JSX,
  on,
  onCleanup,
  onMount,
} from "solid-js"
import styles from "./long-list.module.css"

/** Rows above and below those in view, so that a turn of the wheel never shows an empty one. */
const SPARE_PX = 200

/** Items give way by so much where one more then fits beside them. */
const LEAST_WIDTH = 0.75

/** Stands for the lines that aren't drawn between those in view and the focus. */
const GAP = Symbol("gap")

/** The first line and the one after the last. */
type Span = readonly [from: number, to: number]

interface Drawn<Item> {
  /** By what tells them from others, each with its place among all. */
  rows: ReadonlyMap<unknown, { row?: Item; at: number }>
  /** Lines above the first row, and in the gap. */
  above: number
  gap: number
}

interface LongListProps<Item> {
  rows: readonly Item[]
  /** What tells a row from the others whatever is learnt of it; without it, a row is the same as long as its object is. */
  keyOf?: (row: Item) => unknown
  /** All rows are equally high. */
  rowPx: number
  /** The width of an item, where as many as fit stand side by side. */
  itemPx?: number
  label: string
  id?: string
  role?: "list" | "tree" | "listbox"
  class?: string
  /** Given for rows that keys reach: the Tab key leads to the list, and the arrow keys into it. */
  onKeyDown?: (event: KeyboardEvent, list: HTMLElement) => void
  /** Gives the operation that scrolls an item into view, by the least movement. */
  ref?: (scrollTo: (item: number) => void) => void
  /** Stays above the rows. */
  header?: JSX.Element
  /** Below the rows. */
  footer?: JSX.Element
  children: (row: Accessor<Item>) => JSX.Element
}

/**
 * A list of any length, of which only the rows in view are drawn, and those around the focus. A row keeps its element as
 * long as it is the same one: the focus and a name that is being typed would go with it.
 */
export function LongList<Item>(props: LongListProps<Item>) {
  const [top, setTop] = createSignal(0)
  const [room, setRoom] = createSignal({ width: 0, height: 0 })
  let list!: HTMLDivElement
  let body!: HTMLDivElement
  let lines: HTMLDivElement | undefined

  onMount(() => {
    const observer = new ResizeObserver(() => setRoom({ width: list.clientWidth, height: list.clientHeight }))
    observer.observe(list)
    onCleanup(() => observer.disconnect())
    props.ref?.((item) => {
      const above = Math.floor(item / columns()) * props.rowPx
      const below = body.offsetTop + above + props.rowPx - list.clientHeight
      if (above < list.scrollTop) list.scrollTop = above
      else if (below > list.scrollTop) list.scrollTop = below
    })
  })

  const columns = createMemo(() => {
    const leastPx = LEAST_WIDTH * (props.itemPx ?? Number.POSITIVE_INFINITY)
    return Math.max(1, Math.floor(room().width / leastPx))
  })
  const first = createMemo(() => Math.max(0, Math.floor((top() - SPARE_PX) / props.rowPx)))
  const end = createMemo(() => Math.ceil((top() + room().height + SPARE_PX) / props.rowPx))
  const keyOf = (row: Item) => (props.keyOf ? props.keyOf(row) : row)
  const shown = createMemo<Drawn<Item>>(
    (last) => {
      const line = Math.floor(focusedPlace(last) / columns())
      const spans = joined([first(), end()], [Math.max(0, line - 1), line + 2])
      const rows = new Map<unknown, { row?: Item; at: number }>()
      for (const [from, to] of spans) {
        if (rows.size > 0) rows.set(GAP, { at: -1 })
        const start = from * columns()
        for (const [i, row] of props.rows.slice(start, to * columns()).entries())
          rows.set(keyOf(row), { row, at: start + i })
      }
      return { rows, above: spans[0]![0], gap: spans.length > 1 ? spans[1]![0] - spans[0]![1] : 0 }
    },
    { rows: new Map(), above: 0, gap: 0 },
  )

  /** The place of the row that has the focus, or had it until now: then the next one has its place. */
  function focusedPlace(last: Drawn<Item>): number {
    const drawn = [...(lines?.children ?? [])].findIndex((row) => row.contains(document.activeElement))
    if (drawn < 0) return Number.NaN
    const [key, { at }] = [...last.rows][drawn]!
    const now = props.rows.findIndex((row) => keyOf(row) === key)
    return now < 0 ? at : now
  }

  // An element that changes places loses the focus on the way.
  let focused: Element | null = null
  createComputed(
    on(shown, () => {
      focused = document.activeElement
    }),
  )
  createEffect(
    on(shown, () => {
      const isLost = document.activeElement === document.body && body.contains(focused)
      if (isLost) (focused as HTMLElement).focus({ preventScroll: true })
    }),
  )

  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: every role that it takes has a name.
    <div
      ref={list}
      id={props.id}
      class={`${styles.list} ${props.class ?? ""}`}
      data-grid={props.itemPx ? "" : undefined}
      role={props.role ?? "list"}
      aria-label={props.label}
      tabIndex={props.onKeyDown && 0}
      onScroll={() => setTop(list.scrollTop)}
      on:keydown={(event) => props.onKeyDown?.(event, list)}
    >
      {props.header}
      <div
        ref={body}
        class={styles.body}
        style={{ height: `${Math.ceil(props.rows.length / columns()) * props.rowPx}px` }}
      >
        <div
          ref={lines}
          class={props.itemPx ? styles.grid : undefined}
          style={{
            transform: `translateY(${shown().above * props.rowPx}px)`,
            "grid-template-columns": props.itemPx && `repeat(${columns()}, minmax(0, ${props.itemPx}px))`,
            "grid-auto-rows": `${props.rowPx}px`,
          }}
        >
          <For each={[...shown().rows.keys()]}>
            {(key) =>
              key === GAP ? (
                <div
                  style={{
                    height: `${shown().gap * props.rowPx}px`,
                    "grid-area": `span ${shown().gap} / 1 / auto / -1`,
                  }}
                />
              ) : (
                props.children(createMemo((last?: Item) => shown().rows.get(key)?.row ?? last!))
              )
            }
          </For>
        </div>
      </div>
      {props.footer}
    </div>
  )
}

/** Spans of lines from top to bottom; those that touch are one. The second may be none. */
function joined(view: Span, focus: Span): Span[] {
  const [upper, lower] = focus[0] < view[0] ? [focus, view] : [view, focus]
  if (Number.isNaN(focus[0])) return [view]
  return lower[0] > upper[1] ? [upper, lower] : [[upper[0], Math.max(upper[1], lower[1])]]
}
