const ROWS = '[role="treeitem"], [data-row]'

/**
 * Lets the arrow keys go from row to row, and from elsewhere to the chosen row, or down to the first one. Gives the row
 * that has the focus now, if there is one that way.
 */
export function walkRows(event: KeyboardEvent, list: HTMLElement): HTMLElement | undefined {
  if (!event.key.startsWith("Arrow")) return undefined
  const rows = [...list.querySelectorAll<HTMLElement>(ROWS)]
  const by = step(event.key, rows)
  if (!by) return undefined
  const at = rows.indexOf(event.target as HTMLElement)
  const chosen = () => rows.find(({ ariaSelected }) => ariaSelected === "true")
  const next = at < 0 ? (chosen() ?? rows[by > 0 ? 0 : -1]) : rows[at + by]
  if (!next) return undefined
  event.preventDefault()
  event.stopPropagation()
  next.focus()
  return next
}

/** Cards that stand side by side are walked both ways. */
function step(key: string, rows: readonly HTMLElement[]): number | undefined {
  const top = (row: HTMLElement) => row.getBoundingClientRect().top
  const columns = rows.filter((row) => top(row) === top(rows[0]!)).length
  const across = columns > 1 ? 1 : 0
  return { ArrowDown: columns, ArrowUp: -columns, ArrowRight: across, ArrowLeft: -across }[key]
}
