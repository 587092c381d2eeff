const ROWS = '[role="treeitem"], [data-row]'

/**
 * Lets the arrow keys go from row to row, and from the list itself to its chosen row. Gives the row that has the focus
 * now, if there is one that way.
 */
export function walkRows(event: KeyboardEvent, list: HTMLElement): HTMLElement | undefined {
  const by = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!by) return undefined
  const rows = [...list.querySelectorAll<HTMLElement>(ROWS)]
  const at = rows.indexOf(event.target as HTMLElement)
  const next = at < 0 ? (rows.find(({ ariaSelected }) => ariaSelected === "true") ?? rows[0]) : rows[at + by]
  if (!next) return undefined
  event.preventDefault()
  event.stopPropagation()
  next.focus()
  return next
}
