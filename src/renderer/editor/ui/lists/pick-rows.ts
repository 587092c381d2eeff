interface PickedRows {
  /** The keys of the rows, in the order in which they were picked. */
  picked: string[]
  /** The row that a range counts from. */
  anchor: string | null
}

/** The keys that are held while a row is clicked. */
export interface ClickKeys {
  isRange: boolean
  isToggle: boolean
}

/** What is picked after a click on a row; `order` are the rows as they stand on screen. */
export function pickRows(
  order: readonly string[],
  { picked, anchor }: PickedRows,
  clicked: string,
  { isRange, isToggle }: ClickKeys,
): PickedRows {
  const from = anchor === null ? -1 : order.indexOf(anchor)
  if (isRange && from >= 0) {
    const to = order.indexOf(clicked)
    const between = order.slice(Math.min(from, to), Math.max(from, to) + 1)
    return { picked: isToggle ? [...new Set([...picked, ...between])] : between, anchor }
  }
  if (!isToggle) return { picked: [clicked], anchor: clicked }
  const others = picked.filter((row) => row !== clicked)
  return { picked: others.length < picked.length ? others : [...picked, clicked], anchor: clicked }
}
