const ROWS = '[role="treeitem"], [data-row]'

/**
 * Lets the arrow keys go from row to row, and from elsewhere to the chosen row, or down to the first one. Gives the row
 * that has the focus now, if there is one that way.
 */
export function walkRows(event: KeyboardEvent, list: HTMLElement): HTMLElement | undefined {
  const by = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!by) return undefined
  const rows = [...list.querySelectorAll<HTMLElement>(ROWS)]
  const at = rows.indexOf(event.target as HTMLElement)
  const chosen = at < 0 ? rows.find(({ ariaSelected }) => ariaSelected === "true") : undefined
  const next = chosen ?? rows[at + by]
  if (!next) return undefined
  event.preventDefault()
  event.stopPropagation()
  next.focus()
  return next
}
